// The filters of plug-in modules, among the other effects.
#include "Common/Codecs/orv_filter.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PlugIns/ModuleTables.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"

#include <cstring>

namespace orv {

namespace {

struct CModuleFilterParams : CFilterParamsOf<CModuleFilterParams> {
    std::vector<std::byte> options;
    FieldList Fields() override { return {}; } // the page has them
};

class CModuleFilter : public CImageFilter {
public:
    CModuleFilter(const orv_filter& table, uint32_t index)
        : CImageFilter({FormatRGBA64})
        , m_table(table)
        , m_index(index)
    {
    }
    [[nodiscard]] int GetNameID() const override { return 0; } // the module has the name

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override
    {
        CDIBPtr result = CDIBFactory::GetInstance()->Clone(source);
        if (!result)
            return {};
        const Progress progress = params.ProgressFunction();
        const orv_progress step{[](void* ctx, uint32_t done, uint32_t total) {
                                    const auto& tell = *static_cast<const Progress*>(ctx);
                                    return int(!tell || tell(int(done), std::max(int(total), 1)));
                                },
            const_cast<Progress*>(&progress)};
        // Storage begins with the lowest row.
        const int64_t stride = result->GetHeight() > 1 ? result->GetScanLine(0) - result->GetScanLine(1) : 0;
        const orv_filter_run run{.size = sizeof run,
            .width = uint32_t(result->GetWidth()),
            .height = uint32_t(result->GetHeight()),
            .scale = params.m_pixelScale,
            .stride = stride,
            .pixels = reinterpret_cast<uint16_t*>(result->GetScanLine(result->GetHeight() - 1)),
            .options = static_cast<const CModuleFilterParams&>(params).options.data(),
            .progress = step};
        return m_table.run(m_index, &run) == ORV_OK ? result : CDIBPtr();
    }

private:
    const orv_filter& m_table;
    uint32_t m_index;
};

FilterRow MakeRow(const orv_option& option)
{
    const QString label = QString::fromUtf8(option.label);
    if (option.type == ORV_O_BOOL)
        return Rows::Switch(option.key, label).Default(option.fallback);
    if (option.type != ORV_O_CHOICE)
        return Rows::Slider(option.key, label, option.low, option.high).Default(option.fallback);
    QStringList texts;
    for (const char* text = option.choices; text && *text; text += std::strlen(text) + 1)
        texts << QString::fromUtf8(text);
    return Rows::Options(option.key, label, texts).Default(option.fallback);
}

bool IsSound(const orv_filter_entry& filter)
{
    const std::span options(filter.options, filter.option_count);
    return filter.key && *filter.key && filter.name && std::ranges::all_of(options, [&](const orv_option& option) {
        return option.key && option.label && option.type >= ORV_O_BOOL && option.type <= ORV_O_CHOICE
            && option.low <= option.high && uint64_t(option.offset) + 4 <= filter.options_size;
    });
}

} // namespace

void DescribeModules(FilterDescriptions& pages)
{
    static std::deque<std::string> s_names; // as long as the descriptions
    for (const auto& [module, table] : LoadModuleTables<orv_filter>(ORV_FILTER))
        for (uint32_t index = 0; index < table->count; ++index) {
            const orv_filter_entry& filter = table->filters[index];
            if (!IsSound(filter)) {
                qWarning("%s: filter %u is broken", qPrintable(module->fileName), index);
                continue;
            }
            const std::string& name
                = s_names.emplace_back(module->fileName.section(u'.', 0, 0).toStdString() + '.' + filter.key);
            uint32_t number = 0; // the same at every start: recorded actions have it
            for (const char letter : name)
                number = number * 31 + uint8_t(letter);
            FilterDescription& page = pages.Add(
                "USER_DEFINED", int(1'000'000 + number % 1'000'000'000), name.c_str(), QString::fromUtf8(filter.name));
            for (const orv_option& option : std::span(filter.options, filter.option_count))
                page.rows.push_back(MakeRow(option));
            page.render = [table, index, &filter](const FilterCall& call) {
                auto params = call.Make<CModuleFilterParams>();
                params.options.resize(filter.options_size);
                for (const orv_option& option : std::span(filter.options, filter.option_count)) {
                    const int32_t value = call.values.Int(option.key);
                    std::memcpy(params.options.data() + option.offset, &value, sizeof value);
                }
                return CModuleFilter(*table, index).Apply(call.source, params);
            };
        }
}

} // namespace orv
