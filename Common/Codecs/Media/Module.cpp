#define ORV_PLUGIN_BUILD
#include "Common/Codecs/Module.h"

#include "Common/Codecs/Media/VideoDecoder.h"

namespace {

constexpr auto s_readers = orv::AddressesOf<orv::MediaReaders>();

} // namespace

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host* host)
{
    static const orv_module module = orv::DescribeModule(ORV_DECODER, "Videos and sounds", "GPL");
    return orv::AnswerQuery<s_readers>(module, api, kind, host);
}
