#pragma once

#include <iosfwd>

// Writes the whole reference as one page: every word of the language in alphabetical order or by
// category, and the tables.
void WriteHTMLDocumentation(std::ostream& page, bool alphabetical);
