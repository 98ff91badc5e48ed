#include "reference/help_text.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <sstream>

#include <gtest/gtest.h>

#include "reference/html_page.h"
#include "script/request_table.h"

TEST(Help, ExplainsWordsInPlainText) {
    CheckScripts({
        {"mann \"outs\"", RunRequest("execute\nmann \"OUTS\"").text},
        {"mann \"vaxx\"",
         "VAxx (variable) \nVA00 to VA99 are local variables, whose values are lost when the "
         "current script ends."},
        {"mann \"nothing\"", ""},
    });
    OpSpec entry;
    entry.name = "SIMP";
    entry.nameSpace = "NEW:";
    entry.table = 6;
    entry.parentTable = IntegerTable;
    entry.spec = "-cv";
    entry.parameters = "condition var";
    entry.help = "See @#TARG@, @word@.<br>Or &lt;<i>not</i><p>at all, as # or &#64; or @";
    EXPECT_EQ(
        "NEW: SIMP (integer) condition (condition) var (variable) \nSee TARG, word.\nOr <not\n\nat "
        "all, as # or @ or @",
        OneLineHelp(entry));
}

TEST(Help, FindsWords) {
    const std::string all = RunRequest("execute\nhelp").text;
    EXPECT_TRUE(all.starts_with("VEXO commands are: ABBA "));
    EXPECT_NE(std::string::npos, all.find(" NEW: SIMP "));
    EXPECT_EQ(all.find(" TARG "), all.rfind(" TARG "));  // a command and a function
    EXPECT_NE(std::string::npos,
              RunRequest("execute\napro \"WHOSE VALUES ARE LOST\"").text.find("VAxx "));
}

TEST(HtmlPage, LinksLeadSomewhere) {
    std::ostringstream stream;
    WriteHTMLDocumentation(stream, true);
    const std::string page = stream.str();
    const auto findAll = [&](const std::string& start) {
        std::set<std::string> names;
        for (std::size_t at = page.find(start); at != std::string::npos;
             at = page.find(start, at)) {
            at += start.size();
            names.insert(page.substr(at, page.find('"', at) - at));
        }
        return names;
    };
    const std::set<std::string> links = findAll("<a href=\"#");
    const std::set<std::string> anchors = findAll("<a name=\"");
    std::vector<std::string> dead;
    std::ranges::set_difference(links, anchors, std::back_inserter(dead));
    EXPECT_EQ(std::vector<std::string>(), dead);
    EXPECT_NE(std::string::npos, page.find("from every STIM.")) << "a name without a place";
}
