#include "physics/env_physic.h"

namespace korvane {

void addInstanceToEnvPhysic(EnvPhysic& env, Object& object, float restitution, float friction,
                            int depth) {
    setAllFaceTags(object, uint32_t(env.instances.size()) * instanceTagStep);
    PhysicInstance& instance = env.instances.emplace_back();
    initEnvInstance(instance, object, depth, restitution, friction);
    instance.position = instance.previousPosition = object.position;
    instance.rotation = instance.previousRotation = object.rotation;
    object.changed = 0;
}

} // namespace korvane
