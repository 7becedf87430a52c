// The module that reads and writes the common formats.
#define ORV_PLUGIN_BUILD
#include "Common/Codecs/Module.h"

#include "Common/Codecs/Bmp/BmpDecoder.h"
#include "Common/Codecs/Bmp/BmpEncoder.h"
#include "Common/Codecs/Gif/GifDecoder.h"
#include "Common/Codecs/Gif/GifEncoder.h"
#include "Common/Codecs/Ico/IcoDecoder.h"
#include "Common/Codecs/Jp2/Jp2Decoder.h"
#include "Common/Codecs/Jpeg/JpegDecoder.h"
#include "Common/Codecs/Jpeg/JpegEncoder.h"
#include "Common/Codecs/Orvc/OrvcDecoder.h"
#include "Common/Codecs/Orvc/OrvcEncoder.h"
#include "Common/Codecs/Png/PngDecoder.h"
#include "Common/Codecs/Png/PngEncoder.h"
#include "Common/Codecs/Pnm/PnmDecoder.h"
#include "Common/Codecs/Psd/PsdDecoder.h"
#include "Common/Codecs/Tga/TgaDecoder.h"
#include "Common/Codecs/Tiff/TiffDecoder.h"
#include "Common/Codecs/Tiff/TiffEncoder.h"
#include "Common/Codecs/Webp/WebpDecoder.h"

namespace {

using namespace orv;

constexpr std::array s_readers{&JpegReader, &PngReader, &TiffReader, &GifReader, &BmpReader, &WebpReader, &PsdReader,
    &Jp2Reader, &IcoReader, &PnmReader, &TgaReader, &OrvcReader};

constexpr uint32_t WebpBlobs = 1U << ORV_BLOB_EXIF | 1U << ORV_BLOB_XMP | 1U << ORV_BLOB_ICC;
const CodecWriter WebpWriter = MetadataWriter(WebpReader.format, WebpBlobs | 1U << ORV_BLOB_IPTC, WebpBlobs);

constexpr std::array s_writers{&JpegWriter, &PngWriter, &TiffWriter, &BmpWriter, &GifWriter, &WebpWriter, &OrvcWriter};

} // namespace

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host* host)
{
    static const orv_module module = DescribeModule(ORV_DECODER | ORV_ENCODER, "Standard formats");
    if (api == ORV_API && kind == ORV_ENCODER)
        return EncoderTable<s_writers>();
    return AnswerQuery<s_readers>(module, api, kind, host);
}
