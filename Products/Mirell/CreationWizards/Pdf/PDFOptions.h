// PDFOptions: what the PDF wizard was told the last time.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

class PDFOptions : public orv::COptionsTemplate {
    template<typename T>
    using Option = orv::Option<T>;

public:
    using COptionsTemplate::COptionsTemplate;

    Option<int> kind{this, "PDFIntroPageRadioSelection", 0}; // a PDFKind
    Option<QString> singleFolder{this, "PDFFilePath"};
    Option<QString> separateFolder{this, "PDFDirPath"};
    Option<bool> fullScreen{this, "PDFFullscreen", false};

    // Of shows.
    Option<QString> showFolder{this, "PDFSlideshowPath"};
    Option<int> direction{this, "PDFDirection", 0}; // PDFSlideExport::Order
    Option<int> transitionSeconds{this, "PDFTransTime", 2};
    Option<int> displaySeconds{this, "PDFDelay", 2};
    Option<bool> repeat{this, "PDFRepeat", false};
    Option<bool> manual{this, "PDFManual", false};
    Option<orv::ColorRef> background{this, "PDFBGColor"};
};
