// CSlideShowOptions: how slide shows look and run, and which files they take.
#pragma once

#include "Common/Settings/COptionsTemplate.h"
#include "Common/Utils/ResourceLibrary.h"

class CSlideShowOptions : public orv::COptionsTemplate {
    template<typename T>
    using Option = orv::Option<T>;

public:
    using COptionsTemplate::COptionsTemplate;

    Option<QStringList> transitions{
        this, "SlideShowTransitions", {orv::Str(32032, "Fade")}}; // by name; one is drawn each time
    Option<int> transCount{this, "SlideShowTransCount", -1};      // 0: people want none
    Option<orv::ColorRef> bgColor{this, "SlideShowBGColor"};
    Option<int> delay{this, "SlideShowDelay", 9}; // seconds
    Option<QString> theme{this, "SlideShowTheme", orv::Str(32049, "None")};
    Option<bool> stretchImages{this, "SlideShowStretchImages", false};
    Option<bool> stretchVideo{this, "SlideShowStretchVideo", false};
    Option<bool> playExif{this, "SlideShowPlayExif", false}; // sounds that were recorded with the pictures
    Option<bool> autoHide{this, "SlideShowAutoHide", true};  // the control bar
    Option<int> direction{this, "SlideShowDirection", 0};    // 0 forward, 1 backward, 2 random
    Option<bool> repeat{this, "SlideShowRepeat", true};
    Option<QString> musicFolder{this, "SlideShowMusicFolder"};

    struct Text { // with placeholders of metadata fields
        Option<bool> use;
        Option<QString> text;
        Option<int> align; // 0 left, 1 centre, 2 right
        Option<QString> font;
        Option<orv::ColorRef> fontColor;
        Option<bool> useBG;
        Option<orv::ColorRef> bgColor;
    };
    Text header{{this, "SlideShowUseHeader", false}, {this, "SlideShowHeaderText"}, {this, "SlideShowHeaderAlign", 1},
        {this, "SlideShowHeaderFont"}, {this, "SlideShowHeaderFontColor", orv::ColorRef{0xFFFFFF}},
        {this, "SlideShowUseHeaderBG", true}, {this, "SlideShowHeaderBGColor"}};
    Text footer{{this, "SlideShowUseFooter", false}, {this, "SlideShowFooterText"}, {this, "SlideShowFooterAlign", 1},
        {this, "SlideShowFooterFont"}, {this, "SlideShowFooterFontColor", orv::ColorRef{0xFFFFFF}},
        {this, "SlideShowUseFooterBG", true}, {this, "SlideShowFooterBGColor"}};

    // What is shown (a SlideChoice) when nothing, files, folders or both are selected, and whether that is settled.
    Option<int> noSel{this, "SlideShowNoSel", 0};
    Option<bool> noSelDontAsk{this, "SlideShowNoSelDontAsk", true};
    Option<int> media{this, "SlideShowMedia", 2};
    Option<bool> mediaDontAsk{this, "SlideShowMediaDontAsk", true};
    Option<int> folder{this, "SlideShowFolder", 3};
    Option<bool> folderDontAsk{this, "SlideShowFolderDontAsk", true};
    Option<int> mediaFolder{this, "SlideShowMediaFolder", 5};
    Option<bool> mediaFolderDontAsk{this, "SlideShowMediaFolderDontAsk", true};
};
