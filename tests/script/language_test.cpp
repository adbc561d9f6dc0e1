// What scripts say and what it does: each case is a piece of script and what it prints.
#include "run_script.h"

#include <vector>

namespace korvane::test {
namespace {

struct Case {
    std::string script, printed;
};

void check(const std::vector<Case>& cases, const std::string& before = "") {
    for (const Case& one : cases) EXPECT_EQ(run(one.script, before), one.printed) << one.script;
}

// Stored scenes are tuned to these rules, odd as they look.
TEST(ScriptLanguage, OperatorsGroupAndRoundAsStoredScriptsExpect) {
    check({{"show(8/2/2);", "8\n"},
           {"float a=12,b=4,c=3; show(a/b*c);", "1\n"},
           {"show(10-3+2-1);", "8\n"},
           {"show(2-3-4*2);", "-9\n"},
           {"int x; x=2.9; showInt(x); x=0-2.9; showInt(x);", "2\n-2\n"},
           {"int x=1; x+=0.5; x+=0.5; showInt(x);", "1\n"},
           {"int x=16777217; int y; y=x; showInt(y);", "16777216\n"},
           {"int i=16777216; i++; showInt(i==0); LEFT=i; showInt(i-16777210);", "0\n6\n"},
           {"if (1.9==1.2) say(\"same\"); if (1.9>1.2) say(\"more\");", "same\nmore\n"},
           {"show(0.70710678); show(3.141592653);", "0.707106829\n3.14159274\n"},
           {"int t[9]; int i=7; i=7/2; showInt(i); showInt(7/0); showInt(7%0); showInt(0-7%3);",
            "3\n999999\n0\n-1\n"},
           {"float f; f=3000000000; show(f); for(f=0.5;f<2;f++) show(f);", "3e+09\n0\n1\n"},
           {"show(-5); show(3*-2); show(-2-3);", "-5\n-6\n-5\n"},
           {"int a=1, b=0, c=1; if (a==1 || b==1 && c==0) say(\"right\");", "right\n"},
           {"int a=0, b=1, c=0; if (a==1 && b==1 || c==0) say(\"no\"); else say(\"to the right\");",
            "to the right\n"}});
}

TEST(ScriptLanguage, ControlFlowDoesWhatItSays) {
    check(
        {{"int i; for(i=0;i<3;i++) showInt(i); showInt(i);", "0\n1\n2\n3\n"},
         {"int i; for(i=5;i>=3;i--) showInt(i);", "5\n4\n3\n"},
         {"int i; for(i=0;i<0;i++) say(\"never\"); showInt(i);", "0\n"},
         {"int i; for(i=0;i<10;i+=4) showInt(i);", "0\n4\n8\n"},
         {"int i,j; for(i=0;i<2;i++) for(j=0;j<2;j++) { showInt(i*2+j); }", "0\n1\n2\n3\n"},
         {"for(int i=1;i<=2;i++) { for(int j=0;j<1;j++) showInt(i); }", "1\n2\n"},
         {"int n=3; while (n>0) n--; showInt(n); while (1==1) { n++; if (n<3) continue; break; } "
          "showInt(n);",
          "0\n3\n"},
         {"int n=0; do { n++; } while (n<4); showInt(n);", "4\n"},
         {"int a=2; if (a==1) say(\"1\"); else if (a==2) { say(\"2\"); } else say(\"3\");", "2\n"},
         {"int a=3; if (a==1) { say(\"1\"); }; elseif(a==2) say(\"2\"); else say(\"3\");", "3\n"},
         {"int a=0; if (a) if (1==1) say(\"1\"); else say(\"2\"); say(\"end\");", "end\n"},
         {"int a=0; if (!a) say(\"zero\"); if (a=1) say(\"one\");", "zero\n"},
         {"int a=2; switch(a) { case 1: say(\"1\"); case 2: say(\"2\"); case 3: say(\"3\"); break; "
          "default: say(\"d\"); }",
          "2\n3\n"},
         {"switch (2) { case 1: { say(\"1\"); case 2: say(\"2\"); break; } case 3: say(\"3\"); }",
          "2\n"},
         {"int a=9; switch (a) { case 1: say(\"1\"); break; default: say(\"d\"); } say(\"end\");",
          "d\nend\n"},
         {"int i; for(i=0;i<3;i++) { switch(i) { case 1: continue; case 0: while(1==1) { break; } "
          "say(\"0\"); break; } say(\"turn\"); }",
          "0\nturn\nturn\n"}});
}

TEST(ScriptLanguage, FunctionsKeepWhatTheirCallersNeed) {
    check({{"showInt(fib(15)); showInt(fact(5));", "610\n120\n"},
           {"showInt(mod(20,mod(7,4)));", "2\n"},
           {"showInt(half7()); show(half7()); show(twoPointSeven()); showInt(twoPointSeven());",
            "3\n3.5\n2.70000005\n2\n"},
           {"showInt(count()); showInt(count()); showInt(total);", "6\n6\n2\n"},
           {"float x=10; x=x-change(); show(x); show(total-change());", "9\n0\n"},
           {"showInt(many(1,2)); showInt(many(1,2,3,4,5));", "3\n6\n"},
           {"showInt(isOdd(7));", "1\n"},
           {"float f=1.5; f=(f*2)%3; show(f); show(rest(1.5)); showInt(rest(3)); showInt(zero());",
            "0\n2\n0\n99999999\n"}},
          "int total;\n"
          "int fib(int n) { if (n<2) return n; return fib(n-1)+fib(n-2); }\n"
          "int fact(int n) { int m=n; if (n<=1) return(1); return m*fact(n-1); }\n"
          "int half7() { int v=7; return v/2; }\n"
          "float twoPointSeven() { return 2.7; }\n"
          "int count() { int local=5; local++; total++; return local; }\n"
          "float rest(float f) { return (f*2)%3; }\n"
          "int zero() { return 7/0; }\n"
          "int change() { total=total+1; return 1; }\n"
          "int many(int a, int b, int c) { return a+b+c; }\n"
          "int isOdd(int n) { if (n==0) return 0; return isEven(n-1); }\n"
          "int isEven(int n) { if (n==0) return 1; return isOdd(n-1); }\n");
}

TEST(ScriptLanguage, ArraysStructsAndTheirMembers) {
    check(
        {{"int t[3]={1,2,3}; int i=2; t[i]=t[0]+t[i]; showInt(t[i]); t[i-1]+=0.5; showInt(t[1]); "
          "t[0]++; showInt(t[0]);",
          "4\n2\n2\n"},
         {"p[1].b=2.5; p[i+1].b*=2; show(p[1].b); p[2].t[i+1]=7; showInt(p[2].t[1]); "
          "showInt(p[i].a);",
          "5\n7\n0\n"},
         {"struct pair q; q.t[i+2]=4; q.a=3; p[0]=q; showInt(p[0].t[2]); q=p[i+2]; showInt(q.a);",
          "4\n0\n"},
         {"struct pair q; q.Init(4.5,5.5,6); show(q.a); show(q.b); show(q.t[0]); q.Id(); "
          "show(q.a); show(q.b);",
          "4\n5.5\n6\n1\n0\n"},
         {"float a=2; vector v={a,1,3*a}; float t[2]={mod(7,4),-a}; show(v.x+v.y+v.z); show(t[0]); "
          "show(t[1]);",
          "9\n3\n-2\n"},
         {"global=5; showInt(global); showInt(sum(numbers,3));", "5\n60\n"},
         {"int global=3; showInt(global); int numbers[2]={8,9}; showInt(numbers[i+1]);", "3\n9\n"}},
        "struct pair\n{\nint a;\nfloat b;\nint t[4];\n}\n"
        "struct pair p[3];\nint global, i;\nint numbers[3]={10,20,30};\n"
        "int sum(int t[], int n) { int k, s=0; for(k=0;k<n;k++) s+=t[k]; return s; }\n");
}

TEST(ScriptLanguage, VectorsAndMatrices) {
    check(
        {{"vector v={1,2,3}, w={4,5,6}, r; float d; r=v+w; show(r.y); d=v|w; show(d); r=v^w; "
          "show(r.x); r=-v; show(r.z);",
          "7\n32\n-3\n-3\n"},
         {"vector v={1,2,3}, w; matrix m; m.Translation(10,0,0); w=v*m; show(w.x); w=m*v; "
          "show(w.x); m.Id(); show(m.a22);",
          "11\n1\n1\n"},
         {"vector v={3,4,0}; show(sqrt(v|v)); if (v|v > 24) say(\"long\"); v=v/2; show(v.x); "
          "v*=4; show(v.x); v+=v; show(v.y);",
          "5\nlong\n1.5\n6\n16\n"},
         {"vector p[3]; int i=1; p[i].Init(1,2,3); p[i+1]=p[i]*2; show(p[2].z); show(len(p[2])); "
          "show(len(p[1]+p[2]));",
          "6\n56\n126\n"},
         {"matrix m, x, y, z; vector v={1,2,3}, w; m.Rotation(0.3,-0.5,0.7); x.Rotation(0.3,0,0); "
          "y.Rotation(0,-0.5,0); z.Rotation(0,0,0.7); x=x*y; x=x*z; w=m*v-x*v; "
          "if ((w|w)<0.0001) say(\"x, then y, then z\");",
          "x, then y, then z\n"},
         {"matrix m; vector v; m.Rotation(0,0,1.5707964); v.Init(2,0,0); v=m*v; showInt(v.y*1.1); "
          "v=v*m; showInt(v.x*1.1); showInt(m.a12*1.1);",
          "2\n2\n-1\n"},
         {"matrix m, n; m.Scaling(2,3,4); n=m*m; show(n.a33); n.Rotation(0,0,0); show(n.a11);",
          "16\n1\n"}},
        "float len(vector v) { return v|v; }\n");
    // Each branch of a tree keeps its own direction while the others grow.
    check({{"vector at, way={0,8,0}; branch(at+way,way,3);", "8\n12\n14\n14\n12\n14\n14\n"}},
          "void branch(vector at, vector way, int n)\n{\nif (n==0) return; show(at.y);\n"
          "branch(at+way*0.5,way*0.5,n-1);\nbranch(at+way*0.5,way*0.5,n-1);\n}\n");
}

TEST(ScriptLanguage, BesideVectorsDivisionsBindFirst) {
    check({{"c=1/n*a; show(c.y);", "0.5\n"},
           {"c=a+2/n*(b-a); show(c.x);", "2.5\n"},
           {"n=8/2*a|b; show(n);", "128\n"},
           {"c=a*2/n*3; show(c.x);", "1.5\n"},
           {"c=(8/2*2)*a; show(c.x);", "8\n"},
           {"c=7%n*a/2; show(c.x);", "1.5\n"},
           {"n=8/2*a.y; show(n);", "2\n"}},
          "vector a={1,2,3}, b={4,5,6}, c; float n=4;\n");
}

TEST(ScriptLanguage, Texts) {
    check({{"showInt(first(s)); say(s);", "97\nZb\n"}},
          "char *s=\"ab\";\nint first(char *t) { s[0]='Z'; return t[0]; }\n");
    check({{"char *s=\"abc\"; say(s); showInt(s[1]); s[1]='X'; say(s); s=\"it's 5 # o'clock\"; "
            "say(s);",
            "abc\n98\naXc\nit's 5 # o'clock\n"},
           {"char *s, *t; int i; s=malloc(4); memset(s,'A',3); say(s); t=s; t[0]=66; say(t); "
            "say(s); free(s); say(s);",
            "AAA\nBAA\nAAA\n\n"},
           {"char *s=\"HELLO\"; int i; for(i=0;s[i]!='\\0';i++) showInt(s[i]=='L');",
            "0\n0\n1\n1\n0\n"},
           {"char *s=\"door\"; twice(s); twice(\"red door\"); say(s);",
            "door\nXoor\nred door\nXed door\ndoor\n"},
           {"say(\"a)b}c;d\");\n# say(\"no\"); {\n// say(\"no\");\n/* } */ say(\"yes\");",
            "a)b}c;d\nyes\n"}},
          "void twice(char *s) { say(s); s[0]='X'; say(s); }\n");
}

TEST(ScriptLanguage, ConstantsHideVariablesAndBelongToEachProgram) {
    check({{"int LEFT=9; showInt(LEFT); LEFT=5; showInt(LEFT);", "3\n5\n"},
           {"showInt(LEFT); showInt(LIVE); LIVE=3; showInt(LIVE); SPEED=9000; showInt(SPEED); "
            "SPEED-=600; showInt(SPEED);",
            "3\n7\n7\n500\n1\n"}});
}

// Names that merely contain a word of the language, and names that the system uses, too.
TEST(ScriptLanguage, WholeWordsDecide) {
    check({{"int diff, point=3, printed, format=2; diff=point-1; showInt(diff); modify(1,format);",
            "2\nmodify 1 2\n"},
           {"int x = 5, y, z=x*2; y=z; showInt(y); float h=x/2; show(h);", "10\n2.5\n"},
           {"x=y=4; showInt(x+y);", "8\n"}},
          "int x, y;\n");
    EXPECT_EQ(runProgram("void resetLOOP() { say(\"reset\"); }\nvoid LOOP() {\nresetLOOP(); }"),
              "reset\n");
    EXPECT_EQ(runProgram("void myLOOP()\n{\nsay(\"mine\");\n}"), "mine\n");
    EXPECT_EQ(runProgram("int f(int a);\nvoid OPEN(void) { showInt(f(2)); }\nvoid LOOP() {}\nint "
                         "f(int a) { return a+1; }"),
              "3\n");
}

// A panel or mesh script that another system's editor has saved, or a page has given.
TEST(ScriptLanguage, TheHiddenSignsOfATextFileAreBlanks) {
    check({{"\xEF\xBB\xBFint x=1;\n\xC2\xA0\xC2\xA0if\xC2\xA0(x==1) say(\"a\xC2\xA0\xC3\xA0\");",
            "a\xC2\xA0\xC3\xA0\n"}});
}

// The wrapper of a script closes the last function when its author has not.
TEST(ScriptLanguage, SlipsInStoredScriptsDoNotStopThem) {
    check({{"showInt(yes()); show(twice(2));", "1\n4\n"}},
          "bool yes()\n{\nreturn 1;\n}\nenum way\n{\nup, down\n};\nlong double twice(float a) { "
          "return 2*a; }\n");
    check({{"show(g); showInt(n); struct last l; l.b=3; showInt(l.b);", "2\n10\n3\n"}},
          "float g=2*PI;\nint n=10\nstruct last\n{\nint a;\nint b\n}\n");
    EXPECT_EQ(runProgram("{\nvoid LOOP() { say(\"in\"); }\n}\nvoid OPEN() { say(\"out\"); }"),
              "in\n");
    EXPECT_EQ(runProgram("int a\nvoid LOOP();\n{\na=2;\nshowInt(a);"), "2\n");
    EXPECT_EQ(
        runProgram("int t[8*8];\nvoid LOOP()\n{\nt[63]=5;\nif (t[63]==5)) {\nsay(\"5\"));\n}\n}"),
        "5\n");
}

} // namespace
} // namespace korvane::test
