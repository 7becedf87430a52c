// CViewerOptions: how the View mode looks and behaves.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

enum class ViewerPane { // numbered as the commands that toggle them ask for them
    Toolbar = 0,
    StatusBar = 1,
    PageView = 2,
    Histogram = 3,
    Navigator = 4,
    Magnifier = 5,
    Properties = 6,
    FilmStrip = 8,
    InfoPalette = 10,
};

class CViewerOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    // The window
    Option<bool> alwaysOnTop{this, "ViewerAlwaysOnTop", false};
    Option<bool> alwaysOnTopFullscreen{this, "ViewerAlwaysOnTopFullscreen", true};
    Option<bool> fullScreenMode{this, "ViewerFullScreenMode", false};
    Option<bool> blankCursor{this, "ViewerBlankCursor", true}; // hidden while it rests in full screen
    Option<bool> exitAfterDelete{this, "ViewerExitAfterDelete", false};
    Option<bool> showFullPath{this, "ViewerShowFullPath", false}; // in the title
    Option<bool> viewAll{this, "ViewerViewAll", true};            // the other pictures of the folder too
    Option<bool> showFaceBoxes{this, "ViewerShowFaceBoxes", false};
    Option<int> startupMode{this, "ViewerStartupMode", 1};
    Option<int> dropTargetMode{this, "ViewerDropTargetMode", 2};

    // Background
    Option<QString> backgroundImage{this, "ViewerBackgroundImage"};
    Option<int> backgroundStyle{this, "ViewerBackgroundStyle", 0}; // 1 colour, 2 picture
    Option<ColorRef> backgroundColour{this, "ViewerBackgroundColour", ColorRef{}};

    // Zooming and panning
    Option<bool> autoShrink{this, "ViewerAutoShrink", true};
    Option<bool> autoZoom{this, "ViewerAutoZoom", false};
    Option<bool> stickyZoom{this, "ViewerStickyZoom", false};
    Option<bool> animateZooming{this, "ViewerAnimateZooming", false, OnReset::Keep};
    Option<bool> enableClickZoom{this, "ViewerEnableClickZoom", true, OnReset::Keep};
    Option<int> zoomMode{this, "ViewerZoomMode", 3};                // index in the list of the options page
    Option<int> panSpeed{this, "ViewerPanSpeed", 1, OnReset::Keep}; // 1 to 5
    Option<bool> panLock{this, "ViewerPanLock", false};
    Option<int> panLockPositionX{this, "ViewerPanLockPositionX", 5000, OnReset::Keep}; // in ten-thousandths
    Option<int> panLockPositionY{this, "ViewerPanLockPositionY", 5000, OnReset::Keep};
    Option<bool> lensSel{this, "ViewerLensSel", false};
    Option<int> viewTool{this, "ViewTool", 0}; // what the mouse does

    // The watched folder
    Option<bool> syncShowNewImmed{this, "ViewerSyncShowNewImmed", true, OnReset::Keep};
    Option<bool> syncIgnoreOpen{this, "ViewerSyncIgnoreOpen", true, OnReset::Keep};
    Option<bool> syncSort{this, "ViewerSyncSort", true, OnReset::Keep};

    // The picture
    Option<bool> showPlaceHolder{this, "ViewerShowPlaceHolder", true}; // the thumbnail, until it is decoded
    Option<bool> sharpen{this, "ViewerSharpen", true};                 // the single-image viewer reads it too
    Option<bool> showExposureWarning{this, "ViewerShowExposureWarning", false};

    // Slide show
    Option<int> ssFlipDelay{this, "ViewerSSFlipDelay", 2000, OnReset::Keep}; // milliseconds
    Option<bool> ssWrap{this, "ViewerSSWrap", true, OnReset::Keep};
    Option<bool> ssReadAhead{this, "ViewerSSReadAhead", true};
    Option<bool> ssCacheBehind{this, "ViewerSSCacheBehind", true};
    Option<bool> ssPlayAudio{this, "ViewerSSPlayAudio", true, OnReset::Keep};
    Option<bool> autoFlipReady{this, "ViewerAutoFlipReady", true, OnReset::Keep};
    Option<int> ssAuto{this, "ViewerSSAuto", 1, OnReset::Keep}; // 2: files of the command line go on by themselves
    Option<int> ssSequenceMode{this, "ViewerSSSequenceMode", 0, OnReset::Keep};

    // Bars and panes
    Option<bool> showToolbar{this, "ViewerShowToolbar", true, OnReset::Keep};
    Option<bool> showStatusbar{this, "ViewerShowStatusbar", true, OnReset::Keep};
    Option<bool> showPageView{this, "ViewerShowPageView", true, OnReset::Keep};
    Option<bool> showHistogram{this, "ViewerShowHistogram", false};
    Option<bool> showSurvey{this, "ViewerShowSurvey", false};
    Option<bool> showMagnify{this, "ViewerShowMagnify", false};
    Option<bool> showProperties{this, "ViewerShowProperties", false};
    Option<bool> showFilmstrip{this, "ViewerShowFilmstrip", true};
    Option<bool> showInfoPalette{this, "ViewerShowInfoPalette", false};

    // The magnifying glass shares its first two with the compare tool.
    Option<int> magnifyingGlassPower{this, "MagnifyingGlassPower", 4, OnReset::Keep};
    Option<bool> magnifyingGlassSmoothing{this, "MagnifyingGlassSmoothing", true, OnReset::Keep};
    Option<bool> magnifyingGlassFixed{this, "MagnifyingGlassFixed", true, OnReset::Keep};

    // Histogram
    Option<bool> histRed{this, "HistRed", true, OnReset::Keep};
    Option<bool> histGreen{this, "HistGreen", true, OnReset::Keep};
    Option<bool> histBlue{this, "HistBlue", true, OnReset::Keep};
    Option<bool> histGrey{this, "HistGrey", false, OnReset::Keep};

    Option<bool> useGlancer{this, "UseGlancer", true}; // files opened in the file manager go to the small viewer

    [[nodiscard]] Option<bool>& SwitchOf(ViewerPane pane); // whether it is shown

    void SetDefaults() override;
    [[nodiscard]] bool SavesAtEnd() const override { return false; }
};

} // namespace orv
