/*
 * Builds the reference page in a buffer and sends it out once it is finished. The entries are
 * filtered and sorted first, because the letter index, the category headings and the anchors of
 * entries depend on which entry comes before. Then follow the indexes, the entries and the tables,
 * written by small functions that share the stream; help and table cells go through ExpandLinks,
 * which turns marks into links and anchors. Links are made without knowing whether their target
 * exists, so WithoutDeadLinks goes over the complete page at the end and keeps just the text of
 * those that lead nowhere.
 */
#include "reference/html_page.h"

#include <algorithm>
#include <set>
#include <sstream>
#include <string_view>

#include "foundation/this_game.h"
#include "reference/doc_table.h"
#include "reference/help_text.h"
#include "script/description.h"

namespace {

// Stands in the head of the page, inside an HTML comment. WriteEntry, WriteRow and WriteTable put
// these class names into cells and spans, so a rename has to be made there too. The uppercase is a
// matter of display: anchors and links keep the spelling of the name.
constexpr const char* styleSheet = R"(body {
background: #ffffff;
font-size: 100%;
}

a:link {
background: transparent;
color: #0000ff;
}

a:visited {
color: #000088;
}

a:active {
color: #ff0000;
}

p {
color: #000000;
}

h1 {
font-size: 150%;
font-weight: bolder;
}

h2 {
font-size: 110%;
font-weight: bold;
}

td.command {
background: #f8f8ff;
text-align: left;
}

td.description {
background: #ffffff;
text-align: left;
}

span.vartype {
vertical-align: sub;
font-size: smaller;
font-style: italic;
text-transform: lowercase;
}

span.command {
text-transform: uppercase;
font-family: monospace;
font-weight: 900;
font-size: larger;
color: navy;
}

span.varname {
text-transform: uppercase;
}

)";

const char* GetCategoryName(Category category) {
    // The enumerator's value is the index, so the list of names has to follow the order of
    // Category.
    return VEXODescription::GetCategoryNames()[static_cast<std::size_t>(category)];
}

// "@#Timer@" becomes a link to the anchor "Timer" and "@Timer@" the anchor itself; both show the
// word "Timer". The rest of the text counts as HTML already and passes through unchanged.
std::string ExpandLinks(const std::string& text) {
    return ReplaceMarks(text, [](const std::string& name, bool isLink) {
        return (isLink ? "<a href=\"#" : "<a name=\"") + name + "\">" + name + "</a>";
    });
}

// Some texts name what has no place of its own on the page, such as the first half of a command.
std::string WithoutDeadLinks(const std::string& page) {
    // The views point into page, which outlives them, so no name is copied. Names have to match
    // exactly, upper and lower case included.
    std::set<std::string_view> places;
    const std::string_view text = page, place = "<a name=\"", link = "<a href=\"#", end = "</a>";
    // The anchors are gathered before the first link is judged, since a link may lead to a place
    // further down.
    for (std::size_t at = 0; (at = text.find(place, at)) != text.npos;) {
        at += place.size();
        places.insert(text.substr(at, text.find('"', at) - at));
    }
    std::string result;
    std::size_t done = 0;
    for (std::size_t at = 0; (at = text.find(link, at)) != text.npos;) {
        const std::size_t name = at + link.size();
        const std::size_t nameEnd = text.find('"', name);
        if (!places.contains(text.substr(name, nameEnd - name))) {
            // Skips the quote and the > after the name, to where the visible text starts.
            const std::size_t shown = nameEnd + 2;
            const std::size_t linkEnd = text.find(end, shown);
            // Copies what lies before the link and then its visible text, and moves done past the
            // closing tag, so that the pair of tags is lost. A link that has its place isn't
            // copied here; it goes along with the next piece, or with the rest at the end.
            result.append(text, done, at - done).append(text, shown, linkEnd - shown);
            done = linkEnd + end.size();
        }
        // Past the opening of this link, so the next search can't find the same one again.
        at = nameEnd;
    }
    return result.append(text, done);
}

// The name is both the heading and its anchor, and the indexes link to it by the same string.
void WriteHeading(std::ostream& page, const char* name) {
    page << R"(<p><hr width="90%" align="center"><div align="center"><h2><a name=")" << name
         << "\">" << name << "</a></h2></div>";
}

// Entries that share a name (a command and a function) share the anchor of the first.
void WriteEntry(std::ostream& page, const OpSpec& entry, bool withAnchor) {
    const std::string name = entry.GetDisplayName();
    page << R"(<p><table align=center border=1 cellpadding=3 cellspacing=0 width="99%"><tr>)"
         << "<td class=\"command\">\n";
    if (withAnchor) page << "<a name=\"" << name << "\">\n";
    page << "<span class=\"command\">" << name << "</span>\n<span class=\"vartype\">("
         << GetKindName(entry) << ")</span> \n";
    if (entry.qvOnly) page << "<span class=\"qvonly\">[QV only]</span> \n";
    ForEachOperand(entry, [&](const std::string& operand, char letter) {
        page << "<span class=\"varname\">" << operand << "</span> <span class=\"vartype\">("
             << GetOperandName(letter) << ")</span> ";
    });
    // An entry without help stays on the page with a notice in place of its text, unlike one whose
    // help is "X", which was removed before.
    const std::string help = entry.help.empty() ? "NO DESCRIPTION!!!!!" : ExpandLinks(entry.help);
    page << "</td></tr><tr><td class=\"description\">" << help << "</td></tr></table>\n";
}

void WriteRow(std::ostream& page, const DocTable::Row& row, const char* style) {
    page << "<tr>";
    for (const char* cell : row) {
        // A marked name in a cell, such as "@Timer@", becomes an anchor that texts elsewhere can
        // link to. The number of cells isn't compared with the headings, so the table itself has
        // to get it right.
        page << "<td class=\"" << style << "\"><span class=\"description\">" << ExpandLinks(cell)
             << "</span></td>\n";
    }
    page << "</tr>\n";
}

void WriteTable(std::ostream& page, const DocTable& table) {
    page << "<p>";
    WriteHeading(page, table.title);
    page << "\n<table align=center border=1 cellpadding=3 cellspacing=0 width=\"99%\">\n";
    WriteRow(page, table.headings, "command");
    for (const DocTable::Row& row : table.rows) {
        // An empty row is a divider: it repeats the headings, which keeps the columns readable in
        // a long table.
        if (row.empty()) {
            WriteRow(page, table.headings, "command");
        } else {
            WriteRow(page, row, "description");
        }
    }
    page << "</table>";
}

void WriteLetterIndex(std::ostream& page, const std::vector<const OpSpec*>& entries) {
    // Stands for no letter yet, so the first entry with help gets a link unless its name starts
    // with #.
    char last = '#';
    for (const OpSpec* entry : entries) {
        const std::string name = entry->GetDisplayName();
        // Relies on the order by name, with equal first letters side by side. An entry without
        // help is passed over and last stays as it is: if the first name under A has no help, the
        // A leads to the next one that has.
        if (entry->help.empty() || name[0] == last) continue;
        last = name[0];
        page << "<a href=\"#" << name << "\">" << last << "</a> \n";
    }
}

void WriteCategoryIndex(std::ostream& page) {
    for (const char* name : VEXODescription::GetCategoryNames()) {
        // Compares pointers and not characters, so both sides have to come from the same list of
        // names.
        if (name == GetCategoryName(Category::Undocumented)) continue;
        // A category without entries gets no heading of its own, and its link here is left for
        // WithoutDeadLinks to judge.
        page << "<a href=\"#" << name << "\"> " << name << "</a> \n";
    }
}

}  // namespace

void WriteHTMLDocumentation(std::ostream& target, bool alphabetical) {
    // A buffer, since dead links can be told from others only when the whole page is there, tables
    // included.
    std::ostringstream page;
    std::vector<const OpSpec*> entries = GetHelpEntries();
    // Help that is exactly "X" keeps an entry off the page, out of the indexes and out of the
    // count at the end.
    std::erase_if(entries, [](const OpSpec* entry) { return entry->help == "X"; });
    // Also moves the numbered variables, which GetHelpEntries adds at the end, to their places
    // among the others.
    std::sort(entries.begin(), entries.end(), [&](const OpSpec* a, const OpSpec* b) {
        return alphabetical ? OpSpec::LessByDisplayName(*a, *b) : OpSpec::LessByCategory(*a, *b);
    });

    const std::string title = "VEXO Documentation - Vivarions Engine " + thisGame.languageVersion;
    page << "<html><head>\n<style type=\"text/css\"><!--\n"
         << styleSheet << "--></style>\n<title>" << title << "</title></head><body><h1>" << title
         << "</h1>\n";
    if (alphabetical) {
        WriteLetterIndex(page, entries);
    } else {
        WriteCategoryIndex(page);
    }
    page << "<p>";
    for (const DocTable* table : GetDocTables()) {
        page << "<a href=\"#" << table->title << "\">" << table->title << "</a> \n";
    }
    page << "<p>";

    if (alphabetical) page << "\n\n";
    const OpSpec* last = nullptr;
    for (const OpSpec* entry : entries) {
        // A heading is due where the category changes, so LessByCategory has to keep the entries
        // of a category together; otherwise a heading and its anchor would appear twice.
        if (!alphabetical && (!last || last->category != entry->category)) {
            WriteHeading(page, GetCategoryName(entry->category));
            page << "\n\n";
        }
        // The entry just before is the one compared, so entries that are to share an anchor must
        // be neighbours.
        WriteEntry(page, *entry, !last || last->GetDisplayName() != entry->GetDisplayName());
        last = entry;
    }
    for (const DocTable* table : GetDocTables())
        WriteTable(page, *table);
    // Counts entries and not names: a command and a function of the same name are two.
    page << "<p>" << entries.size() << " documented commands</body></html>";
    target << WithoutDeadLinks(page.str());
}
