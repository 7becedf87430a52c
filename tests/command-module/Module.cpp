// Uses each service on the first file that was chosen, and writes the answers into "<file>.answers".
#define ORV_PLUGIN_BUILD
#include "Common/Codecs/orv_sharing.h"

#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>

namespace {

constexpr orv_command s_commands[] = {
    {ORV_C_TOOL | ORV_C_SEND, 0, "Send to the &club…", "Ask everything that the program answers"},
    {ORV_C_NEEDS_NO_FILES, 0, "Fail", nullptr},
};

int AskAll(const orv_item* items, uint32_t count, const orv_services& host)
{
    const char* const path = items[0].path;
    std::ofstream out(std::string(path) + ".answers");
    out << "items " << count << " " << items[0].flags << "\n";
    char text[4096];

    orv_image_info image{.size = sizeof image};
    out << "image " << host.image_info(host.ctx, path, &image) << " " << image.width << "x" << image.height << "\n";
    orv_page_info page{.size = sizeof page};
    out << "page " << host.page_info(host.ctx, path, 0, &page) << " " << page.width << ", next "
        << host.page_info(host.ctx, path, 7, &page) << "\n";
    for (const auto get : {host.thumbnail, host.image}) {
        orv_pixels pixels{.size = sizeof pixels, .max_width = 60, .max_height = 60};
        out << "pixels " << get(host.ctx, path, &pixels) << " " << pixels.width << "x" << pixels.height;
        if (pixels.data) // of the middle
            out << " red " << (static_cast<uint8_t*>(pixels.data)[pixels.stride * (pixels.height / 2) + 2] > 200);
        out << "\n";
        std::free(pixels.data);
    }

    char caption[] = "Gr\xc3\xbc\xc3\x9f"
                     "e";
    const orv_value wanted{ORV_V_TEXT, sizeof caption, caption};
    out << "set " << host.set_value(host.ctx, path, "Description", &wanted) << ", list "
        << host.set_value(host.ctx, path, "Keywords", &wanted) << "\n";
    orv_value value;
    const int result = host.get_value(host.ctx, path, "description", &value);
    out << "get " << result << " " << (value.data ? static_cast<char*>(value.data) : "") << "\n";
    std::free(value.data);
    out << "unrated " << (host.get_value(host.ctx, path, "Rating", &value) != ORV_OK && !value.data) << "\n";

    const std::string chosen = std::string(path) + '\0';
    orv_selection selection{.size = sizeof selection, .leave_out = 0x10, .title = "Which", .chosen = chosen.c_str()};
    out << "select " << host.select_items(host.ctx, &selection) << " "
        << (selection.result && std::strcmp(selection.result, path) == 0) << "\n";
    std::free(selection.result);

    out << "folder " << host.folder_name(host.ctx, ORV_FOLDER_ORIGINALS, text, sizeof text) << " " << text << ", short "
        << host.folder_name(host.ctx, ORV_FOLDER_ORIGINALS, text, 4) << "\n";
    const int converted = host.convert_file(host.ctx, path, 30, 30, text, sizeof text);
    orv_image_info copy{.size = sizeof copy};
    host.image_info(host.ctx, text, &copy);
    out << "convert " << converted << " " << copy.width << "x" << copy.height << "\n";
    out << "address " << host.return_address(host.ctx, text, sizeof text) << "\n";
    out << "step " << host.step(host.ctx, 1, 2) << "\n";
    return out.flush() ? ORV_OK : ORV_E_IO;
}

const orv_sharing s_table{sizeof s_table, 2, s_commands,
    [](uint32_t command, const orv_item* items, uint32_t count, const orv_services* host, uint32_t* result) {
        *result = ORV_R_FILES_ADDED;
        return command == 0 ? AskAll(items, count, *host) : int(ORV_E_FAIL);
    }};
const orv_module s_module{sizeof s_module, ORV_API, ORV_SHARING, 0, {1, 0, 0, 0}, "Club", "MirellDesk", ""};

} // namespace

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host* /*host*/)
{
    return api != ORV_API     ? nullptr
        : kind == 0           ? static_cast<const void*>(&s_module)
        : kind == ORV_SHARING ? &s_table
                              : nullptr;
}
