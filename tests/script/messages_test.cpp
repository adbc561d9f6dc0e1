// What the author of a faulty script reads, and that no text brings the compiler down.
#include <ctime>
#include <vector>

#include "run_script.h"

namespace korvane::test {
namespace {

std::string messagesOf(const std::string& text) {
    std::string all;
    for (const std::string& message : compile(text).scriptMessageList) all += message + "\n";
    return all;
}

TEST(ScriptMessages, EveryRefusalNamesItsLine) {
    struct Case {
        std::string text, message;
    };
    const std::vector<Case> cases = {
        {"void LOOP()\n{\nint x;\nx=1+Total;\n}",
         "In line 4, \"Total\" -> unknown operand or variable not initialized...\n"},
        {"void LOOP()\n{\nFadeOut(2);\n}",
         "In line 3, \"FadeOut\" -> unknown use of function...\n"},
        {"void LOOP()\n{\nif x==1 x=2;\n}", "In line 3, \"if x==1 x=2\" -> syntax error...\n"},
        {"int x;\nvoid LOOP()\n{\nx=2;\nelse x=3;\n}",
         "In line 5, \"else x=3\" -> no if matching else...\n"},
        {"void LOOP()\n{\nif (1==1) {\n}\nint f()\n{\n}\n",
         "In line 5, \"int f()\" -> accolades missing ???\n"},
        {"void LOOP()\n{\nwhile (1==1) {\n", "In line 2, \"\" -> accolades missing ???\n"},
        {"void LOOP()\n{\nstruct a {\nint b;\n}\n}",
         "In line 3, \"struct a \" -> structure definition inside function...\n"},
        {"void LOOP()\n{\nint t[3]={1,2};\n}",
         "In line 3, \"t\" -> number of data do not match definition...\n"},
        {"int n=3;\nint t[n];\nvoid LOOP() {}", "In line 2, \"t[n]\" -> error in definition...\n"},
        {"int t[-1];\nvoid LOOP() {}", "In line 1, \"t[-1]\" -> error in definition...\n"},
        {"int t[99999999];\nvoid LOOP() {}",
         "In line 1, \"t[99999999]\" -> error in definition...\n"},
        {"void LOOP()\n{\nint a\n}", "In line 3, \"a\" -> error in definition...\n"},
        {"int f(double x) { return 1; }\nvoid LOOP() {}",
         "In line 1, \"f(double x) \" -> unknown type of parameter...\n"},
        {"void LOOP() {}\nstruct a { vector",
         "In line 2, \"struct a \" -> accolades missing ???\n"},
        {"void OPEN() {}\n\n", "In line 1, \"LOOP\" -> function missing...\n"},
        {"int LIVEs;\nvoid LOOP() {\nLIVE[2]=1; }",
         "In line 3, \"LIVE[2]\" -> unknown operand or variable not initialized...\n"},
        {"void LOOP() {\nsay(\"open);\n}", "In line 2, \"say(\"open)\" -> syntax error...\n"},
        {"int x;\nvoid LOOP() {\nx=0; x=1+;\n}", "In line 3, \"x=1+\" -> syntax error...\n"},
        {"vector v;\nvoid LOOP() {\nshow(v.q);\n}",
         "In line 3, \"v.q\" -> unknown operand or variable not initialized...\n"},
        {"int a,b;\nvoid LOOP() {\nif (a==1) && (b==2) {\na=2;\n}\nelse a=3;\n}",
         "In line 3, \"if (a==1) && (b==2) \" -> syntax error...\n"},
        {"int a;\nvoid LOOP() {\nwhile (a+1)*2<3 a++;\n}",
         "In line 3, \"while (a+1)*2<3 a++\" -> syntax error...\n"},
    };
    for (const Case& one : cases) {
        EXPECT_FALSE(compile(one.text).program) << one.text;
        const std::string messages = messagesOf(one.text);
        EXPECT_EQ(messages.substr(0, one.message.size()), one.message) << messages;
        std::string windows;
        for (const char c : one.text) windows += c == '\n' ? "\r\n" : std::string(1, c);
        EXPECT_EQ(messagesOf(windows), messages) << one.text;
    }
}

// Mesh scripts are the body of a LOOP that nine lines of wrapping precede.
TEST(ScriptMessages, LinesCountFromWhereTheOwnerSays) {
    const std::string wrapped =
        "{\r\n\r\nvoid OPEN()\r\n{\r\n\r\n}\r\n\r\nvoid LOOP()\r\n{\r\nx=1;\r\n}\r\n}\r\n";
    EXPECT_EQ(compileScriptProgram(wrapped, testBindings(), -8).scriptMessageList,
              std::vector<std::string>{
                  "In line 1, \"x\" -> unknown operand or variable not initialized..."});
}

TEST(ScriptMessages, OneFaultDoesNotHideTheNext) {
    EXPECT_EQ(messagesOf("void LOOP()\n{\nint a;\na=b;\nif (a==) a=1;\nwhile (a==1 { a=2; "
                         "}\na=c;\n}\nint f()\n{\nreturn d;\n}"),
              "In line 4, \"b\" -> unknown operand or variable not initialized...\n"
              "In line 5, \"if (a==) a=1\" -> syntax error...\n"
              "In line 6, \"while (a==1 \" -> syntax error...\n"
              "In line 7, \"c\" -> unknown operand or variable not initialized...\n"
              "In line 11, \"d\" -> unknown operand or variable not initialized...\n");
}

TEST(ScriptMessages, WhatDoesNothingIsSaidButNotRefused) {
    const ScriptBuild build = compile("hello, it's me\nvoid LOOP()\n{\ngoto home;\nint x; x;\n}");
    EXPECT_TRUE(build.program);
    EXPECT_EQ(build.scriptMessageList.size(), 3u);

    const ScriptBuild cut = compile("void LOOP() {\nsay(\"run\");\n}\n}\nvoid OPEN() {\n}");
    EXPECT_TRUE(cut.program);
    EXPECT_EQ(cut.scriptMessageList,
              std::vector<std::string>{"In line 4, \"}\" -> too many }, the script ends here"});
    EXPECT_TRUE(compile("{\nvoid LOOP() {\n}\n}").scriptMessageList.empty()); // braces of its own

    std::string text = "void LOOP()\n{\n";
    for (int i = 0; i < 200; ++i) text += "goto home;\n";
    EXPECT_EQ(compile(text + "a=1;\n}").scriptMessageList.back(),
              "In line 203, \"a\" -> unknown operand or variable not initialized...");
}

// The lines that close the wrapper are not the author's.
TEST(ScriptMessages, ABraceTooFewOrTooManyIsToldWhereItStands) {
    const std::string open = "accolades missing ??? This { is not closed\n";
    for (const auto& [text, message] : std::vector<std::pair<std::string, std::string>>{
             {"int a;\nvoid LOOP()\n{\na=1;\n\n", "In line 3, \"void LOOP(){\" -> " + open},
             {"void LOOP() {\nint a;\nif (a==0) {\na=1; }",
              "In line 1, \"void LOOP() {\" -> " + open},
             {"void LOOP() { # {\nsay(\"}{{\");\n}", ""},
             {"void LOOP() {\n}\n}", "In line 3, \"}\" -> too many }, the script ends here\n"}}) {
        EXPECT_TRUE(compile(text).program) << text;
        EXPECT_EQ(messagesOf(text), message) << text;
    }
    EXPECT_EQ(messagesOf("void OPEN() {\nint a;"), "In line 1, \"void OPEN() {\" -> " + open);
}

TEST(ScriptMessages, ACallWithTooFewOrTooManyArgumentsIsAWarning) {
    EXPECT_EQ(messagesOf("int sum(int a,int b) { return a+b; }\nint rest() { return sum(7); }\n"
                         "void LOOP() {\nsum(1,2);\nsum(1,2,3);\nshow();\nshow(cos(1,2));\n}"),
              "In line 2, \"sum\" -> wants 2 arguments, not 1: what is missing is 0\n"
              "In line 5, \"sum\" -> wants 2 arguments, not 3: the rest does nothing\n"
              "In line 6, \"show\" -> wants 1 argument, not 0: what is missing is 0\n"
              "In line 7, \"cos\" -> wants 1 argument, not 2: the rest does nothing\n");
    EXPECT_EQ(messagesOf("void LOOP() {\nshow();\nhello();\n}"),
              "In line 2, \"show\" -> wants 1 argument, not 0: what is missing is 0\n"
              "In line 3, \"hello\" -> unknown use of function...\n")
        << "who mends the errors mends these too";
    EXPECT_EQ(messagesOf("int a;\nvoid LOOP() {\na=sumOf(1,2);\n}"),
              "In line 3, \"sumOf\" -> unknown use of function...\n")
        << "nobody knows how many it wants";
}

// They look right, compile, and do something else than in C.
TEST(ScriptMessages, FractionsThatGetLostAndQuotesInTextsAreWarnings) {
    const std::pair<const char*, const char*> cases[] = {
        {"if (i==-0.5) i=1;", "compare whole parts"},
        {"while (2.5!=f) f+=0.5;", "compare whole parts"},
        {"f=0.08; if (f!=0) i=1;", "compare whole parts"},
        {"f=0.5; f=f*i; while (f==f) f+=i;", "compare whole parts"},
        {"f=i-1; if (f!=0 && f==f && f!=3000000000) i=1;", ""},
        {"f=i*0.5; if (f==2 || f==i) i=1;", ""},
        {"float g; g=0.5; f=g%2; if (f==0) i=1;", ""},
        {"if (i==0 || f<1 || sin(1)==0) i=1;", ""},
        {"showInt(f*60);", "in whole numbers"},
        {"list[f+f]=1;", "in whole numbers"},
        {"list[f/16]=1; showInt((f+1)/2);", ""},
        {"showInt(f+1); showInt(i*60); i=f*60; showInt(f); show(f*60); return f*60;", ""},
        {"say(\"He said \\\"run\\\"\");", "cannot hold a quotation mark"},
        {"say(\"C:\\\");", ""},
        {"list=7;", "by its elements"},
        {"if (list>i) i=1;", "by its elements"},
        {"i[1]=2;", "no list"},
        {"int a=2+3; float b=i*2+1;", "\"2+3\" -> only its first number"},
        {"f=i/2*3;", "from the right"},
        {"showInt(i*100/7);", "from the right"},
        {"f=i*100/7; f=(i/2)*3; f=(f/2)*2;", ""},
        {"if (i<1 && f<1 || i>5) i=1;", "a && (b || c)"},
        {"if (i<1 || f<1 && i>5) i=1;", ""},
        {"if (i<1) { int n=5; showInt(n); } else { int n=7; showInt(n); }", "declared twice"},
        {"if (i<1) { int n; n=i; } else { float n=7; showInt(n); }", "declared twice"},
        {"for (int k=0; k<2; k++) i+=k; for (int k=1; k<2; k++) i+=k;", ""},
        {"if (i<1) { int n=0; n++; i=n; } else { int n=0; n++; i=n; }", ""},
        {"if (i<1) { int n=i; i=n; } else { int n=i+1; i=n; } int n; n=2;", ""},
    };
    for (const auto& [code, warning] : cases) {
        const std::string told =
            messagesOf(std::string("int LOOP() {\nfloat f; int i; int list[3];\n") + code + "\n}");
        EXPECT_TRUE(*warning ? told.find(warning) != told.npos : told.empty()) << code << told;
    }
}

TEST(ScriptMessages, ANameThatMeansSomethingElseIsToldWhereItIsDeclared) {
    EXPECT_EQ(messagesOf("int LEFT;\nint a;\nfloat a;\nint f(int PI) { return PI; }\n"
                         "int f(int n) {\nint n; return n; }\n"
                         "void LOOP() { int a; a=f(1); }\nvoid LOOP() { int SPEED; }"),
              "In line 1, \"LEFT\" -> is the name of a constant, and means that one everywhere\n"
              "In line 3, \"a\" -> is declared twice: only the first one counts\n"
              "In line 4, \"PI\" -> is the name of a constant, and means that one everywhere\n"
              "In line 5, \"f\" -> is there twice: only the first one is called\n"
              "In line 6, \"n\" -> hides the parameter of the same name\n"
              "In line 8, \"LOOP\" -> is there twice: only the last one runs\n"
              "In line 8, \"SPEED\" -> is the name of a constant, and means that one everywhere\n");
}

// Scripts come from strangers, inside scene files.
TEST(ScriptMessages, LongAndDeepTextsTakeLinearTime) {
    const auto repeated = [](const std::string& part, int count) {
        std::string all;
        for (int i = 0; i < count; ++i) all += part;
        return all;
    };
    const int n = 20000;
    const std::vector<std::string> texts = {repeated("(", n),
                                            repeated("{", n),
                                            repeated("if(1==1)", n),
                                            repeated("else ", n),
                                            repeated("-", n),
                                            repeated("!", n),
                                            "int x; x=" + repeated("1+x*", n) + "1;",
                                            "int x; x=" + repeated("x-", n) + "x;",
                                            "int x; if (" + repeated("x==1||", n) + "x==2) x=1;",
                                            "int x; " + repeated("x=x;", n),
                                            "int x; if(x==1) x=1; " +
                                                repeated("else if(x==1) x=2; ", n),
                                            repeated("t[", n),
                                            repeated("f(", n),
                                            repeated("\"", n + 1),
                                            repeated("'", n),
                                            repeated("/*", n),
                                            repeated("int a[1];", n),
                                            repeated("x=1 ", n),
                                            repeated("for(", n),
                                            repeated("switch(1){case 1:", n),
                                            repeated("}", n),
                                            repeated("struct s {", n)};
    const std::clock_t start = std::clock(); // of this process, however busy the machine is
    for (const std::string& text : texts) {
        compile("void LOOP() {" + text + "}");
        compile(text);
    }
    EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 40.0);
}

} // namespace
} // namespace korvane::test
