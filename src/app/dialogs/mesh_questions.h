// What the mesh commands ask before they run. Each gives nothing when the user has cancelled.
#pragma once

#include <optional>

#include "modelling/height_field.h"

namespace korvane {

std::optional<float> askRounding();        // -0.5 to 0.5
std::optional<float> askFlattenDistance(); // 0 to 1
std::optional<float> askMergeDistance();   // 0 to 4

struct BankDetailsChoice {
    int sliderPosition; // as `addBankDetailsToObject` takes it
    bool keepActualMapping;
};
std::optional<BankDetailsChoice> askBankDetails();

struct SceneScalingChoice {
    bool preserveAddedSize, preserveVegetalSize;
};
std::optional<SceneScalingChoice> askSceneScalingParameters();

std::optional<HeightFieldShape> askHeightFieldShape();

bool askToCompileMetaballs();
bool askToCompileMorph();

} // namespace korvane
