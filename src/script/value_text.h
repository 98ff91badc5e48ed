#pragma once

#include <string>

#include "script/vexo_var.h"

// Script values as people read them. List literals have another form, which reads back: see
// list_text.h.

// Adds a value on its own: texts without quotes, agents by their id.
void AppendValueText(std::string& text, VEXOVar& value);

// Six significant digits, without trailing zeros: 1.5, 0.333333, 1e+08.
void AppendFloat(std::string& text, double value);

// Six decimals, always: 2.500000.
std::string FixedFloatText(float value);
