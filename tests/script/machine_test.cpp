// What running scripts may and may not do to the program around them.
#include "run_script.h"

namespace korvane::test {
namespace {

TEST(ScriptMachine, ShowsTheFirstWrongSubscriptAndGoesOn) {
    const std::string before = "int t[3]={1,2,3}; int k=3; char *s=\"abc\"; vector v[2];\n"
                               "struct pair\n{\nint a;\nint b[4];\n}\nstruct pair p[2];\n"
                               "float yOf(vector w) { return w.y; }\n";
    for (const auto& [statements, expected] : std::vector<std::pair<std::string, std::string>>{
             {"t[k]=9; showInt(t[k]); showInt(t[2]);", "0\n3\n"},
             {"t[-1]=9; showInt(t[-1]); t[k]++; showInt(t[k]);", "0\n0\n"},
             {"k=-7; v[k].y=5; show(v[k].y); v[0]=v[k]; v[k]=v[1]; show(v[k].x);", "0\n0\n"},
             {"v[k].y=5; show(yOf(v[k])); show(yOf(v[k-9]));", "0\n0\n"},
             {"v[k].Init(1,2,3); show(v[k].z); show(v[1].z);", "0\n0\n"},
             {"p[1].b[k+1]=8; showInt(p[1].b[k+1]); p[k].b[1]=8; showInt(p[k].b[1]);", "0\n0\n"},
             {"k=4; s[k]='x'; showInt(s[k]); s[-1]='x'; say(s);", "0\nabc\n"}}) {
        Host host;
        EXPECT_EQ(run("\n" + statements + "\n" + statements, before), expected + expected)
            << statements;
        EXPECT_EQ(host.told.find("In line 13 -> subscript "), 0u) << host.told;
        EXPECT_EQ(host.told.find('\n'), host.told.size() - 1) << host.told;
    }
}

TEST(ScriptMachine, EndsScriptsThatDoNotEndThemselves) {
    for (const char* endless :
         {"while (1==1) { }", "int i; for(i=0;i<10;i--) k=k+1;",
          "while (1==1) for(k=0;k<9;k++) f(k);",
          "char *s; s=malloc(1000000); while (1==1) memset(s,1,1000000);", "g(1);", "h(1,2);"}) {
        Host host(2);
        const ScriptBuild build = compile("int k, ran;\nint f(int n) { return n; }\n"
                                          "int g(int n) { return 1+g(n+1); }\n"
                                          "int h(int a,int b) { return h(b,a)+h(a,b); }\n"
                                          "void LOOP() { if (ran==0) { ran=1; " +
                                          std::string(endless) + " k=2; } showInt(k); }");
        ASSERT_TRUE(build.program) << endless;
        printed = {};
        EXPECT_EQ(runScriptFunction(*build.program, build.program->loopFunction), 0);
        EXPECT_EQ(printed.text, "") << endless;

        // The program is whole and can run again.
        for (const ScriptFunction& function : build.program->functions)
            EXPECT_EQ(function.running, 0) << endless;
        scriptHost.mayContinue = {};
        runScriptFunction(*build.program, build.program->loopFunction);
        EXPECT_NE(printed.text, "") << endless;
    }
}

// The user sees no picture meanwhile, and afterwards wants to know where it hung.
TEST(ScriptMachine, TellsThatACallIsLateAndWhereItWasStopped) {
    Host host(3);
    std::string events;
    scriptHost.lateAfter = {};
    scriptHost.showLate = [&](bool isLate) { events += isLate ? "late " : "back "; };
    scriptHost.showStopped = [&](const ScriptProgram&, size_t line) {
        events += std::to_string(line) + ' ';
    };
    const ScriptBuild build = compile("int n;\nvoid hang()\n{\nn=1;\nwhile (n>0)\nn=1;\n}\n"
                                      "void LOOP()\n{\nhang();\n}");
    ASSERT_TRUE(build.program);
    runScriptFunction(*build.program, build.program->loopFunction);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "late ", events);
    EXPECT_TRUE(events == "late 5 back " || events == "late 6 back ") << events;
}

TEST(ScriptMachine, CallsNestDeeplyButNotForEver) {
    const std::string before = "int sum(int n) { if (n==0) return 0; return n%2+sum(n-1); }\n";
    Host host;
    EXPECT_EQ(run("showInt(sum(20000));", before), "10000\n");
    EXPECT_EQ(host.told, "");
    EXPECT_EQ(run("showInt(sum(-1));", before), "");
    EXPECT_EQ(host.told, "In line 1 -> calls are nested too deeply\n");
}

TEST(ScriptMachine, TextsStayWithinTheirLimits) {
    Host host;
    EXPECT_EQ(
        run("char *s, *t; int i; s=malloc(2000000000); say(s); s[5]='x'; s=malloc(-5); say(s);"
            "s=malloc(3); memset(s,'a',99); t=malloc(5); memset(t,'b',5); memcpy(t,s,99); "
            "say(t); memcpy(s,t,4); say(s);"),
        "\n\naaabb\naaa\n");
    EXPECT_EQ(host.told.find("In line 4 -> the texts take too much memory\n"), 0u) << host.told;
}

// --- native functions that reach into the script that calls them ---

int32_t setElement(ScriptCall& call) {
    const int variable = call[0].intValue;
    const bool isGlobal = variable >= 100;
    const ScriptData data = getScriptVariable(
        call.program, isGlobal ? scriptGlobals : call.scriptCurrentFunction, variable % 100);
    if (data.text) *data.text = "text " + std::to_string(call[2].intValue);
    if (uint32_t(call[1].intValue) >= data.count) return 0;
    ScriptWord& word = data.words[call[1].intValue];
    if (data.kind == ScriptKind::Float || data.kind == ScriptKind::FloatArray)
        word.f = float(call[2].intValue);
    else
        word.i = call[2].intValue;
    return int32_t(data.count);
}

int32_t indexOf(ScriptCall& call) {
    const int local =
        findScriptLocalIndex(call.program, call.scriptCurrentFunction, call[0].string);
    if (local >= 0) return local;
    const int global = findScriptGlobalIndex(call.program, call[0].string);
    return global < 0 ? -1 : global + 100;
}

int32_t runNamed(ScriptCall& call) {
    const int function = findScriptFunctionIndex(call.program, call[0].string);
    const int32_t result = runScriptFunction(call.program, function);
    return result + call[1].intValue; // which the inner run must have left alone
}

int32_t runUntilTrue(ScriptCall& call) {
    const int function = findScriptFunctionIndex(call.program, call[0].string);
    int32_t runs = 1;
    while (!isScriptStopped(call.program) && !runScriptFunction(call.program, function)) runs++;
    return runs;
}

int32_t countArguments(ScriptCall& call) {
    int32_t set = 0;
    for (int k = 0; k < maxScriptParams; k++)
        set += call[k].intValue != 0 || call[k].floatValue != 0 || *call[k].string != 0;
    return set;
}

float sumTimes(ScriptCall& call) {
    const ScriptWord* v = call[0].data;
    return (v[0].f + v[1].f + v[2].f) * call[1].floatValue;
}

int32_t swapRow(ScriptCall& call) {
    for (int i = 0; i < 3; ++i) std::swap(call[0].data[4 * call[1].intValue + i], call[2].data[i]);
    return 10 * call[0].structIndex + call[2].structIndex;
}

const ScriptBindings
    reaching({}, {{"int set(int variable,int element,int value)", setElement},
                  {"int index(char *name)", indexOf},
                  {"int run(char *name,int more)", runNamed},
                  {"int until(char *name)", runUntilTrue},
                  {"int six(int a,float b,char *c,int d,float e,char *f)", countArguments},
                  {"int one(char *a)", countArguments},
                  {"float sum(vector v,float k)", sumTimes},
                  {"int swap(matrix m,int to,vector v)", swapRow}});

int32_t resultOf(const std::string& text) {
    const ScriptBuild build = compileScriptProgram("{\n" + text + "\n}\n", reaching);
    if (!build.program) ADD_FAILURE() << build.scriptMessageList.front();
    return build.program ? runScriptFunction(*build.program, build.program->loopFunction) : -1;
}

TEST(ScriptMachine, NativeFunctionsReachVariablesByNumber) {
    const std::string globals = "int g; float h; int t[4]; char *s; vector v[2];\n";
    for (const auto& [statements, result] : std::vector<std::pair<std::string, int32_t>>{
             {"int a, b=5; set(index(\"b\"),0,7); return a*10+b;", 7},
             {"int unused; float c[3]; set(index(\"c\"),2,7); return c[2]*10+index(\"c\");", 71},
             {"set(index(\"h\"),0,3); return h+index(\"h\");", 104},
             {"set(index(\"t\"),3,6); return t[3]*10+set(index(\"t\"),4,6);", 60},
             {"set(index(\"v\"),3,6); return set(index(\"v\"),0,0)*10;", 60},
             {"set(index(\"s\"),0,5); return s[5];", '5'},
             {"return index(\"nothing\")+set(55,0,1)+set(-1,0,1);", -1}})
        EXPECT_EQ(resultOf(globals + "int LOOP()\n{\n" + statements + "\n}"), result) << statements;
}

TEST(ScriptMachine, NativeFunctionsRunScriptFunctions) {
    const std::string functions =
        "int depth;\n"
        "int twice() { int a=3; a=a*2; return a; }\n"
        "int down() { int mine=depth; depth++; if (depth<5) run(\"down\",0); "
        "return mine; }\n"
        "int forever() { return run(\"forever\",1); }\n"
        "int third() { depth++; return depth==3; }\n"
        "int never() { return 0; }\n"
        "int t[2];\n"
        "int wants(vector v,int a[],char *s,int n) { v.x=5; a[0]=7; s[0]='x'; s=\"y\"; n++; "
        "return v.x+a[0]; }\n";
    for (const auto& [statements, result] : std::vector<std::pair<std::string, int32_t>>{
             {"return run(\"twice\",run(\"twice\",1));", 13},
             {"int mine=down(); return mine+depth*10;", 50},
             {"return run(\"nothing\",4);", 4},
             {"return until(\"third\");", 3},
             {"run(\"wants\",0); vector none; return run(\"wants\",0)+none.x+t[0];", 5}})
        EXPECT_EQ(resultOf(functions + "int LOOP() { " + statements + " }"), result) << statements;

    Host host;
    EXPECT_EQ(resultOf(functions + "int LOOP() { depth=forever(); return 7; }"), 0);
    EXPECT_EQ(host.told, "In line 4 -> calls are nested too deeply\n");

    Host impatient(2);
    EXPECT_EQ(resultOf(functions + "int LOOP() { depth=until(\"never\"); return 7; }"), 0);
}

TEST(ScriptMachine, NativeFunctionsWorkOnVectorsAndMatrices) {
    for (const auto& [statements, result] : std::vector<std::pair<std::string, int32_t>>{
             {"vector v={1,2,3}; return sum(v,7);", 42},
             {"vector v={1,2,3}; return sum(v+v,sum(v-v*2,-1));", 72},
             {"vector v[2]; v[1].y=4; return sum(v[1],2);", 8},
             {"return sum();", 0},
             {"matrix m; vector v={1,2,3}; int r=swap(m,3,v); vector o={0,0,0}; o=o*m; return "
              "r*1000+v.z*100+o.y*10+o.z;",
              10023}})
        EXPECT_EQ(resultOf("int LOOP()\n{\n" + statements + "\n}"), result) << statements;
}

TEST(ScriptMachine, ReadsArraysOfTheSystem) {
    static const int32_t heights[] = {5, 6, 7};
    static const float shares[] = {0.5f, 0.25f};
    static const ScriptBindings bindings({{"HEIGHT", heights, 3}, {"SHARE", shares, 2}}, {});
    Host host;
    const ScriptBuild build = compileScriptProgram(
        "{\nint i; float f; float LOOP() { for (i=0;i<3;i++) f=f+HEIGHT[i]; HEIGHT[1]=9;\n"
        "return f+HEIGHT[3]+HEIGHT[1]*SHARE[1]+HEIGHT; }\n}",
        bindings);
    ASSERT_TRUE(build.program);
    EXPECT_EQ(runScriptFunctionFloat(*build.program, build.program->loopFunction),
              18 + 6 * 0.25f + 5);
    EXPECT_EQ(host.told.find("In line 2 -> subscript 3 of 3"), 0u) << host.told;
}

TEST(ScriptMachine, ARunWorksOnTheValuesThatItIsGiven) {
    static const ScriptBindings none({}, {});
    const ScriptSecondaryTable names{{"LIVES"}, {"SPEED", true}};
    const ScriptBuild build =
        compileScriptProgram("{\nint LIVES=50; int hit(int n) { LIVES=LIVES-n; return LIVES; }\n"
                             "int LOOP() { SPEED=SPEED*2; return hit(2); }\n}",
                             none, 0, names);
    ASSERT_TRUE(build.program);
    ScriptWord values[2] = {{.i = 9}, {.f = 0.75f}};
    EXPECT_EQ(runScriptFunction(*build.program, build.program->loopFunction, values), 7);
    EXPECT_EQ(values[0].i, 7);
    EXPECT_EQ(values[1].f, 1.5f);
    EXPECT_EQ(runScriptFunction(*build.program, build.program->loopFunction), 0);
}

TEST(ScriptMachine, GivesWholeAndBrokenResults) {
    const ScriptBuild build = compile("float LOOP() { return 2.7; } int OPEN() { return 7; }");
    ASSERT_TRUE(build.program);
    EXPECT_EQ(runScriptFunction(*build.program, build.program->loopFunction), 2);
    EXPECT_EQ(runScriptFunctionFloat(*build.program, build.program->loopFunction), 2.7f);
    EXPECT_EQ(runScriptFunctionFloat(*build.program, build.program->openFunction), 7);
    EXPECT_EQ(runScriptFunctionFloat(*build.program, -1), 0);
}

TEST(ScriptMachine, ArgumentsThatWereNotPassedAreEmpty) {
    EXPECT_EQ(
        resultOf("int LOOP()\n{\nint a; a=six(1,2,\"3\",4,5,\"6\"); return a*10+one(\"1\");\n}"),
        61);
}

TEST(ScriptMachine, ProgramsShareNothing) {
    const std::string text =
        "int count; float PI2=PI; void LOOP() { count++; showInt(count); PI=5; }";
    const ScriptBuild a = compile(text), b = compile(text);
    ASSERT_TRUE(a.program && b.program);
    printed = {};
    for (ScriptProgram* program : {a.program.get(), a.program.get(), b.program.get()})
        runScriptFunction(*program, program->loopFunction);
    EXPECT_EQ(printed.text, "1\n2\n1\n");
}

} // namespace
} // namespace korvane::test
