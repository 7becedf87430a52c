// FrameSettings: what new frames begin with, and what one frame has of its own.
#pragma once

#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/COptions.h"

#include <chrono>

struct FrameFolder {
    QString path;
    bool withSubfolders = true;
    bool skipsHidden = true; // subfolders; hidden pictures are shown
    bool operator==(const FrameFolder&) const = default;
};

enum class FrameTransition { None, Slide, Fade }; // as stored
enum class FrameOrder { ByName, Random };

struct FrameTiming {
    std::chrono::seconds time{10}; // of each picture
    FrameOrder order = FrameOrder::ByName;
    FrameTransition transition = FrameTransition::None;
};

struct FrameAppearance {
    int opacity = 95; // percent, while the pointer is elsewhere
    int size = 1;     // small, medium, large
    QString theme;    // its name
    bool isOnTop = false;
};

class FrameSettings : public orv::COptionsTemplate {
public:
    FrameSettings()
        : COptionsTemplate(QString::fromUtf16(orv::ApplicationKeyPath) + QStringLiteral("\\MirellReel\\Settings"))
    {
        Load();
    }

    orv::Option<QString> imageFolder{this, "ImageFolder", orv::GetKnownFolder(orv::KnownFolder::Pictures)};
    orv::Option<bool> includeSub{this, "IncludeSub", true};
    orv::Option<bool> skipHidden{this, "SkipHidden", true};
    orv::Option<int> slideDuration{this, "SlideDuration", 10};
    orv::Option<int> sequence{this, "Sequence", 0};
    orv::Option<int> transition{this, "Transition", 0};
    orv::Option<int> frameOpacity{this, "FrameOpacity", 95};
    orv::Option<int> frameSize{this, "FrameSize", 1};
    orv::Option<bool> alwaysOnTop{this, "AlwayOnTop", false};
    orv::Option<QString> styleName{this, "StyleName"};
    orv::Option<bool> wasPlaced{this, "FrameWndCount", false}; // the first frame has a place of its own

    [[nodiscard]] FrameFolder GetFolder() const;
    [[nodiscard]] FrameTiming GetTiming() const;
    [[nodiscard]] FrameAppearance GetAppearance() const;
    // False when there is no room for them.
    [[nodiscard]] bool Store(const FrameFolder& folder, const FrameTiming& timing, const FrameAppearance& appearance);

    // Where the first frame was left.
    [[nodiscard]] std::optional<QPoint> GetPlace() const;
    void StorePlace(QPoint place);

    static constexpr std::chrono::seconds LongestTime = std::chrono::hours(24);
    static constexpr int LeastOpacity = 20;
};
