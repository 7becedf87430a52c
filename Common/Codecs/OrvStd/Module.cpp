// The module that reads and writes the common formats.
#define ORV_PLUGIN_BUILD
#include "Common/Codecs/CDecoder.h"
#include "Common/Codecs/Jpeg/JpegDecoder.h"

#include <array>

namespace {

using namespace orv;

constexpr std::array s_readers{&JpegReader};

constexpr orv_module s_module{
    .size = sizeof(orv_module),
    .api = ORV_API,
    .kinds = ORV_DECODER,
    .flags = 0,
    .version = {1, 0, 0, 0},
    .name = "Standard formats",
    .company = "MirellDesk",
    .licence = "",
};

} // namespace

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host* host)
{
    if (api != ORV_API)
        return nullptr;
    s_host = host;
    switch (kind) {
    case 0:
        return &s_module;
    case ORV_DECODER:
        return DecoderTable<s_readers>();
    default:
        return nullptr;
    }
}
