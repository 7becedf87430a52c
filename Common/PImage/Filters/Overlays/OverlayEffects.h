// Shadow, bevel and the eleven effects with which a text or its box is decorated, in the editor and in batches.
//
// Pictures have 24 bits and masks 8; what is made is empty without memory.
#pragma once

#include "Common/PImage/CDIB.h"

#include <QString>

#include <array>
#include <functional>

namespace orv {

// Numbers as stored settings hold them.
enum class OverlayEffectKind {
    None = 0,
    Dauber,
    Tiles,
    Blur,
    Spread,
    FurryEdges,
    Ripple,
    Shift,
    Swirl,
    Stripes,
    Pixelate,
    Weave
};

struct OverlayEffect {
    OverlayEffectKind kind = OverlayEffectKind::None;
    int first = 0, second = 0; // its settings, in the order of BatchOverlayEffects
    int angle = 0;
    bool option = false; // furry edges: nothing but them; pixelate: squares
};

struct OverlayShadow {
    bool enabled = false;
    QPoint offset; // to the right and down
    int opacity = 100, blur = 10;
};

struct OverlayBevel {
    bool enabled = false;
    int angle = 315, elevation = 20, strength = 10, size = 5;
    bool keepsFlatColour = false; // else a high light brightens everything
};

struct OverlayStyle {
    int blendMode = 0;
    OverlayShadow shadow;
    OverlayBevel bevel;
    OverlayEffect effect;

    // Its lengths are percent of the letters' or the box's height: this makes those for a picture of this size.
    [[nodiscard]] OverlayStyle Scaled(double factor, QSize picture) const;
};

// A picture with the mask through which it shows, and where its top left corner lies.
struct OverlayPicture {
    CDIBPtr picture, mask;
    QPoint position = {};

    explicit operator bool() const { return picture && mask; }
    [[nodiscard]] CDIBPtr ToLayer() const; // both in one, with 32 bits

    // False when stopped and without memory. Onto 24 bits or more.
    bool BlendOnto(const CDIBPtr& target, int blendMode, int opacity) const;
};

// Black, and larger than the mask by what the blur needs.
[[nodiscard]] OverlayPicture MakeOverlayShadow(const OverlayPicture& caster, const OverlayShadow& shadow);
bool ApplyOverlayBevel(const OverlayPicture& overlay, const OverlayBevel& bevel); // changes the picture
// On a picture or a mask; `colour` is that of the fur. Empty for None.
[[nodiscard]] CDIBPtr ApplyOverlayEffect(const CDIBPtr& picture, const OverlayEffect& effect, ColorQuad colour);

} // namespace orv
