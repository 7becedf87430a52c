// GlancerSettings: what the small viewer remembers, and what it takes from the main program.
#pragma once

#include "Common/Settings/COptions.h"

class GlancerSettings : public orv::COptionsTemplate {
public:
    GlancerSettings()
        : COptionsTemplate(QString::fromUtf16(orv::ApplicationKeyPath) + QStringLiteral("\\Glancer\\13"))
    {
        Load();
    }

    // The main program's: whether the user wants this viewer at all, and how reduced pictures are shown.
    [[nodiscard]] static bool IsWanted() { return IsOnInMainProgram(QStringLiteral("UseGlancer")); }
    [[nodiscard]] static bool IsSharpening() { return IsOnInMainProgram(QStringLiteral("ViewerSharpen")); }

    [[nodiscard]] bool OpensFitted() const { return autoFitWindow || !actualSize; }
    [[nodiscard]] double GetGamma() const { return gammaEnable ? std::clamp<double>(gammaFactor, 0.1, 3) : 1; }

    orv::Option<bool> autoFitWindow{this, "AutoFitWindow", true};
    orv::Option<bool> actualSize{this, "ActualSize", false};
    orv::Option<bool> gammaEnable{this, "GammaEnable", false};
    orv::Option<double> gammaFactor{this, "GammaFactor", 1.2};
    orv::Option<bool> disableAnimation{this, "DisableAnim", false};
    orv::Option<bool> fullScreen{this, "FullScreen", false};
    orv::Option<bool> showToolbar{this, "ShowToolbar", true};
    orv::Option<bool> showStatus{this, "ShowStatus", true};
    orv::Option<bool> useEmbeddedPreview{this, "UseEmbeddedJPEGInRAW", true};
    orv::Option<bool> hideCursorInFullScreen{this, "HideCursorInFullScreen", true};
    orv::Option<bool> alwaysOnTop{this, "AlwaysOnTop", false};
    orv::Option<bool> useThemeBackground{this, "DefaultBkClr", true};
    orv::Option<orv::ColorRef> background{this, "CustomColor", orv::ColorRef{}};
    orv::Option<QString> windowPlace{this, "PViewWndPos"};   // of QWidget::saveGeometry
    orv::Option<int> viewWidth{this, "ViewWndWidth", 1280};  // of the picture's area, in pixels of the screen: decoding
    orv::Option<int> viewHeight{this, "ViewWndHeight", 800}; // begins before there is a window

private:
    [[nodiscard]] static bool IsOnInMainProgram(const QString& name)
    {
        return orv::RegKey(orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)).GetDWORD(name, 1) != 0;
    }
};
