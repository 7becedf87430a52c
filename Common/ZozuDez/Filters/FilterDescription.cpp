#include "Common/ZozuDez/Filters/FilterDescription.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/Utils/CEITCCXMLParser.h"

namespace orv {

namespace {

struct KeptFilter {
    const FilterKind* pKind = nullptr;
    std::unique_ptr<CImageFilter> pFilter;
};

const FilterKind& KindOf(const FilterDescription& page, const FilterValues& values)
{
    return page.kinds.at(page.kinds.size() > 1 ? size_t(values.Int("Type")) : 0);
}

std::unique_ptr<CFilterParams> ParamsOf(const FilterDescription& page, const FilterCall& call)
{
    const FilterKind& kind = KindOf(page, call.values);
    std::unique_ptr<CFilterParams> params = kind.makeParams();
    call.Prepare(*params);
    page.SetFields(call.values, *params);
    if (kind.finish)
        kind.finish(*params, call);
    return params;
}

CDIBPtr RunKind(const FilterDescription& page, const FilterCall& call)
{
    const FilterKind& kind = KindOf(page, call.values);
    const std::unique_ptr<CFilterParams> params = ParamsOf(page, call);
    KeptFilter& kept = call.Remembered<KeptFilter>();
    if (kept.pKind != &kind)
        kept = {&kind, kind.makeFilter()};
    kept.pFilter->EnableCaching(call.info.isPreview);
    return kept.pFilter->Apply(call.source, *params);
}

std::optional<FilterValues::Value> ReadValue(const CEITCCXMLParser& text, const FilterRow& row)
{
    const QString key = QString::fromStdString(row.key);
    if (int32_t whole = 0; text.GetIntParameter(key, whole))
        return double(whole);
    if (uint32_t bits = 0; text.GetDWORDParameter(key, bits))
        return double(bits);
    if (double number = 0; text.GetFloatParameter(key, number))
        return row.isPercent ? number * 100 : number;
    if (QString words; text.GetStringParameter(key, words))
        return words;
    if (std::vector<double> numbers; text.GetFloatArrayParameter(key, numbers))
        return QList<double>(numbers.begin(), numbers.end());
    return {};
}

} // namespace

void FilterCall::Prepare(CFilterParams& params) const
{
    params.m_pixelScale = float(info.GetPixelScale());
    params.m_progress = info.progress;
}

FilterDescription::FilterDescription(const char* sheetName, int number, const char* name, const QString& title)
    : sheet(sheetName)
    , command(name)
    , info{number, name, title}
{
}

FilterDescription::FilterDescription(const FilterDescription&) = default;
FilterDescription::~FilterDescription() = default;

FilterDescription& FilterDescription::With(std::initializer_list<FilterRow> more)
{
    rows.insert(rows.end(), more);
    return *this;
}

FilterDescription& FilterDescription::Runs(FilterKind kind)
{
    kinds.push_back(std::move(kind));
    return *this;
}

FilterDescription& FilterDescription::Preset(const QString& name, const FilterValues& values)
{
    presets.push_back({name, values});
    return *this;
}

FilterDescription& FilterDescription::ByPixel()
{
    reach = FilterReach::Pixel;
    return *this;
}

FilterDescription& FilterDescription::MovesPixels()
{
    info.traits = {.ignoresSelection = true, .changesAllLayers = true};
    info.startsAfresh = true;
    return *this;
}

FilterDescription& FilterDescription::AtFullSize(FilterRow::Condition when)
{
    needsFullSize = when ? std::move(when) : [](const FilterValues&) { return true; };
    return *this;
}

FilterDescription& FilterDescription::Hidden()
{
    info.isOffered = false;
    return *this;
}

FilterDescription& FilterDescription::ShowsChangeWithAlt()
{
    showsChangeWithAlt = true;
    return *this;
}

FilterDescription& FilterDescription::Tool(FilterRow::Action use)
{
    useTool = std::move(use);
    return *this;
}

void FilterDescription::Complete()
{
    for (FilterRow& row : rows) {
        for (const FilterKind& kind : kinds)
            if (const auto number
                = row.standard || row.field.empty() ? std::nullopt : kind.makeParams()->GetNumber(row.field))
                row.standard = *number / row.fieldFactor;
        row.standard = row.Tame(row.standard.value_or(0.0));
    }
    defaults = Tame({});
}

FilterValues FilterDescription::Tame(const FilterValues& values) const
{
    FilterValues tamed;
    for (const FilterRow& row : rows)
        if (!row.key.empty()) {
            const FilterValues::Value* value = values.Find(row.key);
            tamed.Set(row.key, value ? row.Tame(*value) : *row.standard);
        }
    return tamed;
}

QString FilterDescription::Write(const FilterValues& values) const
{
    CEITCCXMLParser text{QString::fromLatin1(command)};
    for (const FilterRow& row : rows) {
        const FilterValues::Value* value = values.Find(row.key);
        const QString key = QString::fromStdString(row.key);
        if (const auto* words = std::get_if<QString>(value))
            text.SetStringParameter(key, *words);
        else if (const auto* list = std::get_if<QList<double>>(value))
            text.SetFloatArrayParameter(key, {list->constData(), size_t(list->size())});
        else if (value && (row.isPercent || row.decimals > 0))
            text.SetFloatParameter(key, values[row.key] / (row.isPercent ? 100 : 1));
        else if (value)
            text.SetIntParameter(key, values.Int(row.key));
    }
    return text.ToString();
}

std::optional<FilterValues> FilterDescription::Read(const QString& settingsText) const
{
    CEITCCXMLParser text;
    if (!text.Parse(settingsText) || text.GetCommandName() != QLatin1StringView(command))
        return {};
    FilterValues values;
    for (const FilterRow& row : rows)
        if (const auto value = row.key.empty() ? std::nullopt : ReadValue(text, row))
            values.Set(row.key, *value);
    return Tame(values);
}

bool FilterDescription::HasEffect(const FilterValues& values) const
{
    return hasEffect ? hasEffect(values) : reach != FilterReach::Pixel || values != defaults;
}

void FilterDescription::SetFields(const FilterValues& values, CFilterParams& params) const
{
    for (const FilterRow& row : rows)
        if (const double* number = std::get_if<double>(values.Find(row.key));
            number && !row.field.empty() && (!row.shownIf || row.shownIf(values)))
            params.SetNumber(row.field, *number * row.fieldFactor);
}

std::unique_ptr<CFilterParams> FilterDescription::MakeParams(const FilterValues& values, QSize picture) const
{
    const CDIBPtr source = kinds.empty() ? CDIBPtr() : GetBlankPixels(picture, FormatGray8, Blank::Clear);
    std::any memory;
    const FilterRenderInfo info{.fullSize = picture, .renderSize = picture, .region = QRect({}, picture)};
    return source ? ParamsOf(*this, {values, source, info, false, memory}) : nullptr;
}

FilterRun FilterDescription::MakeRun(
    const FilterValues& values, bool showsClipping, std::shared_ptr<std::any> memory) const
{
    FilterRun run{.reach = reach, .needsFullSize = needsFullSize && needsFullSize(values)};
    if (margin && (run.marginPixels = margin(values)) >= 0)
        run.reach = FilterReach::Margin;
    if (veil)
        run.veil = veil(values);
    if (geometry)
        run.geometry = [this, values](QSize before) { return geometry(values, before); };
    run.render = [this, values, showsClipping, memory = memory ? memory : std::make_shared<std::any>()](
                     const CDIBPtr& source, const FilterRenderInfo& how) {
        const FilterCall call{values, source, how, showsClipping && how.isPreview, *memory};
        if (!call.showsClipping && !HasEffect(values)) {
            if (prepare && how.isPreview)
                prepare(call);
            return source;
        }
        return render ? render(call) : RunKind(*this, call);
    };
    return run;
}

CDIBPtr FilterDescription::Apply(const FilterValues& values, const CDIBPtr& source, const Progress& progress) const
{
    if (!source)
        return {};
    const QSize size = source->GetSize();
    FilterValues fitted = Tame(values);
    if (fitToPicture)
        fitToPicture(fitted, size);
    return MakeRun(Tame(fitted))
        .render(source, {.fullSize = size, .renderSize = size, .region = source->GetRect(), .progress = progress});
}

} // namespace orv
