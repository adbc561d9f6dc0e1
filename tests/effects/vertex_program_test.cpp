#include "effects/vertex_program.h"

#include <random>

#include "effects/builtin_scripts.h"
#include "vertex_run.h"

namespace korvane {
namespace {

// The text for the graphics card, run line by line, is the judge.
TEST(EffectVertexPrograms, AgreeWithTheTextForTheGraphicsCard) {
    std::mt19937 random(7);
    std::uniform_real_distribution<float> between(-1, 1);
    const auto vector = [&] {
        return Vector{between(random), between(random), between(random), 1};
    };
    std::vector<std::string> scripts(builtinEffectScripts().begin(), builtinEffectScripts().end());
    scripts.insert(scripts.end(), vegetalEffectScripts().begin(), vegetalEffectScripts().end());
    scripts.push_back(halfParticleEffectScript());
    scripts.push_back(withSection("[POSITION]",
                                  "x=interpolation(a.x,b.x,iPos,iNorm,M); oPos=x^-a.yzxw;"
                                  "oDiffuse=floor(a*b)+lit(c)+atan(b.y)*exp2(a)-log2(c)/b.x;"));
    for (size_t script = 0; script < scripts.size(); ++script)
        for (int caps = 0; caps < 8; caps += 7) {
            const EffectCaps card{caps > 0, caps > 0, caps > 0};
            auto programs = translateVertexPrograms(scripts[script], card);
            ASSERT_TRUE(programs.ok()) << programs.reason();
            for (size_t pass = 0; pass < programs->size(); ++pass) {
                EffectVertexProgram& program = (*programs)[pass];
                VertexRun judge(scripts[script], card, int(pass));
                for (const auto& [name, place] : program.parameters) {
                    if (!judge.has(name)) continue;
                    if (judge.isMatrix(name)) {
                        Matrix4 m;
                        for (int i = 0; i < 12; ++i) m[i] = between(random);
                        program.setMatrix(name, m);
                        judge.setMatrix(name, m.m);
                    } else {
                        const Vector value = vector();
                        program.setVector(name, value);
                        judge[name] = value;
                    }
                }
                for (int i = 0; i < 10; ++i)
                    judge[numbered("v", i)] = program.registers[inputRegister + i] =
                        i == 2 ? Vector{4, 0, 8, 0} : vector();
                program.run();
                judge.run();
                const std::string what = numbered("script ", int(script)) +
                                         numbered(", pass ", int(pass)) + numbered(", caps ", caps);
                expectNear(program.registers[positionRegister], judge["oPos"], 0.02f, what);
                for (int i = 0; i < 2; ++i)
                    expectNear(program.registers[colourRegister + i], judge[numbered("oD", i)],
                               0.02f, what);
                for (int i = 0; i < 5; ++i)
                    expectNear(program.registers[coordinateRegister + i], judge[numbered("oT", i)],
                               0.02f, what);
            }
        }
}

} // namespace
} // namespace korvane
