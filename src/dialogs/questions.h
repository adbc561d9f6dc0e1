// What commands ask before they run. Each gives nothing when the user has cancelled.
//
//     const auto amount = askSlider({.title = "Merging Vertices", .label = "Distance :",
//                                    .maximum = 2000, .start = 300, .stepsPerUnit = 500,
//                                    .okCaption = "Apply"});
//     if (amount) merge(amount->value);
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "render/primitives.h"

namespace korvane {

// The controls of these dialogs.
enum QuestionControl {
    questionEdit = 1004,
    questionSlider = 1023,
    questionRed = 1024,
    questionGreen = 1025,
    questionBlue = 1026,
    questionAttenuation = 1027,
    questionBox = 1040,
    questionValue = 1131,
};

struct SliderQuestion {
    std::string title;
    std::string group = {}; // the caption of a frame around the slider
    std::string label = {}; // before the slider
    // Positions run from 0. One stands for the value (position - zero) / stepsPerUnit.
    int maximum = 1000, start = 0, zero = 0, stepsPerUnit = 1;
    std::string boxGroup = {}, box = {}; // a box above the slider, not ticked at first
    std::string note = {};               // a text below it
    std::string okCaption = "Ok";
};

struct SliderAnswer {
    int position;
    float value;
    bool ticked;
};

std::optional<SliderAnswer> askSlider(const SliderQuestion& question);

// Red, green and blue come back in steps of 1/255; alpha stays. The note is a text below them.
std::optional<Colour> askColour(const std::string& title, Colour start,
                                const std::string& note = {});

struct LightParameters {
    Colour colour;
    float attenuation = 0; // 0 to 4
};

std::optional<LightParameters> askLightParameters(int lightNumber, LightParameters start,
                                                  const std::string& note = {});

struct TextQuestion {
    std::string title;
    std::string label = {};
    std::string start = {};
    bool manyLines = false; // they come back ending in CR LF
    std::string okCaption = "Ok";
    // Takes what is typed so far, whenever the user pauses.
    std::function<void(const std::string&)> whenPaused = {};
};

std::optional<std::string> askText(const TextQuestion& question);

} // namespace korvane
