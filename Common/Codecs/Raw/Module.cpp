#define ORV_PLUGIN_BUILD
#include "Common/Codecs/Module.h"

#include "Common/Codecs/CEncoder.h"
#include "Common/Codecs/Raw/RawDecoder.h"

namespace {

constexpr auto s_readers = orv::AddressesOf<orv::RawReaders>();

// The files are never changed: the program writes all of it into their sidecars.
constexpr auto s_sidecars = [] {
    std::array<orv::CodecWriter, orv::RawReaders.size()> writers{};
    for (size_t i = 0; i < writers.size(); ++i) {
        const orv_format& format = orv::RawReaders[i].format;
        writers[i] = orv::MetadataWriter(format, format.blobs, 1U << ORV_BLOB_XMP);
    }
    return writers;
}();
constexpr auto s_writers = orv::AddressesOf<s_sidecars>();

} // namespace

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host* host)
{
    static const orv_module module = orv::DescribeModule(ORV_DECODER | ORV_ENCODER, "RAW Plug-in");
    if (api == ORV_API && kind == ORV_ENCODER)
        return orv::EncoderTable<s_writers>();
    return orv::AnswerQuery<s_readers>(module, api, kind, host);
}
