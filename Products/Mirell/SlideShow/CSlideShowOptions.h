// CSlideShowOptions: how slide shows look and run, and which files they take.
#pragma once

#include "Common/Settings/COptionsTemplate.h"
#include "Common/Utils/ResourceLibrary.h"

struct SlideText;

struct SlideTextOptions { // with placeholders of metadata fields
    orv::Option<bool> use;
    orv::Option<QString> text;
    orv::Option<int> align; // 0 left, 1 centre, 2 right
    orv::Option<QString> font;
    orv::Option<orv::ColorRef> fontColor;
    orv::Option<bool> useBG;
    orv::Option<orv::ColorRef> bgColor;

    [[nodiscard]] SlideText Load() const;
    void Store(const SlideText& shown);
};

class CSlideShowOptions : public orv::COptionsTemplate {
    template<typename T>
    using Option = orv::Option<T>;

    const char* const m_prefix; // of the stored names
    [[nodiscard]] const char* Name(const char* name) const;

public:
    explicit CSlideShowOptions(const QString& keyPath, const char* prefix = "SlideShow")
        : COptionsTemplate(keyPath)
        , m_prefix(prefix)
    {
    }

    Option<QStringList> transitions{
        this, Name("Transitions"), {orv::Str(32032, "Fade")}}; // by name; one is drawn each time
    Option<int> transCount{this, Name("TransCount"), -1};      // 0: people want none
    Option<orv::ColorRef> bgColor{this, Name("BGColor")};
    Option<int> delay{this, Name("Delay"), 9}; // seconds
    Option<QString> theme{this, Name("Theme"), orv::Str(32049, "None")};
    Option<QString> effect{this, Name("Effect")}; // a colour look, by name
    Option<bool> stretchImages{this, Name("StretchImages"), false};
    Option<bool> stretchVideo{this, Name("StretchVideo"), false};
    Option<bool> playExif{this, Name("PlayExif"), false}; // sounds that were recorded with the pictures
    Option<bool> autoHide{this, Name("AutoHide"), true};  // the control bar
    Option<int> direction{this, Name("Direction"), 0};    // 0 forward, 1 backward, 2 random
    Option<bool> repeat{this, Name("Repeat"), true};
    Option<QString> musicFolder{this, Name("MusicFolder")};

    SlideTextOptions header{{this, Name("UseHeader"), false}, {this, Name("HeaderText")},
        {this, Name("HeaderAlign"), 1}, {this, Name("HeaderFont")},
        {this, Name("HeaderFontColor"), orv::ColorRef{0xFFFFFF}}, {this, Name("UseHeaderBG"), true},
        {this, Name("HeaderBGColor")}};
    SlideTextOptions footer{{this, Name("UseFooter"), false}, {this, Name("FooterText")},
        {this, Name("FooterAlign"), 1}, {this, Name("FooterFont")},
        {this, Name("FooterFontColor"), orv::ColorRef{0xFFFFFF}}, {this, Name("UseFooterBG"), true},
        {this, Name("FooterBGColor")}};

    // What is shown (a SlideChoice) when nothing, files, folders or both are selected, and whether that is settled.
    Option<int> noSel{this, Name("NoSel"), 0};
    Option<bool> noSelDontAsk{this, Name("NoSelDontAsk"), true};
    Option<int> media{this, Name("Media"), 2};
    Option<bool> mediaDontAsk{this, Name("MediaDontAsk"), true};
    Option<int> folder{this, Name("Folder"), 3};
    Option<bool> folderDontAsk{this, Name("FolderDontAsk"), true};
    Option<int> mediaFolder{this, Name("MediaFolder"), 5};
    Option<bool> mediaFolderDontAsk{this, Name("MediaFolderDontAsk"), true};
};

// The same for the pictures of the screen saver.
class CTorvelOptions : public CSlideShowOptions {
public:
    explicit CTorvelOptions(const QString& keyPath)
        : CSlideShowOptions(keyPath, "Torvel")
    {
    }

    orv::Option<bool> isCurrentSaver{this, "SetAsDefaultScreenSaver", true};
};
