// Effects: texts that tell how to draw something, in one or more techniques of one or more
// passes, with states, parameters and programs.
//
//     effect     = { ("TEXTURE" | "MATRIX" | "VECTOR" | "DWORD") name ";" } { technique }
//     technique  = "TECHNIQUE" name "{" { "PASS" name "{" { state | vertex | pixel } "}" } "}"
//     state      = name [ "[" stage "]" ] "=" ( word | number | "<" parameter ">" ) ";"
//     vertex     = "VertexShader" "=" "decl" "{" { input } "}" "asm" "{" vs.1.1 text "}" ";"
//                | "VertexShaderConstant" (1 | 4) "[" register "]" "="
//                  ( "{" four numbers "}" | "<" parameter ">" ) ";"
//     input      = "stream" (0 | 1) ";" | ("float" | "ubyte" | "d3dcolor") v "[" size "]" ";"
//     pixel      = "PixelShader" "=" "asm" "{" ps.1.4 text "}" ";"
//
// States have the names of states.h without prefix, samplers and stages with their number:
// "ZFunc = LessEqual;", "ColorOp[1] = Disable;". Inputs name the fields of the vertices in their
// order, for a program without dcl_ lines. "Zbias = 3;" draws 3 steps nearer to the eye,
// "Texture[0] = <tex>;" binds a parameter. Case matters only in the names of parameters and
// techniques. What a pass sets holds in the passes after it, save for the programs: a pass without
// them is drawn by the fixed pipeline.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string_view>

#include "platform/device3d/device.h"
#include "platform/result.h"

namespace korvane {

class DeviceEffect {
public:
    // A refusal names the line.
    static Result<std::shared_ptr<DeviceEffect>> create(std::shared_ptr<Device3d> device,
                                                        std::string_view text);
    ~DeviceEffect();

    // Techniques and parameters go by number, -1 for one that the text does not have. Look the
    // numbers up once, not for each draw.
    int techniqueByName(std::string_view name) const;
    int parameterByName(std::string_view name) const;

    // The first technique that the graphics card can run, from this one on, it included; -1 stands
    // for the beginning, and for none.
    int findValidTechnique(int from = -1) const;
    void setTechnique(int technique);

    // A parameter of -1 is passed over. Matrices are row-major, points are rows on the left.
    void setMatrix(int parameter, const std::array<float, 16>& value);
    void setVector(int parameter, const std::array<float, 4>& value);
    // The sampling holds on whichever stage gets the texture, unless the pass says otherwise.
    void setTexture(int parameter, std::shared_ptr<DeviceTexture> value,
                    std::optional<TextureSampling> sampling = {});
    void setInt(int parameter, int value);
    void setBool(int parameter, bool value);

    // begin() gives the number of passes. Between it and end(), pass(i) sets the states for the
    // draws that follow it; end() puts back whatever the passes changed.
    int begin();
    void pass(int index);
    void end();

    // Lets go of all textures. They must be set again before the next draw.
    void onLostDevice();

private:
    struct Parts;
    explicit DeviceEffect(std::unique_ptr<Parts> parts);
    std::unique_ptr<Parts> parts_;
};

} // namespace korvane
