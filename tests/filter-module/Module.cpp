// A filter as small as one can be: it mixes each pixel with a tint.
#define ORV_PLUGIN_BUILD
#include "Common/Codecs/orv_filter.h"

#include <cstddef>

namespace {

struct TintOptions {
    int32_t strength, tint;
};

constexpr orv_option s_options[]{
    {ORV_O_INT, offsetof(TintOptions, strength), "Strength", "Strength", 0, 100, 50, "", 0, 0},
    {ORV_O_CHOICE, offsetof(TintOptions, tint), "Tint", "Tint", 0, 2, 0, "Red\0Green\0Blue\0", 0, 0},
};
constexpr orv_filter_entry s_filters[]{{"Tint", "Example tint", sizeof(TintOptions), 2, s_options}};

int Run(uint32_t /*filter*/, const orv_filter_run* run)
{
    const auto& options = *static_cast<const TintOptions*>(run->options);
    auto* row = reinterpret_cast<std::byte*>(run->pixels);
    for (uint32_t y = 0; y < run->height; ++y, row += run->stride) {
        if (y % 64 == 0 && !run->progress.step(run->progress.ctx, y, run->height))
            return ORV_E_CANCELLED;
        auto* pixel = reinterpret_cast<uint16_t*>(row);
        for (uint32_t x = 0; x < run->width; ++x, pixel += 4)
            for (int channel = 0; channel < 3; ++channel) {
                const int wanted = channel == options.tint ? 65535 : 0;
                pixel[channel] = uint16_t(pixel[channel] + (wanted - pixel[channel]) * options.strength / 100);
            }
    }
    return ORV_OK;
}

const orv_filter s_table{sizeof s_table, 1, s_filters, Run};
const orv_module s_module{sizeof s_module, ORV_API, ORV_FILTER, 0, {1, 0, 0, 0}, "Example filter", "MirellDesk", ""};

} // namespace

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host* /*host*/)
{
    return api != ORV_API    ? nullptr
        : kind == 0          ? static_cast<const void*>(&s_module)
        : kind == ORV_FILTER ? &s_table
                             : nullptr;
}
