// How the texts over the slides look: five fields of the options for each of them.
#pragma once

#include "Products/Mirell/CreationWizards/SlideShow/CGaldenoOptions.h"
#include "Products/Mirell/SlideShow/Engine/SlideText.h"

struct TextLook {
    orv::ColorRef CGaldenoOptions::*colour;
    int CGaldenoOptions::*hasBox;
    orv::ColorRef CGaldenoOptions::*boxColour;
    int CGaldenoOptions::*align;
    orv::FontRecord CGaldenoOptions::*font;

    [[nodiscard]] SlideText Get(const CGaldenoOptions& options) const; // switched on, without words
    void Set(CGaldenoOptions& options, const SlideText& text) const;
};

inline constexpr TextLook HeaderLook{&CGaldenoOptions::headerColour, &CGaldenoOptions::useHeaderBox,
    &CGaldenoOptions::headerBox, &CGaldenoOptions::headerAlign, &CGaldenoOptions::headerFont};
inline constexpr TextLook FooterLook{&CGaldenoOptions::footerColour, &CGaldenoOptions::useFooterBox,
    &CGaldenoOptions::footerBox, &CGaldenoOptions::footerAlign, &CGaldenoOptions::footerFont};
inline constexpr TextLook CaptionLook{&CGaldenoOptions::captionColour, &CGaldenoOptions::useCaptionBox,
    &CGaldenoOptions::captionBox, &CGaldenoOptions::captionAlign, &CGaldenoOptions::captionFont};
