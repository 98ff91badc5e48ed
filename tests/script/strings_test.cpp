#include "script/plain_catalogue.h"
#include "script/request_table.h"

TEST(Strings, ConvertAndCut) {
    CheckScripts({
        {"outs vtos 3 outs vtos 0.1", "30.100000"},
        {"outv strl vtos stof \"1e30\" outv strl \"\"", "|38|0"},
        {"outv stof \"1e30\"", "1000000015047466219876688855040"},
        {"outv char \"A\" 1 outv char \"\xff\" 1", "65-1"},
        {"outv char \"\" 1", "There is no character at this position", failed},
        {"sets va00 \"cat\" char va00 1 104 outs va00", "hat"},
        // The second operand changes the text after it was taken.
        {"sets va00 \"cat\" outv char va00 stoi vexo 1 0 0 0 \"char va00 1 104 outv 1\" 0 1 va01 "
         "outs va00",
         "99hat"},
        {"sets va00 \"cat\" char va00 1 256", "A character's value", failed},
        {"setv va00 1 char va00 1 65", "Expected a text", failed},
        {"outs subs \"hello\" 2 3 outs subs \"hello\" 6 0 outs subs \"hello\" 2 -1", "ellello"},
        {"outs subs \"hello\" 2 2147483647", "ello"},
        {"outs subs \"hello\" 5 2", "", failed},
        {"outs subs \"hello\" 0 1", "", failed},
        {"outs subs \"hello\" 9 -9", "invalid string position", failed},
        {"outs tran 65 outs tran 0 outs tran 256 outs tran -1", "A"},
        {"outx \"a\\t\\\"'\\\\\"", "\"a\\t\\\"\\'\\\\\""},
        {"outs uppa \"a\xe9z\" outs lowa \"A\xc9Z\"", "A\xe9Za\xc9z"},
        {"outv sins \"hello\" 1 \"l\" outv sins \"hello\" 4 \"l\" outv sins \"hello\" 5 \"l\"",
         "34-1"},
        {"outv sins \"hello\" 3 \"\" outv sins \"hello\" 0 \"l\" outv sins \"ab\" 1 \"abc\"",
         "3-1-1"},
        {"outv stoi \" 42abc\" outv stoi \"abc\" outv stof \"1.5e2x\"", "|42|0|150.000000"},
        {"outv stof \"info\" outv stof \"-nan\"", "0.0000000.000000"},
        {"outv inok", "There is no", failed},
    });
}

TEST(Strings, ShowEveryKindOfValue) {
    std::string many;
    for (int i = 0; i < 1001; ++i)
        many += " 1";
    CheckScripts({
        {"outm 1.5 outm \" \" setv va00 1 divv va00 3.0 outm va00 outm \" \" outm 100000000.0",
         "1.5 0.333333 1e+08"},
        {"outm {} outm {1 \"a\" targ {2}} outm targ", "{}{1, \"a\", <null>, {2}}NULL"},
        {"setm va00 {" + many + "} setl va01 addl va01 lenl va00 outm va01", "{1001}"},
    });
    const RequestAnswer answer = RunRequest("execute\noutm {" + many + "}");
    EXPECT_EQ(answer.text.substr(answer.text.size() - 17), ", 1, ...(1 more)}");
}

TEST(Strings, FindTextsOfTheCatalogue) {
    CheckScripts({
        {"outs read \"vexo\" 12 outv reaq \"vexo\" outv reaq \"none\"", "Division by zero10"},
        {"outv rean \"none\"", "Catalogue Error: CLE0015: Couldn't find Tag \"none\"", failed},
        {"outs read \"vexo\" -1", "Catalogue Error: CLE0012", failed},
        {"outs wilc 1 2 3 \"no such stub\" 0", ""},
        {"outs wild 1 2 3 \"no such stub\" 0",
         "Catalogue Error: CLE0016: Couldn't find Tag \"no such stub 0 0 0\"", failed},
    });
}

TEST(Strings, FindTextsOfClasses) {
    const PlainCatalogue catalogue(
        "TAG \"Help 2 21 31\" \"a\" \"b\" TAG \"Help 2 21 0\" \"genus\" TAG \"Help 2 0 0\" "
        "\"family\" "
        "TAG \"Help 0 0 0\" \"any\" TAG \"T 10 0 0\" \"ten\" TAG \"T 2 1 5\" \"two\" "
        "TAG \"T 1 2 3 x\" \"none\" TAG \"T -3 1 1\" \"minus\"");
    CheckScripts({
        {"outs wild 2 21 31 \"Help\" 1 outs wild 2 21 9 \"Help\" 0 outs wild 2 9 31 \"Help\" 0 "
         "outs "
         "wild 9 21 31 \"Help\" 0",
         "bgenusfamilyany"},
        {"outs wilc 2 21 0 \"Help\" 0 outs wilc 2 0 31 \"Help\" 1", "genusb"},
        {"outs wilc 0 0 0 \"T\" 0 outs wilc 0 1 5 \"T\" 0 outs wilc 10 0 0 \"T\" 0", "minustwoten"},
        {"outs wilc 1 2 3 \"T\" 0", ""},
    });
}
