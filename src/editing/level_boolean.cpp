#include "editing/level_boolean.h"

#include <algorithm>
#include <functional>
#include <optional>

#include "core/flip.h"
#include "editing/joins.h"
#include "editing/object_kind_commands.h"
#include "editor/editor_state.h"
#include "modelling/booleans.h"
#include "modelling/closed_shape.h"
#include "modelling/lost_walls.h"
#include "modelling/primitives.h"
#include "modelling/purify.h"

namespace korvane {
namespace {

using Objects = std::vector<SceneObject*>;

// The objects, and all that are joined to them where the tool stands, one by way of the other. Also
// those that it only touches, or they would lack its corners. Not a niche in the tool.
Objects withJoinedAround(SceneObject& tool, Objects objects, const std::vector<Combined>& pairs) {
    const PlacedSolid place(tool);
    for (size_t next = 0; next < objects.size(); ++next)
        for (const Combined& pair : pairs) {
            if (pair.isCut || !pair.has(objects[next])) continue;
            SceneObject* other = pair.otherThan(objects[next]);
            if (!contains(objects, other) && !contains(pairs, Combined{&tool, other, true}) &&
                mayTouch(place, PlacedSolid(*other)))
                objects.push_back(other);
        }
    return objects;
}

PlacedSolid blockOf(const Box& box) {
    const Vec3 size = box.high - box.low;
    Object block = buildBoxMesh(size.x, size.y, size.z);
    block.position = (box.low + box.high) * 0.5f;
    return PlacedSolid(block);
}

// Joined ones may have floors in one plane, but a pillar stands on none.
bool hasWallsIn(const Object& one, const Object& other, bool isCut) {
    auto shape = closedShapeOf(other);
    if (!shape) return false;
    const PlacedSolid place(other, std::make_shared<const Solid>(*std::move(shape), SolidState()));
    return std::ranges::any_of(bothTouches, [&](SurfaceCrossing::Touch touch) {
        if (!isCut && touch != SurfaceCrossing::Touch::grows) return false;
        const auto within = partOf(one, KeptPart::inside, place, touch);
        return within && *within;
    });
}

// Two of an older file were combined, and none of them was reshaped since.
bool standCombined(const Combined& pair) {
    const SceneObject &object = *pair.object, &partner = *pair.partner;
    return shareRim(object, partner) && !hasWallsIn(object, partner, pair.isCut) &&
           (pair.isCut || !hasWallsIn(partner, object, false));
}

// What was cut since has a solid already, with the holes that it had then.
std::optional<Object> closedAgain(const Object& object, const Object& partner) {
    if (!object.solid) return withClosedShape(object, partner);
    Object closed = copyWholeObject(object);
    if (isClosed(object.solid->mesh())) return closed;
    const auto before = withClosedShape(surfaceOf(PlacedSolid(object)), partner);
    if (!before) return std::nullopt;
    const SharedSolid& solid = before->solid;
    closed.solid = std::make_shared<const Solid>(*solid, *object.solid, solid->openings);
    return closed;
}

// They know each other from then on, and are to be made anew. Their holes there are no openings
// that stay.
bool introduce(const Combined& pair) {
    const std::array both{pair.object, pair.partner};
    std::array<std::optional<Object>, 2> closed;
    for (const int i : {0, 1})
        if (!(closed[i] = closedAgain(*both[i], *both[1 - i]))) return false;
    for (const int i : {0, 1}) {
        const Object& one = *closed[i];
        SolidState state = *one.solid;
        state.isReshaped = true;
        SharedSolid solid = std::make_shared<const Solid>(*one.solid, state, nullptr);
        if (const SharedSolid& openings = one.solid->openings) {
            const Object within = wallsIn({PlacedSolid(*closed[1 - i])}, one);
            solid = withOpenings(solid, one, withoutWalls(surfaceOf({one, openings}), within));
        }
        giveSolid(*both[i], solid);
    }
    setJoin(*both[0], *both[1], pair.isCut ? Join::Role::cut : Join::Role::joined);
    setJoin(*both[1], *both[0], pair.isCut ? Join::Role::tool : Join::Role::joined);
    return true;
}

// For a while, two that are combined have kinds that go together: a joined court is a room, and
// beside another body, an "Empty" object that is seen from outside is one, too.
class KindsAsSeen {
public:
    explicit KindsAsSeen(const Objects& objects) {
        // A copy may just have taken its joins over.
        const bool isBesideRoom = std::ranges::any_of(
            objects, [](const auto* one) { return isEmpty(*one) && isRoom(*one); });
        for (SceneObject* one : objects)
            if (isCourt(*one) || (isBesideRoom && !isEmpty(*one) && isRoom(*one)))
                set(*one, kindInterior);
        if (std::ranges::all_of(objects, [](const auto* one) { return isEmpty(*one); })) return;
        for (SceneObject* one : objects)
            if (isEmpty(*one) && !isRoom(*one)) set(*one, kindExterior);
    }
    ~KindsAsSeen() {
        for (const auto& [object, kind] : before_) setKindKeepingLook(*object, kind);
    }

private:
    void set(SceneObject& object, WorldKind kind) {
        before_.emplace_back(&object, WorldKind(object.attribute));
        setKindKeepingLook(object, kind);
    }

    std::vector<std::pair<SceneObject*, WorldKind>> before_;
};

bool haveSameSurface(const Object& a, const Object& b) {
    const auto isWithin = [](const Object& part, const Object& whole) {
        const auto rest = surfaceWithout(part, whole);
        return rest && rest->faces.empty();
    };
    return isWithin(a, b) && isWithin(b, a);
}

void forgetJoin(const Combined& pair) {
    for (const auto& [one, other] :
         {std::pair(pair.object, pair.partner), {pair.partner, pair.object}})
        if (one->solid && other->solid) setJoin(*one, *other, std::nullopt);
}

// Or one of them passes through itself now.
void leaveApart(const Combined& pair) {
    forgetJoin(pair);
    remark("These two no longer fit together: " + describe(*pair.object) + " and " +
           describe(*pair.partner) + '.');
}

// What is left of a room of an older file may seem to have no end, and would open walls far away.
bool losesWithin(const Object& partner, const Object& object, const std::optional<Object>& piece) {
    if (partner.solid || isClosed(partner)) return true;
    const Object nothing;
    const auto lost = surfaceWithout(object, piece ? *piece : nothing);
    if (!lost || lost->faces.empty()) return true;
    const Box gone = boxInWorld(object, *lost), around = boxInWorld(partner).grown(0.01f);
    // A landscape hides all that is under it.
    return gone.touches(around) && gone.low.x >= around.low.x && gone.high.x <= around.high.x &&
           gone.low.z >= around.low.z && gone.high.z <= around.high.z;
}

// Works off a plan.
class LevelBoolean {
public:
    explicit LevelBoolean(BooleanPlan plan) : plan_(std::move(plan)), pairs_(plan_.pairs) {}
    Result<CombinedInLevel> run();

private:
    using Meet = Result<bool>;

    Result<void> makeWhole(SceneObject& object) const;
    Result<void> joinAll();
    Result<void> cutAll();
    Objects objectsToCut(SceneObject& tool) const;
    Meet join(const Combined& pair);
    Meet cutOut(SceneObject& tool, const Objects& objects);
    Result<void> store(SceneObject& object, std::optional<Object>& piece);
    void keepOpeningsOfUsedUp(SceneObject& one, const SceneObject& partner);

    // Who stands as before beside one that is made anew has its opening already.
    bool staysAsItIs(const SceneObject& object, const SceneObject& partner) const {
        return !plan_.wish.has(&object) && !contains(plan_.changed, &object) &&
               joinWith(object, partner);
    }
    bool areLeft(const Combined& pair) const {
        return !contains(usedUp_, pair.object) && !contains(usedUp_, pair.partner);
    }

    const BooleanPlan plan_;
    std::vector<Combined> pairs_; // that still meet
    bool areMet_ = false;
    const char* apart_ = "The surfaces of the two objects do not meet.";
    Objects usedUp_;
};

Result<CombinedInLevel> LevelBoolean::run() {
    for (const Combined& pair : plan_.parted) forgetJoin(pair);
    if (plan_.turned) flipObjectFaces(changeMesh(*plan_.turned), true);
    for (SceneObject* object : plan_.changed)
        if (auto whole = makeWhole(*object); !whole) return whole.refusal();
    if (auto joined = joinAll(); !joined) return joined.refusal();
    if (auto cut = cutAll(); !cut) return cut.refusal();
    const Combined& wish = plan_.wish;
    if (!areMet_ && !plan_.isKnown && (wish.isCut || !plan_.hasChanges)) return nothingToDo(apart_);
    std::vector<Opening> closed, moved;
    for (const Opening& one : plan_.oldOpenings) {
        if (contains(usedUp_, one.opened) || !one.isClosed()) continue;
        const Opening now{one.maker, one.opened, PlacedSolid(*one.maker)};
        (now.isOpen() ? moved : closed).push_back(one);
    }
    tellOfOpenings("Closed", closed);
    tellOfOpenings("Cut anew, and closed", moved);
    if (!areMet_ && !plan_.isKnown && areLeft(wish))
        remark(std::string("What had changed around them is joined anew. ") + apart_);
    return CombinedInLevel{wish, plan_.isKnown && !joinWith(*wish.object, *wish.partner), usedUp_};
}

// But for the openings to those that stay as they are.
Result<void> LevelBoolean::makeWhole(SceneObject& object) const {
    std::vector<PlacedSolid> staying;
    for (const StayingOpening& opening : plan_.staying)
        if (opening.pair.has(&object)) staying.push_back(blockOf(opening.place));
    Object whole = withLostWalls(object, staying);
    SolidState state = *whole.solid;
    state.isReshaped = false;
    whole.solid = withState(whole.solid, state);
    return replaceMesh(object, std::move(whole));
}

// Leaves out the pairs that no longer meet.
Result<void> LevelBoolean::joinAll() {
    std::vector<Combined> left;
    for (const Combined& pair : pairs_) {
        if (!areLeft(pair)) continue;
        if (!pair.isCut && plan_.isToBeMade(pair)) {
            const Meet meet = join(pair);
            if (!meet && (plan_.isNew(pair) || !plan_.hasChanges)) return meet.refusal();
            if (!meet) leaveApart(pair);
            if (!meet || !*meet) continue;
        }
        left.push_back(pair);
    }
    pairs_ = std::move(left);
    return {};
}

Result<void> LevelBoolean::cutAll() {
    Objects tools;
    for (const Combined& pair : pairs_)
        if (pair.isCut && plan_.isToBeMade(pair) && !contains(tools, pair.partner))
            tools.push_back(pair.partner);
    for (SceneObject* tool : tools) {
        const Objects objects = objectsToCut(*tool);
        if (objects.empty()) continue;
        const bool isWished = plan_.wish.partner == tool && plan_.isNew(plan_.wish);
        if (isWished && objects.size() > 1) { // alone, the cut itself tells
            areMet_ =
                hasFacesWithin(surfaceOf(PlacedSolid(*tool)), PlacedSolid(*plan_.wish.object));
            if (!areMet_) return {};
        }
        const Meet meet = cutOut(*tool, objects);
        if (!meet && isWished) return meet.refusal();
        for (SceneObject* object : objects)
            if (!meet) leaveApart({object, tool, true});
    }
    return {};
}

// The tool may stand in none of its objects any more, and have gone on into a neighbour.
Objects LevelBoolean::objectsToCut(SceneObject& tool) const {
    Objects objects;
    for (const Combined& pair : pairs_) {
        if (pair.isCut && pair.partner == &tool && areLeft(pair)) objects.push_back(pair.object);
    }
    objects = withJoinedAround(tool, objects, pairs_);
    std::erase_if(objects, [&](SceneObject* one) { return contains(usedUp_, one); });
    const auto isCut = [&](SceneObject* one) {
        return plan_.isNew({one, &tool, true}) || standsIn(tool, *one);
    };
    const auto others = std::stable_partition(objects.begin(), objects.end(), isCut);
    // One that stands in none of them any more, and only touches them, would vanish.
    const auto apart = std::stable_partition(others, objects.end(), [&](SceneObject* one) {
        return others != objects.begin() && mayTouch(PlacedSolid(tool), PlacedSolid(*one));
    });
    for (auto one = apart; one != objects.end(); ++one) forgetJoin({*one, &tool, true});
    objects.erase(apart, objects.end());
    return objects;
}

LevelBoolean::Meet LevelBoolean::join(const Combined& pair) {
    SceneObject &object = *pair.object, &partner = *pair.partner;
    const KindsAsSeen kinds({&object, &partner});
    if (plan_.isNew(pair))
        for (const auto& [one, other] : {std::pair(&object, &partner), {&partner, &object}})
            if (auto open = withDoorwaysOf(*other, *one))
                if (auto stored = replaceMesh(*one, *std::move(open)); !stored)
                    return stored.refusal();
    auto pieces =
        csgBooleanObjects(object, partner, BooleanOperation::add, {}, BooleanRoles::joined);
    if (!pieces) return pieces.refusal();
    bool meet = pieces->isACut || pieces->isBCut;
    if (meet && plan_.isNew(pair) &&
        !(losesWithin(partner, object, pieces->a) && losesWithin(object, partner, pieces->b))) {
        meet = false;
        if (mayTouch(PlacedSolid(object), PlacedSolid(partner)))
            apart_ = "One of the two is not closed, and would open walls beyond its end.";
    }
    if (plan_.isNew(pair)) {
        areMet_ = meet;
        if (!meet) return false;
    }
    if (!staysAsItIs(object, partner))
        if (auto stored = store(object, pieces->a); !stored) return stored.refusal();
    if (!staysAsItIs(partner, object))
        if (auto stored = store(partner, pieces->b); !stored) return stored.refusal();
    if (plan_.isNew(pair) && usedUp_.empty()) {
        const SharedSolid solid = withoutOpeningsIn(partner, object);
        giveSolid(partner, withoutOpeningsIn(object, partner));
        giveSolid(object, solid);
    }
    keepOpeningsOfUsedUp(object, partner);
    keepOpeningsOfUsedUp(partner, object);
    return meet;
}

LevelBoolean::Meet LevelBoolean::cutOut(SceneObject& tool, const Objects& objects) {
    SceneObject& object = *objects[0];
    const KindsAsSeen kinds(objects);
    const auto operation = BooleanOperation::subtract;
    auto pieces = csgBooleanObjects(object, tool, operation, {objects.begin() + 1, objects.end()},
                                    BooleanRoles::bCutsA);
    if (!pieces) return pieces.refusal();
    auto &rest = pieces->b, &left = pieces->a;
    const bool isToolCut = pieces->isBCut, isObjectCut = pieces->isACut;
    if (objects.size() == 1 && plan_.isNew({&object, &tool, true})) {
        // A solid beside the one that it should be taken from would only vanish, and so would one
        // that has given away before what should line the hole.
        areMet_ = (rest || (isObjectCut && !tool.solid)) && (left || isToolCut);
        if (!areMet_) return false;
    }
    if (!staysAsItIs(object, tool))
        if (auto stored = store(object, left); !stored) return stored.refusal();
    if (!staysAsItIs(tool, object))
        if (auto stored = store(tool, rest); !stored) return stored.refusal();
    for (auto& [number, piece, isCut] : pieces->others) {
        SceneObject& other = *objects[number + 1];
        if (!piece && !joinWith(other, tool)) continue; // it only stands there, too
        if (!staysAsItIs(other, tool))
            if (auto stored = store(other, piece); !stored) return stored.refusal();
        if (!standsIn(tool, other)) forgetJoin({&other, &tool, true});
    }
    keepOpeningsOfUsedUp(tool, object);
    return true;
}

Result<void> LevelBoolean::store(SceneObject& object, std::optional<Object>& piece) {
    if (piece) return replaceMesh(object, std::move(*piece));
    usedUp_.push_back(&object);
    return {};
}

// The other one knows it already. One that goes with its first join has no solid yet.
void LevelBoolean::keepOpeningsOfUsedUp(SceneObject& one, const SceneObject& partner) {
    if (!contains(usedUp_, &one) || contains(usedUp_, &partner)) return;
    if (partner.solid && !partner.solid->joins.empty()) {
        SolidState state = *solidOf(one);
        if (!one.solid) state.rank = partner.solid->joins.back().partner;
        giveSolid(one, withJoin(withState(solidOf(one), state), one, *partner.solid, partner,
                                Join::Role::joined));
    }
    keepOpeningsOf({&one});
}

Object together(const Object& a, const Object& b) {
    Object both = copyWholeObject(b);
    moveToAxes(both, b, a);
    appendMesh(a, both);
    return both;
}

// How the two look before a boolean that may change nothing.
struct Looks {
    explicit Looks(const Combined& both)
        : pair(both), object(copyWholeObject(*both.object)),
          partner(copyWholeObject(*both.partner)) {}

    bool areSameAfter(const CombinedInLevel& done) const {
        return done.usedUp.empty() && haveSameSurface(object, *pair.object) &&
               haveSameSurface(partner, *pair.partner);
    }

    // A floor that they share may have gone from the one to the other.
    bool areSameTogetherAfter(const CombinedInLevel& done) const {
        return done.usedUp.empty() &&
               haveSameSurface(together(object, partner), together(*pair.object, *pair.partner));
    }

    Combined pair;
    Object object, partner;
};

// What stands combined in an older file stays as it is. But if it can be made anew, the two know
// each other from then on.
Result<CombinedInLevel> combineOlder(const Combined& wish) {
    constexpr auto areJoined = "The two are joined already.";
    Looks before(wish);
    if (!introduce(wish)) return nothingToDo(areJoined);
    auto done = LevelBoolean(planBoolean(wish)).run();
    if (!done) return nothingToDo(areJoined);
    if (!before.areSameAfter(*done))
        return before.areSameTogetherAfter(*done) ? done : nothingToDo(areJoined);
    before.object.solid = wish.object->solid, before.partner.solid = wish.partner->solid;
    for (auto [one, look] :
         {std::pair(wish.object, &before.object), {wish.partner, &before.partner}})
        if (auto kept = replaceMesh(*one, std::move(*look)); !kept) return kept.refusal();
    return done;
}

} // namespace

Result<CombinedInLevel> combineInLevel(const Combined& wish) {
    joinCopiesInTheirPlace();
    BooleanPlan plan = planBoolean(wish);
    while (!plan.lost.empty()) {
        for (SceneObject* object : plan.lost) forgetSolid(*object);
        plan = planBoolean(wish);
    }
    if (!plan.isKnown && plan.changed.empty()) {
        if (standCombined(wish)) return combineOlder(wish);
        // Who was cut out of whom stays as it is, whichever of the two is current.
        const Combined turned{wish.partner, wish.object, true};
        if (wish.isCut && standCombined(turned)) return combineOlder(turned);
    }
    if (!plan.isKnown || !plan.wish.isCut) return LevelBoolean(std::move(plan)).run();
    constexpr auto isCutOut = "The one is cut out of the other already.";
    if (plan.changed.empty()) return nothingToDo(isCutOut);
    // Only a wall that is open for good may have changed something. Most of them do not.
    const bool mayStay = plan.wish.holds && plan.changed == Objects{plan.wish.partner};
    const std::optional<Looks> before = mayStay ? std::optional<Looks>(plan.wish) : std::nullopt;
    auto done = LevelBoolean(std::move(plan)).run();
    if (before && done && before->areSameAfter(*done)) return nothingToDo(isCutOut);
    return done;
}

} // namespace korvane
