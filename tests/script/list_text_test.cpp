#include "script/request_table.h"

TEST(ListText, ReadsWhatItWrote) {
    const std::string nested = std::string(100, '{') + std::string(100, '}');
    CheckScripts({
        {"stol va00 \" { } * empty\" outs ltos va00", "{}"},
        {"stol va00 \"{25 3{8 \\\"eight\\\" 2.5}-.5 %101 'a'}\" outs ltos va00",
         "{25 3 {8 \"eight\" 2.5} -0.5 5 97}"},
        {"setm va00 {\"a\\tb\\n\\r\\\\ \\\" 'x'\" 3.0 0.1 -2147483648} outs ltos va00",
         "{\"a\\tb\\n\\r\\\\ \\\" 'x'\" 3.0 0.1 -2147483648}"},
        {"stol va00 \"{'\xc8' 340282346638528859811704183484516925440.0}\" outs ltos va00",
         "{-56 340282346638528859811704183484516925440.0}"},
        {"stol va00 \"" + nested + "\" outs ltos va00", nested},
    });
}

TEST(ListText, TellsWhereTextIsWrong) {
    const struct {
        std::string text;
        int position;
        std::string reason;
    } rows[] = {
        {"", 1, "the text must start with '{'"},
        {" 5", 2, "the text must start with '{'"},
        {"{1,2}", 3, "expected a number, a string or '{'"},
        {"{1e5}", 3, "expected a number, a string or '{'"},
        {"{1 {2}", 1, "this '{' has no matching '}'"},
        {"{1} 2", 5, "unexpected text after the final '}'"},
        {"{1.2.3}", 5, "a number has a second '.'"},
        {"{-}", 2, "expected a number"},
        {"{2147483648}", 2, "number is too large for an integer"},
        {"{4" + std::string(38, '0') + ".0}", 2, "number is too large for a float"},
        {"{\\\"x}", 2, "this string has no closing quote"},
        {"{\\\"x\\\\q\\\"}", 4, "unknown escape sequence"},
        {"{%}", 2, "expected binary digits after '%'"},
        {"{%" + std::string(32, '1') + "}", 2, "binary number is too long"},
        {"{''}", 2, "bad character constant"},
    };
    for (const auto& row : rows) {
        CheckScripts({{"setv va00 7 stol va00 \"" + row.text + "\"",
                       "Malformed list text at character " + std::to_string(row.position) + " - " +
                           row.reason,
                       failed}});
    }
    const std::string nested = std::string(101, '{') + std::string(101, '}');
    CheckScripts({
        {"stol va00 \"" + nested + "\"", "List is nested too deeply", failed},
        {"setm va00 {1} addl va00 from outs ltos va00", "List text cannot hold an agent", failed},
        {"setv va00 7 outs ltos va00", "Value is not a list", failed},
    });
}

TEST(ListText, SplitsTextAtSpaces) {
    CheckScripts({
        {"tolt va00 \" a  b \" 0 outs ltos va00", "{\"a\" \"b\"}"},
        {"tolt va00 \"3 1.5 1e5 cheese 1e99 e 99999999999\" 1 outs ltos va00",
         "{3 1.5 100000.0 \"cheese\" \"1e99\" \"e\" 99999997952.0}"},
        {"tolt va00 \"3\" 0 outs ltos va00", "{\"3\"}"},
        {"tolt va00 \"\" 0 outs ltos va00", "{}"},
    });
}
