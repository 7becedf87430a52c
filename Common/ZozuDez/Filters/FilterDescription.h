// FilterDescription: a filter page as data: its rows, and the way from their values to a picture. It needs no window:
//
//     const FilterDescription* wind = FindFilterDescription(67);
//     CDIBPtr result = wind->Apply(wind->Read(settingsText).value_or(wind->defaults), picture);
//
// CSliderTabFilterPage makes a page of it. The descriptions stand in Pages/, a file for each topic.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/ZozuDez/Filters/FilterPageInfo.h"
#include "Common/ZozuDez/Filters/FilterRow.h"

#include <any>
#include <span>

namespace orv {

// One run of a page's filter, on any thread.
struct FilterCall {
    const FilterValues& values;
    const CDIBPtr& source;
    const FilterRenderInfo& info;
    bool showsClipping;
    std::any& memory; // the page's own, from one run to the next

    void Prepare(CFilterParams& params) const; // scale and progress

    template<typename Params>
    [[nodiscard]] Params Make() const
    {
        Params params;
        Prepare(params);
        return params;
    }
    template<typename T>
    [[nodiscard]] T& Remembered() const
    {
        if (!std::any_cast<std::shared_ptr<T>>(&memory))
            memory = std::make_shared<T>();
        return **std::any_cast<std::shared_ptr<T>>(&memory);
    }
};

// A filter whose fields the rows set by their keys.
struct FilterKind {
    std::unique_ptr<CImageFilter> (*makeFilter)();
    std::unique_ptr<CFilterParams> (*makeParams)();
    std::function<void(CFilterParams&, const FilterCall&)> finish; // sets what no row can
};

template<typename Filter, typename Params>
[[nodiscard]] FilterKind KindOf(void (*finish)(Params&, const FilterCall&) = nullptr)
{
    FilterKind kind{[]() -> std::unique_ptr<CImageFilter> { return std::make_unique<Filter>(); },
        []() -> std::unique_ptr<CFilterParams> { return std::make_unique<Params>(); }, {}};
    if (finish)
        kind.finish
            = [finish](CFilterParams& params, const FilterCall& call) { finish(static_cast<Params&>(params), call); };
    return kind;
}

struct FilterPreset {
    QString name;
    FilterValues values; // those that differ from the defaults
};

struct FilterDescription {
    FilterDescription(const char* sheet, int number, const char* name, const QString& title);
    FilterDescription(const FilterDescription&);
    ~FilterDescription();

    FilterDescription& With(std::initializer_list<FilterRow> more);
    FilterDescription& Runs(FilterKind kind); // of several, the row "Type" chooses
    FilterDescription& Preset(const QString& name, const FilterValues& values);
    FilterDescription& ByPixel();                                  // each by itself, and the defaults change nothing
    FilterDescription& MovesPixels();                              // of all layers
    FilterDescription& AtFullSize(FilterRow::Condition when = {}); // a reduced preview would show something else
    FilterDescription& Hidden();                                   // only for recorded actions
    FilterDescription& ShowsChangeWithAlt(); // on a slider: the view has only what the filter changes
    FilterDescription& Tool(FilterRow::Action use);
    void Complete(); // takes the missing defaults from the filter's parameters

    [[nodiscard]] FilterValues Tame(const FilterValues& values) const; // a value in its range for each row
    [[nodiscard]] QString Write(const FilterValues& values) const;
    [[nodiscard]] std::optional<FilterValues> Read(const QString& settingsText) const; // nothing: damaged, or another's
    [[nodiscard]] bool HasEffect(const FilterValues& values) const;

    // Runs with the same memory come one after the other. The settings text is the caller's to set.
    [[nodiscard]] FilterRun MakeRun(
        const FilterValues& values, bool showsClipping = false, std::shared_ptr<std::any> memory = {}) const;
    [[nodiscard]] CDIBPtr Apply(const FilterValues& values, const CDIBPtr& source, const Progress& progress = {}) const;
    void SetFields(const FilterValues& values, CFilterParams& params) const;
    // What its filter gets for a picture of this size; null for a page without a filter of its own.
    [[nodiscard]] std::unique_ptr<CFilterParams> MakeParams(const FilterValues& values, QSize picture) const;

    const char* sheet;
    const char* command; // of its settings text; the name unless several pages share one
    FilterPageInfo info;
    std::vector<FilterRow> rows;
    std::vector<FilterPreset> presets;
    FilterValues defaults;

    std::vector<FilterKind> kinds;
    std::function<CDIBPtr(const FilterCall&)> render; // in their place
    FilterReach reach = FilterReach::WholePicture;
    // How far it looks around a pixel; below 0 it needs the whole picture.
    std::function<double(const FilterValues&)> margin;
    std::function<QTransform(const FilterValues&, QSize)> geometry;
    std::function<SelectionVeil(const FilterValues&)> veil;
    std::function<FrequencySplit(const FilterValues&)> frequencySplit; // applying does that, and runs no filter
    std::function<void(const FilterCall&)> prepare; // while a preview has no effect yet: what the first would wait for
    FilterRow::Condition needsFullSize;
    bool showsChangeWithAlt = false;
    FilterRow::Condition hasEffect; // without: always, or ByPixel's rule

    // Only for its page: takes a view tool; sets what depends on the picture, when it opens and when it is reset.
    FilterRow::Action useTool;
    FilterRow::Action whenLoaded; // finds anew what suited the picture for which the settings were stored
    std::function<void(FilterValues&, QSize picture)> fitToPicture;
};

class FilterDescriptions {
public:
    FilterDescription& Add(const char* sheet, int number, const char* name, const QString& title)
    {
        return all.emplace_back(sheet, number, name, title);
    }
    std::vector<FilterDescription> all;
};

[[nodiscard]] std::span<const FilterDescription> GetFilterDescriptions();
[[nodiscard]] const FilterDescription* FindFilterDescription(int number); // the first
[[nodiscard]] const FilterDescription* FindFilterDescription(std::string_view name);
[[nodiscard]] bool IsCommandOffered(int number);

} // namespace orv
