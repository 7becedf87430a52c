// The fields of CGaldenoOptions, with their names in projects and in the person's settings. Projects have them in this
// order.
#pragma once

#include "Products/Mirell/CreationWizards/SlideShow/CGaldenoOptions.h"

#include <variant>

struct ShowField {
    const char* key; // in projects
    const char* stored;
    std::variant<int CGaldenoOptions::*, orv::ColorRef CGaldenoOptions::*, QString CGaldenoOptions::*,
        QStringList CGaldenoOptions::*, orv::FontRecord CGaldenoOptions::*>
        member;
};

inline constexpr ShowField ShowFields[] = {
    {"Delay", "GaldenoDelay", &CGaldenoOptions::delay},
    {"AutoAdvance", "GaldenoAutoAdvance", &CGaldenoOptions::autoAdvance},
    {"AudioMode", "GaldenoAudioMode", &CGaldenoOptions::audioMode},
    {"Exif", "GaldenoPlayExif", &CGaldenoOptions::exif},
    {"StretchImages", "GaldenoStretchImages", &CGaldenoOptions::stretchImages},
    {"StretchVideo", "GaldenoStretchVideo", &CGaldenoOptions::stretchVideo},
    {"CacheSize", "GaldenoCacheSize", &CGaldenoOptions::cacheSize},
    {"Autohide", "GaldenoAutoHide", &CGaldenoOptions::autoHide},
    {"Direction", "GaldenoDirection", &CGaldenoOptions::direction},
    {"Repeat", "GaldenoRepeat", &CGaldenoOptions::repeat},
    {"OutputSize", "GaldenoOutputSize", &CGaldenoOptions::outputSize},
    {"UseHeader", "GaldenoUseHeader", &CGaldenoOptions::useHeader},
    {"HeaderAligh", "GaldenoHeaderAlign", &CGaldenoOptions::headerAlign},
    {"UseHeaderBGClr", "GaldenoUseHeaderBG", &CGaldenoOptions::useHeaderBox},
    {"UseFooter", "GaldenoUseFooter", &CGaldenoOptions::useFooter},
    {"FooterAlign", "GaldenoFooterAlign", &CGaldenoOptions::footerAlign},
    {"UseFooterBGClr", "GaldenoUseFooterBG", &CGaldenoOptions::useFooterBox},
    {"CaptionAlign", "GaldenoCaptionAlign", &CGaldenoOptions::captionAlign},
    {"UseCaptionBGClr", "GaldenoUseCaptionBG", &CGaldenoOptions::useCaptionBox},
    {"BGClr", "GaldenoBGColor", &CGaldenoOptions::background},
    {"FooterBGClr", "GaldenoFooterBGColor", &CGaldenoOptions::footerBox},
    {"FooterFontClr", "GaldenoFooterFontColor", &CGaldenoOptions::footerColour},
    {"CaptionBGClr", "GaldenoCaptionBGColor", &CGaldenoOptions::captionBox},
    {"CaptionFontClr", "GaldenoCaptionFontColor", &CGaldenoOptions::captionColour},
    {"HeaderBGClr", "GaldenoHeaderBGColor", &CGaldenoOptions::headerBox},
    {"HeaderFontClr", "GaldenoHeaderFontColor", &CGaldenoOptions::headerColour},
    {"CaptionString", "GaldenoCaptionText", &CGaldenoOptions::captionText},
    {"FooterString", "GaldenoFooterText", &CGaldenoOptions::footerText},
    {"HeaderString", "GaldenoHeaderText", &CGaldenoOptions::headerText},
    {"OutputFolder", "GaldenoOutputFolder", &CGaldenoOptions::outputFolder},
    {"ProjectFolder", "GaldenoProjectFolder", &CGaldenoOptions::projectFolder},
    {"AudioFiles", "GaldenoAudioFiles", &CGaldenoOptions::audioFiles},
    {"FooterFont", "GaldenoFooterFont", &CGaldenoOptions::footerFont},
    {"HeaderFont", "GaldenoHeaderFont", &CGaldenoOptions::headerFont},
    {"CaptionFont", "GaldenoCaptionFont", &CGaldenoOptions::captionFont},
};

// Beside the colour of the background, which has three.
inline constexpr ShowField FlashFields[] = {
    {"TransitionTime", nullptr, &CGaldenoOptions::transitionSeconds},
    {"DelayTime", nullptr, &CGaldenoOptions::delaySeconds},
    {"FPS", nullptr, &CGaldenoOptions::framesPerSecond},
    {"Stretch", nullptr, &CGaldenoOptions::stretch},
    {"FlashWidth", nullptr, &CGaldenoOptions::flashWidth},
    {"FlashHeight", nullptr, &CGaldenoOptions::flashHeight},
    {"FlashRepeat", nullptr, &CGaldenoOptions::flashRepeat},
    {"ShowButtons", nullptr, &CGaldenoOptions::showButtons},
    {"FlashDirection", nullptr, &CGaldenoOptions::flashDirection},
    {"GenerateHTML", nullptr, &CGaldenoOptions::generateHtml},
    {"ManualAdvance", nullptr, &CGaldenoOptions::manualAdvance},
};

// Of the person alone.
inline constexpr ShowField OwnFields[] = {
    {nullptr, "GaldenoSaveProject", &CGaldenoOptions::savesProject},
    {nullptr, "GaldenoRecentFiles", &CGaldenoOptions::recentFiles},
    {nullptr, "GaldenoProjectAction", &CGaldenoOptions::opensProject},
};
