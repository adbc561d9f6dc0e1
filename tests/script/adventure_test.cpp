// The same adventure in C++, with maps and strings for what the script does with letters.
#include "play.h"

#include <array>
#include <cctype>
#include <map>
#include <sstream>

using namespace korvane;
using namespace korvane::test;

namespace {

constexpr int carried = 4, nowhere = 5, lamp = 0, key = 1, crown = 2, bread = 3;

struct Thing {
    const char* name;
    int place, weight;
};

class Adventure {
public:
    Adventure() { describe(); }

    void answer(const std::string& line) {
        if (finished_) return;
        const auto [verb, noun] = split(line);
        turns_++;
        auto way = directions_.find(verb);
        if (way == directions_.end() && (verb == "go" || verb == "walk"))
            way = directions_.find(noun);
        const auto named = names_.find(noun);
        const int thing = named == names_.end() ? -1 : named->second;

        if (way != directions_.end())
            walk(way->second);
        else if (verb == "take" || verb == "get")
            take(thing);
        else if (verb == "drop" || verb == "put")
            drop(thing);
        else if (verb == "use" || verb == "eat" || verb == "light")
            use(thing);
        else if (verb == "look")
            describe();
        else if (verb == "inventory" || verb == "i")
            expect("You carry:"), list(carried);
        else if (verb == "score")
            expect(score_);
        else
            expect("I don't know how to do that.");
    }

    void end() const {
        expect("Turns and score:");
        expect(turns_);
        expect(score_);
    }

private:
    static std::pair<std::string, std::string> split(std::string line) {
        for (char& c : line) c = char(std::tolower(c));
        std::istringstream words(line);
        std::string verb, noun, word;
        while (words >> word) {
            if (word == "the" || word == "a" || word == "an" || word == "to" || word == "at")
                continue;
            (verb.empty() ? verb : noun) = word.substr(0, 19);
        }
        return {verb, noun};
    }

    bool isDark() const {
        const int place = things_[lamp].place;
        return room_ >= 2 && !(lit_ && (place == carried || place == room_));
    }

    void list(int place) const {
        for (const Thing& thing : things_)
            if (thing.place == place) expect(thing.name);
    }

    void describe() const {
        if (isDark()) return expect("It is dark. You could break a leg here.");
        expect(std::array{"You stand in a garden; a house lies north.",
                          "This is the kitchen. Stairs lead down.", "You are in a damp cellar.",
                          "The vault! Who built this?"}[room_]);
        if (room_ == 2) expect(open_ ? "An open door leads east." : "A locked door leads east.");
        list(room_);
    }

    void walk(const std::string& way) {
        static const std::map<std::pair<int, std::string>, int> ways{
            {{0, "north"}, 1}, {{1, "south"}, 0}, {{1, "down"}, 2},
            {{2, "up"}, 1},    {{2, "east"}, 3},  {{3, "west"}, 2}};
        const auto found = ways.find({room_, way});
        if (found == ways.end()) return expect("There is no way.");
        if (found->second == 3 && !open_) return expect("The door is locked.");
        room_ = found->second;
        describe();
    }

    void take(int thing) {
        if (thing < 0 || things_[thing].place != room_ || isDark())
            return expect("You see no such thing.");
        int load = things_[thing].weight;
        for (const Thing& other : things_) load += other.place == carried ? other.weight : 0;
        if (load > 8) return expect("That is too heavy.");
        things_[thing].place = carried;
        score_ += thing == crown ? 10 : 0;
        expect("Taken.");
    }

    void drop(int thing) {
        if (thing < 0) return expect("Drop what?");
        if (things_[thing].place != carried) return expect("You do not have it.");
        things_[thing].place = room_;
        finished_ = thing == crown && room_ == 0;
        score_ += finished_ ? 20 : 0;
        expect(finished_ ? "The crown shines in the sun. You have won!" : "Dropped.");
    }

    void use(int thing) {
        if (thing < 0) return expect("Use what?");
        if (things_[thing].place != carried) return expect("You do not have it.");
        if (thing == lamp) {
            lit_ = !lit_;
            expect(lit_ ? "The lamp is lit." : "The lamp is out.");
        } else if (thing == key && room_ == 2 && !open_) {
            open_ = true;
            score_ += 5;
            expect("The door swings open.");
        } else if (thing == key) {
            expect("Nothing to unlock here.");
        } else if (thing == bread) {
            things_[bread].place = nowhere;
            expect("Delicious.");
        } else {
            expect("Nothing happens.");
        }
    }

    const std::map<std::string, std::string> directions_{
        {"north", "north"}, {"n", "north"}, {"south", "south"}, {"s", "south"},
        {"west", "west"},   {"w", "west"},  {"east", "east"},   {"e", "east"},
        {"up", "up"},       {"u", "up"},    {"down", "down"},   {"d", "down"}};
    const std::map<std::string, int> names_{{"lamp", lamp},   {"light", lamp}, {"key", key},
                                            {"crown", crown}, {"gold", crown}, {"bread", bread},
                                            {"food", bread},  {"stone", 4}};
    std::array<Thing, 5> things_{Thing{"a lamp", 1, 2}, Thing{"a key", 0, 1},
                                 Thing{"a golden crown", 3, 5}, Thing{"some bread", 1, 1},
                                 Thing{"a heavy stone", 0, 9}};
    int room_ = 0, turns_ = 0, score_ = 0;
    bool lit_ = false, open_ = false, finished_ = false;
};

} // namespace

TEST(ScriptPrograms, AdventureAnswersAsInCpp) {
    const std::vector<std::string> lines{"look",
                                         "GO NORTH",
                                         "take the bread",
                                         "get the lamp",
                                         "take the crown",
                                         "eat bread",
                                         "dance",
                                         "",
                                         "down",
                                         "take stone",
                                         "use lamp",
                                         "east",
                                         "drop",
                                         "light the key",
                                         "up",
                                         "south",
                                         "take a key",
                                         "take stone",
                                         "use key",
                                         "use the supercalifragilisticexpialidocious thing",
                                         "  i ",
                                         "north",
                                         "north",
                                         "down",
                                         "east",
                                         "use the key",
                                         "go to the east",
                                         "get the gold",
                                         "drop the lamp",
                                         "take gold",
                                         "take the lamp",
                                         "walk west",
                                         "up",
                                         "s",
                                         "score",
                                         "drop the crown",
                                         "look"};
    const std::string played = play("adventure.script", lines);
    Adventure adventure;
    for (const std::string& line : lines) adventure.answer(line);
    adventure.end();
    EXPECT_EQ(played, takeExpected());
    EXPECT_NE(played.find("You have won!"), played.npos);
}
