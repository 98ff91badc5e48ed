#pragma once

#include <iosfwd>
#include <string>

// Turns "@#NAME@" into a link to the anchor of that name and "@NAME@" into the anchor. Marks pair
// up from left to right; one that is left over stays.
void ExpandLinks(std::string& text);

// Writes the whole reference as one page: every word of the language in alphabetical order or by
// category, and the tables.
void WriteHTMLDocumentation(std::ostream& page, bool alphabetical);
