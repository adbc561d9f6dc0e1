#include "physics/prop_link.h"

#include <algorithm>

#include "physics/env_physic.h"
#include "physics/sleep.h"

namespace korvane {
namespace {

uint32_t slotIn(LinkChain& chain, Prop* prop) {
    const auto slot = size_t(std::ranges::find(chain.chainProps, prop) - chain.chainProps.begin());
    if (slot == chain.chainProps.size()) chain.chainProps.push_back(prop);
    prop->linked = 1;
    return uint32_t(slot);
}

// A second joint between the same two makes a hinge, which must be free to turn.
void appendLink(LinkChain& chain, PropLink link) {
    link.holdsTwist = true;
    for (PropLink& old : chain.links) {
        const bool isSame = old.bodyA == link.bodyA && old.bodyB == link.bodyB;
        const bool isReversed = old.bodyA == link.bodyB && old.bodyB == link.bodyA;
        if ((isSame && old.attachA == link.attachA && old.attachB == link.attachB) ||
            (isReversed && old.attachA == link.attachB && old.attachB == link.attachA))
            return;
        if (isSame || isReversed) old.holdsTwist = link.holdsTwist = false;
    }
    link.slotA = slotIn(chain, link.bodyA);
    if (link.bodyB) link.slotB = slotIn(chain, link.bodyB);
    chain.links.push_back(link);
    chain.isPrepared = false;
}

// The number of chains when the body is in none.
size_t chainOf(const EnvPhysic& env, const Prop* prop) {
    if (!prop || !prop->linked) return env.chains.size();
    const auto holds = [&](const LinkChain& chain) {
        return std::ranges::find(chain.chainProps, prop) != chain.chainProps.end();
    };
    return size_t(std::ranges::find_if(env.chains, holds) - env.chains.begin());
}

void addLink(EnvPhysic& env, const PropLink& link) {
    const auto [first, second] = std::minmax({chainOf(env, link.bodyA), chainOf(env, link.bodyB)});
    const bool joinsTwo = first != second && second < env.chains.size();
    if (first == env.chains.size()) env.chains.emplace_back();
    appendLink(env.chains[first], link);
    if (!joinsTwo) return;
    for (const PropLink& old : env.chains[second].links) appendLink(env.chains[first], old);
    env.chains.erase(env.chains.begin() + ptrdiff_t(second));
}

bool addCheckedLink(EnvPhysic& env, const PropLink& link) {
    if (link.bodyA == link.bodyB || !hasFiniteLength(link.attachA) ||
        !hasFiniteLength(link.attachB))
        return false;
    for (const Prop* body : {link.bodyA, link.bodyB})
        if (body && !isPropInEnvPhysic(env, *body)) return false;
    forgetVanishedProps(env);
    addLink(env, link);
    return true;
}

} // namespace

bool createPropPairLink(EnvPhysic& env, Prop& bodyA, Vec3 attachA, Prop& bodyB, Vec3 attachB) {
    return addCheckedLink(env, {&bodyA, &bodyB, attachA, attachB});
}

bool createPropAnchorLink(EnvPhysic& env, Prop& body, Vec3 anchorPoint, Vec3 attach) {
    return addCheckedLink(env, {&body, nullptr, attach, anchorPoint});
}

void removeLinksOf(EnvPhysic& env, const std::unordered_set<const Prop*>& gone) {
    const auto isGone = [&](const Prop* prop) { return gone.contains(prop); };
    const auto isCut = [&](const LinkChain& chain) {
        return std::ranges::any_of(chain.chainProps, isGone);
    };
    std::vector<PropLink> kept;
    for (const LinkChain& chain : env.chains) {
        if (!isCut(chain)) continue;
        for (Prop* prop : chain.chainProps) {
            if (isGone(prop)) continue;
            prop->linked = 0;
            wakeFully(env, *prop);
        }
        for (const PropLink& link : chain.links)
            if (!isGone(link.bodyA) && !isGone(link.bodyB)) kept.push_back(link);
    }
    std::erase_if(env.chains, isCut);
    for (const PropLink& link : kept) addLink(env, link);
}

} // namespace korvane
