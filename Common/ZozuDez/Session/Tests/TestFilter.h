// A filter page without widgets, whose traits and run a test sets.
#pragma once

#include "Common/PImage/Filters/Colour/CNegative.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/Session/Tests/TestSession.h"

namespace orv {

inline CDIBPtr Negative(const CDIBPtr& source, const FilterRenderInfo& = {})
{
    return CNegative().Apply(source, CNegativeParams());
}

struct TestFilter : IEditFilter {
    [[nodiscard]] QString GetFilterName() const override { return QStringLiteral("Test filter"); }
    [[nodiscard]] FilterTraits GetTraits() const override { return traits; }
    [[nodiscard]] FilterRun GetRun() const override { return run; }
    [[nodiscard]] bool HasChanges() const override { return hasChanges; }
    [[nodiscard]] std::optional<NewLayerResult> GetNewLayer() const override { return newLayer; }

    void Crop(const QRect& part)
    {
        traits = {.ignoresSelection = true, .changesAllLayers = true};
        run.geometry = [part](QSize) { return QTransform::fromTranslate(-part.x(), -part.y()); };
        run.render = [part](const CDIBPtr& source, const FilterRenderInfo& info) {
            CCropParams params;
            params.m_cropRect = QTransform::fromScale(info.GetPixelScale(), info.GetPixelScale()).mapRect(part);
            return CCrop().Apply(source, params);
        };
    }

    FilterTraits traits{.hasChannels = true};
    FilterRun run{.render = Negative, .reach = FilterReach::Pixel};
    bool hasChanges = true;
    std::optional<NewLayerResult> newLayer;
};

inline constexpr std::array TestFilters{FilterEntry{
    u"TEST", [](IFilterCB&, int) -> std::unique_ptr<IEditFilter> { return std::make_unique<TestFilter>(); }}};

// Opens it, lets `choose` set its values, and tells the session.
inline TestFilter& OpenTestFilter(CEditMgr& session, const std::function<void(TestFilter&)>& choose = {})
{
    if (!session.Filters().BeginFilter(u"test"))
        throw std::logic_error("the filter doesn't open");
    session.Worker().Wait();
    auto& filter = static_cast<TestFilter&>(*session.Filters().GetFilter());
    if (choose)
        choose(filter);
    session.FilterPreview().UpdatePreview();
    return filter;
}

} // namespace orv
