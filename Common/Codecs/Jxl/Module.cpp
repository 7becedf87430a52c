#define ORV_PLUGIN_BUILD
#include "Common/Codecs/Module.h"

#include "Common/Codecs/Jxl/JxlDecoder.h"

namespace {

constexpr std::array s_readers{&orv::JxlReader};

} // namespace

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host* host)
{
    static const orv_module module = orv::DescribeModule(ORV_DECODER, "JPEG XL pictures");
    return orv::AnswerQuery<s_readers>(module, api, kind, host);
}
