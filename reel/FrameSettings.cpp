#include "reel/FrameSettings.h"

#include <algorithm>

using namespace Qt::StringLiterals;

FrameFolder FrameSettings::GetFolder() const
{
    return {imageFolder, includeSub, skipHidden};
}

// What another program or an older version has written may be anything.
FrameTiming FrameSettings::GetTiming() const
{
    const int kind = std::clamp<int>(transition, 0, 2);
    return {std::clamp(std::chrono::seconds(slideDuration), std::chrono::seconds(1), LongestTime),
        sequence > 0 ? FrameOrder::Random : FrameOrder::ByName, static_cast<FrameTransition>(kind)};
}

FrameAppearance FrameSettings::GetAppearance() const
{
    return {std::clamp<int>(frameOpacity, LeastOpacity, 100), std::clamp<int>(frameSize, 0, 2), styleName, alwaysOnTop};
}

bool FrameSettings::Store(const FrameFolder& folder, const FrameTiming& timing, const FrameAppearance& appearance)
{
    imageFolder = folder.path;
    includeSub = folder.withSubfolders;
    skipHidden = folder.skipsHidden;
    slideDuration = static_cast<int>(timing.time.count());
    sequence = static_cast<int>(timing.order);
    transition = static_cast<int>(timing.transition);
    frameOpacity = appearance.opacity;
    frameSize = appearance.size;
    alwaysOnTop = appearance.isOnTop;
    styleName = appearance.theme;
    orv::CRegistryTransaction together;
    Save();
    return together.Commit() == orv::RegResult::Done;
}

std::optional<QPoint> FrameSettings::GetPlace() const
{
    if (!wasPlaced)
        return {};
    const QStringList numbers = OpenSubKey(u"Frame1"_s).GetString(u"TopLeft"_s, {}).split(u',');
    return numbers.size() == 2 ? QPoint(numbers[0].toInt(), numbers[1].toInt()) : QPoint(10, 10);
}

void FrameSettings::StorePlace(QPoint place)
{
    const orv::CRegistryTransaction together;
    OpenSubKey(u"Frame1"_s).SetString(u"TopLeft"_s, u"%1,%2"_s.arg(place.x()).arg(place.y()));
    wasPlaced = true;
    Save();
}
