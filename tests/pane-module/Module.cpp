// A pane as small as one can be: it lists what is chosen, and a click marks a line.
#define ORV_PLUGIN_BUILD
#include "Common/Codecs/orv_pane.h"

#include <string>
#include <vector>

namespace {

constexpr orv_pane_entry s_panes[]{{"Example pane"}};

struct Pane {
    const orv_pane_host* host;
    std::vector<std::string> names;
    int lineHeight = 1, marked = -1;
};

void Paint(void* instance, const orv_pane_paint* paint)
{
    auto& pane = *static_cast<Pane*>(instance);
    pane.lineHeight = paint->line_height + 4;
    int line = 0;
    const auto write = [&](const std::string& text, uint32_t colour) {
        paint->draw_text(paint->ctx, 8, 6 + line++ * pane.lineHeight, int(paint->width) - 16, colour, text.c_str());
    };
    write(std::to_string(pane.names.size()) + " chosen", paint->quiet_text);
    for (const std::string& name : pane.names)
        write(name, line == pane.marked ? paint->accent : paint->text);
}

const orv_pane s_table{sizeof s_table, 1, s_panes,
    [](uint32_t /*pane*/, const orv_pane_host* host, void** instance) {
        *instance = new Pane{host, {}};
        return int(ORV_OK);
    },
    [](void* instance) { delete static_cast<Pane*>(instance); },
    [](void* instance, const orv_item* items, uint32_t count) {
        auto& names = static_cast<Pane*>(instance)->names;
        names.clear();
        for (uint32_t i = 0; i < count; ++i)
            names.emplace_back(std::string(items[i].path).substr(std::string(items[i].path).rfind('/') + 1));
    },
    Paint,
    [](void* instance, int /*x*/, int y) {
        auto& pane = *static_cast<Pane*>(instance);
        pane.marked = (y - 6) / pane.lineHeight;
        pane.host->repaint(pane.host->ctx);
    }};
const orv_module s_module{sizeof s_module, ORV_API, ORV_PANE, 0, {1, 0, 0, 0}, "Example pane", "MirellDesk", ""};

} // namespace

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host* /*host*/)
{
    return api != ORV_API  ? nullptr
        : kind == 0        ? static_cast<const void*>(&s_module)
        : kind == ORV_PANE ? &s_table
                           : nullptr;
}
