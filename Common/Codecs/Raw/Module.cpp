#define ORV_PLUGIN_BUILD
#include "Common/Codecs/Module.h"

#include "Common/Codecs/CEncoder.h"
#include "Common/Codecs/Raw/RawDecoder.h"

namespace {

constexpr std::array s_readers{&orv::RawReader, &orv::DngReader};

// The files are never changed: the program writes all of it into their sidecars.
orv::CodecWriter SidecarWriter(const orv::CodecReader& reader)
{
    return orv::MetadataWriter(reader.format, reader.format.blobs, 1U << ORV_BLOB_XMP);
}
const orv::CodecWriter s_raw = SidecarWriter(orv::RawReader), s_dng = SidecarWriter(orv::DngReader);
constexpr std::array s_writers{&s_raw, &s_dng};

} // namespace

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host* host)
{
    static const orv_module module = orv::DescribeModule(ORV_DECODER | ORV_ENCODER, "RAW Plug-in");
    if (api == ORV_API && kind == ORV_ENCODER)
        return orv::EncoderTable<s_writers>();
    return orv::AnswerQuery<s_readers>(module, api, kind, host);
}
