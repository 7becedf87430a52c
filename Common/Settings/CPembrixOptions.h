// CPembrixOptions: settings of Pembrix, a component for the desktop's file manager. This program only keeps them; the
// names of the values are what both agree on.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

class CPembrixOptions : public COptionsTemplate {
public:
    static constexpr char16_t KeyPath[] = u"Software\\Orv Systems\\Pembrix"; // its own, beside the program's

    explicit CPembrixOptions(const QString&)
        : COptionsTemplate(QString::fromUtf16(KeyPath))
    {
    }

    Option<bool> enable{this, "Enable", true};
    Option<bool> thumbEnable{this, "ThumbEnable", true};
    Option<int> thumbMode{this, "ThumbMode", 0};
    Option<int> thumbSize{this, "ThumbSize", 1};
    Option<bool> showInfo{this, "ShowInfo", true};
    Option<bool> thumbOriginal{this, "ThumbOriginal", false};
};

} // namespace orv
