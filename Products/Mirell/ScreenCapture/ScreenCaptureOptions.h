// How the last screenshot was taken.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

class CScreenCaptureOptions : public orv::COptionsTemplate {
public:
    CScreenCaptureOptions()
        : COptionsTemplate(QStringLiteral("Software\\Orv Systems\\ORVScreenCapture"))
    {
        Load();
    }

    enum Source { Desktop, ActiveWindow, WindowContent, FixedRegion, DrawnRegion, WindowAtPointer, SourceCount };
    enum Destination { Clipboard, File, Editor, DestinationCount };
    enum Start { ByKey, AfterDelay };

    orv::Option<int> source{this, "Source", Desktop};
    orv::Option<int> destination{this, "Destination", File};
    orv::Option<int> start{this, "InitCapture", AfterDelay};
    orv::Option<bool> withPointer{this, "IncMouseCursor", false};
    orv::Option<int> delay{this, "TimerDelay", 5}; // seconds
    orv::Option<QString> key{this, "Hotkey", QStringLiteral("Ctrl+Shift+P")};
    orv::Option<int> width{this, "FixedCaptureWidth", 800};
    orv::Option<int> height{this, "FixedCaptureHeight", 600};
    orv::Option<QString> ownSizes{this, "OwnSizes"}; // "1200x800 500x500", the latest first
    orv::Option<QString> lastFolder{this, "SCLastFolder"};
};
