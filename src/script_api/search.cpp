// Searches whose steps are functions of the script. The script keeps the board; live constants tell
// it where the search stands.
#include <string>

#include "script/arithmetic.h"
#include "script/script.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"

namespace korvane {
namespace {

constexpr int deepestSearch = 256; // with those that it runs in: each level is on our own stack
constexpr int32_t widestValue = 100000;

struct SearchWords {
    int32_t depth = 0, color = 0, number = 0, recursionDepth = 0;
} live;

// Numbers of the script's functions. One that is missing is -1, and gives 0 when it is run.
struct GameFunctions {
    int eval = -1, moves = -1, doMove = -1, bestMove = -1, noMove = -1;
};

struct Searches {
    ~Searches() { live = {}; }

    int term = -1, step = -1;
    GameFunctions game;
    int levelsInUse = 0;
};

// Functions without a loop, and missing ones, never ask the host themselves.
class StopWatcher {
public:
    explicit StopWatcher(ScriptProgram& program) : program_(program) {}

    bool goesOn() {
        constexpr unsigned stepsPerLook = 256;
        return ++steps_ % stepsPerLook ? !isScriptStopped(program_) : mayScriptContinue(program_);
    }

private:
    ScriptProgram& program_;
    unsigned steps_ = 0;
};

// An empty name is for a function that the search does not need.
int functionOf(const ScriptCall& call, int k) {
    const std::string name(call[k].string);
    const int function = findScriptFunctionIndex(call.program, name);
    if (function < 0 && !name.empty()) tellScriptFault(call, "there is no function " + name);
    return function;
}

void registerRecursive(ScriptCall& call) {
    Searches& searches = programState<Searches>();
    searches.term = functionOf(call, 0);
    searches.step = functionOf(call, 1);
}

void callRecursiveFunction(ScriptCall& call) {
    const int term = programState<Searches>().term, step = programState<Searches>().step;
    if (term < 0) return tellScriptFault(call, "no function is registered that could end it");
    StopWatcher watcher(call.program);
    live.recursionDepth = 0;
    while (runScriptFunction(call.program, term) == 0 && watcher.goesOn()) {
        runScriptFunction(call.program, step);
        live.recursionDepth = wrappedSum(live.recursionDepth, 1);
    }
}

void registerAlphaBeta(ScriptCall& call) {
    programState<Searches>().game = {functionOf(call, 0), functionOf(call, 1), functionOf(call, 2),
                                     functionOf(call, 3), functionOf(call, 4)};
}

int32_t negated(int32_t value) { return wrappedDifference(0, value); }

struct GameSearch {
    ScriptProgram& program;
    const GameFunctions game;
    const int maxDepth;
    StopWatcher watcher{program};

    int32_t run(int function, int depth, int32_t color) {
        live.depth = depth;
        live.color = color;
        return runScriptFunction(program, function);
    }

    // `eval` counts for side 0, `noMove` for the side to move.
    int32_t searchAlphaBeta(int depth, int32_t color, int32_t alpha, int32_t beta) {
        if (depth == maxDepth) {
            const int32_t value = run(game.eval, depth, color);
            return color == 1 ? negated(value) : value;
        }
        const int32_t moves = run(game.moves, depth, color);
        if (moves <= 0 || alpha >= beta) return run(game.noMove, depth, color);
        int32_t best = alpha;
        for (int32_t move = 0; move < moves && best < beta && watcher.goesOn(); ++move) {
            live.number = move;
            run(game.doMove, depth, color);
            const int32_t value =
                negated(searchAlphaBeta(depth + 1, ~color & 1, negated(beta), negated(best)));
            if (value <= best) continue;
            live.number = move;
            run(game.bestMove, depth, color);
            best = value;
        }
        return best;
    }
};

int32_t callAlphaBeta(ScriptCall& call) {
    Searches& searches = programState<Searches>();
    const int32_t maxDepth = call[1].intValue;
    if (maxDepth < 0 || maxDepth > deepestSearch - searches.levelsInUse) {
        tellScriptFault(call, "a search is 0 to 256 moves deep, with those that it runs in");
        return 0;
    }
    searches.levelsInUse += maxDepth;
    GameSearch search{call.program, searches.game, maxDepth};
    const int32_t value = search.searchAlphaBeta(0, call[0].intValue, -widestValue, widestValue);
    searches.levelsInUse -= maxDepth;
    return value;
}

} // namespace

BuiltinFamily searchBuiltins() {
    return {{
                {"int registerRecursive(char *term,char *function)", acts<registerRecursive>},
                {"int callRecursiveFunction()", acts<callRecursiveFunction>},
                {"int registerAlphaBeta(char *eval,char *moves,char *do_move,char *bestmove,char "
                 "*nomove)",
                 acts<registerAlphaBeta>},
                {"int callAlphaBeta(int co,int max)", callAlphaBeta},
            },
            {{"ALPHABETA_DEPTH", &live.depth},
             {"ALPHABETA_COLOR", &live.color},
             {"ALPHABETA_NUMBER", &live.number},
             {"REC_DEPTH", &live.recursionDepth}}};
}

} // namespace korvane
