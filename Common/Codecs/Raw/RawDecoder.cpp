// Reads the sensor data of cameras, and the finished JPEG that they put beside them.
#include "Common/Codecs/Raw/RawDecoder.h"

#include "Common/Codecs/CMetaBlobs.h"
#include "Common/Codecs/Jpeg/JpegMarkers.h"
#include "Common/Codecs/Raw/CRawPreviews.h"
#include "Common/Codecs/Raw/CRawStream.h"
#include "Common/Codecs/Raw/CSensor.h"
#include "Common/Codecs/Raw/ExifOfLibrary.h"
#include "Common/MetadataBlocks/DngOpcodes.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <optional>
#include <string_view>

namespace orv {

namespace {

constexpr uint32_t ReadBlobs = AllPictureBlobs & ~(1U << ORV_BLOB_ICC); // the colours are our own choice

int ResultOf(int error)
{
    switch (error) {
    case LIBRAW_SUCCESS:
        return ORV_OK;
    case LIBRAW_UNSUFFICIENT_MEMORY:
    case LIBRAW_TOO_BIG:
        return ORV_E_MEMORY;
    case LIBRAW_CANCELLED_BY_CALLBACK:
        return ORV_E_CANCELLED;
    case LIBRAW_FILE_UNSUPPORTED:
        return ORV_E_FORMAT;
    default:
        return ORV_E_DAMAGED;
    }
}

class CRawDecoder : public CDecoder {
public:
    explicit CRawDecoder(const CInput& input)
        : m_input(input)
        , m_stream(m_input)
    {
    }

    int ReadHeader()
    {
        if (const int result = Open(AsInFile))
            return result;
        m_flip = m_raw->imgdata.sizes.flip;
        if (m_raw->imgdata.idata.raw_count == 0 && m_raw->imgdata.idata.is_foveon == 0)
            return ORV_E_FORMAT; // an ordinary TIFF file
        const libraw_iparams_t& camera = m_raw->imgdata.idata;
        code = ChooseFormat(
            RawFormats, m_input.Name(), camera.dng_version ? DngOrigin : std::string_view(camera.normalized_make));
        const libraw_image_sizes_t& sizes = m_raw->imgdata.sizes;
        m_width = CSensor::PictureArea(*m_raw).width;
        m_height = CSensor::PictureArea(*m_raw).height;
        if (sizes.pixel_aspect > 1.01)
            m_width = uint32_t(m_width * sizes.pixel_aspect + 0.5);
        else if (sizes.pixel_aspect > 0 && sizes.pixel_aspect < 0.99)
            m_height = uint32_t(m_height / sizes.pixel_aspect + 0.5);
        m_blobs = CMetaBlobs(m_input, ReadBlobs);
        if (!(m_blobs.Kinds() & 1U << ORV_BLOB_EXIF) && UnpackPreview())
            m_blobs = PreviewBlobs(); // files of a kind of their own carry it in the JPEG
        if (!(m_blobs.Kinds() & 1U << ORV_BLOB_EXIF))
            m_blobs = CMetaBlobs({ExifOfLibrary(m_raw->imgdata, m_input, Orientation())});
        return m_width && m_height ? ORV_OK : ORV_E_DAMAGED;
    }

    // Of a camera that is newer than the library the sensor's values would give wrong colours at best. Where the
    // library has no name for the file either, ReadHeader has failed before.
    int OpenPreviewIfUnknown(int headerResult, std::unique_ptr<CDecoder>& decoder)
    {
        constexpr uint32_t WorthShowing = 1000; // pixels; cameras of long ago have only tiny ones
        if (headerResult == ORV_OK ? KnowsColours() : strcasestr(m_input.Name(), ".tif") != nullptr)
            return ORV_E_MISSING;
        const FileRange range = LargestJpeg(headerResult == ORV_OK);
        JpegMarkers markers;
        if (!range.length || !ReadJpegMarkers(m_input, range.offset, markers)
            || (headerResult == ORV_OK && markers.width < WorthShowing))
            return ORV_E_MISSING;
        if (headerResult != ORV_OK)
            m_blobs = CMetaBlobs(m_input, ReadBlobs);
        const int result = OpenPreviewInstead(
            m_input, range, m_blobs, headerResult == ORV_OK ? Orientation() : m_blobs.Orientation(), decoder);
        if (result == ORV_OK)
            decoder->code = code ? code : ChooseFormat(RawFormats, m_input.Name(), {});
        return result;
    }

    int GetPageInfo(uint32_t /*page*/, orv_page_info& info) override
    {
        info.width = m_width;
        info.height = m_height;
        info.bits = 16;
        info.samples = 3;
        info.orientation = Orientation();
        info.blobs = m_blobs.Kinds();
        return ORV_OK;
    }

    int GetBlobs(uint32_t /*page*/, uint32_t kinds, const BlobSink& sink) override
    {
        if (kinds != 1U << ORV_BLOB_SENSOR || !m_sensor)
            return m_blobs.Send(kinds, sink);
        orv_sensor record = m_sensor->GetRecord();
        if (const auto warp = m_raw->imgdata.idata.dng_version ? ReadDngWarp(m_input.Source()) : std::nullopt) {
            for (const auto& plane : warp->planes)
                std::ranges::copy(plane, record.warp[record.warp_planes++]);
            std::ranges::copy(warp->centre, record.warp_centre);
        }
        sink({ORV_BLOB_SENSOR, 0, &record, sizeof record});
        return ORV_OK;
    }

    int GetPreview(uint32_t /*page*/, uint32_t wantWidth, uint32_t wantHeight, orv_preview& preview) override
    {
        preview.orientation = Orientation();
        const CRawPreviews previews(m_input);
        if (const auto* fitting
            = wantWidth ? previews.Fitting(wantWidth, wantHeight, double(m_width) / m_height) : nullptr) {
            preview.code = ORV_CODE('J', 'P', 'G', 0);
            preview.width = fitting->width;
            preview.height = fitting->height;
            preview.offset = fitting->range.offset;
            preview.length = fitting->range.length;
            return ORV_OK;
        }
        if (!UnpackPreview())
            return ORV_E_MISSING;
        const libraw_thumbnail_t& thumbnail = m_raw->imgdata.thumbnail;
        preview.width = thumbnail.twidth;
        preview.height = thumbnail.theight;
        preview.data = thumbnail.thumb;
        preview.length = thumbnail.tlength;
        if (thumbnail.tformat == LIBRAW_THUMBNAIL_JPEG) {
            preview.code = ORV_CODE('J', 'P', 'G', 0);
            return ORV_OK;
        }
        // Plain pixels, red first.
        const size_t count = size_t(thumbnail.twidth) * thumbnail.theight;
        if (thumbnail.tformat != LIBRAW_THUMBNAIL_BITMAP || thumbnail.tcolors != 3 || thumbnail.tlength < count * 3)
            return ORV_E_MISSING;
        m_previewPixels.assign(thumbnail.thumb, thumbnail.thumb + count * 3);
        for (size_t i = 0; i < count; ++i)
            std::swap(m_previewPixels[3 * i], m_previewPixels[3 * i + 2]);
        preview.data = m_previewPixels.data();
        preview.format = PixelCode::BGR24;
        preview.stride = int64_t(thumbnail.twidth) * 3;
        return ORV_OK;
    }

    // Only unpacks: the program develops.
    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        if (!(what.flags & ORV_D_SENSOR))
            return ORV_E_UNSUPPORTED;
        if (const int result = Open(NotTurned))
            return result;
        m_progress = what.progress;
        m_raw->set_progress_handler(
            [](void* context, LibRaw_progress stage, int, int) {
                const orv_progress& progress = static_cast<CRawDecoder*>(context)->m_progress;
                const auto done = uint32_t(std::countr_zero(uint32_t(stage)));
                return int(progress.step && !progress.step(progress.ctx, std::min(done, 28U), 28));
            },
            this);
        if (const int error = m_raw->unpack())
            return ResultOf(error);
        // The library makes up what a cut file lacks. A few complaints it has about sound files too.
        constexpr int FewErrors = 64, ReadAhead = 64 << 10;
        if (m_raw->error_count() > FewErrors || m_stream.GetMissingBytes() > ReadAhead)
            return ORV_E_DAMAGED;
        m_nextRow = 0;
        const bool isDng = m_raw->imgdata.idata.dng_version;
        return ResultOf(m_sensor.emplace(*m_raw, isDng ? ReadDngGainMaps(m_input.Source()) : std::vector<GainMap>())
                            .Prepare(frame));
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override
    {
        for (done = 0; m_sensor && done < count && m_nextRow < m_sensor->GetHeight(); ++done)
            m_sensor->CopyRow(m_nextRow++, reinterpret_cast<uint16_t*>(to + stride * int64_t(done)));
        return m_sensor ? ORV_OK : ORV_E_STATE;
    }

    void End() override
    {
        if (m_sensor)
            Open(AsInFile); // lets go of the values; the preview may still be wanted
    }

private:
    enum Turning { AsInFile = -1, NotTurned = 0 }; // decoded pixels are turned by the host

    int Open(Turning turning)
    {
        m_sensor.reset();
        m_raw = std::make_unique<LibRaw>();
        m_raw->set_dataerror_handler(nullptr, nullptr);
        m_hasPreview = false;
        m_raw->imgdata.params.user_flip = turning;
        m_stream.seek(0, SEEK_SET);
        const int error = m_raw->open_datastream(&m_stream);
        m_stream.ForgetMissingBytes();
        return ResultOf(error);
    }

    [[nodiscard]] bool KnowsColours() const
    {
        const libraw_colordata_t& colour = m_raw->imgdata.color;
        return m_raw->imgdata.idata.dng_version || m_raw->imgdata.idata.colors == 1 || colour.cam_xyz[0][0] != 0
            || colour.cmatrix[0][0] != 0 || colour.rgb_cam[0][1] != 0;
    }

    FileRange LargestJpeg(bool asksLibrary) const
    {
        const CRawPreviews previews(m_input);
        const FileRange own = previews.Largest() ? previews.Largest()->range : FileRange();
        const FileRange other{
            uint64_t(m_raw->get_internal_data_pointer()->internal_data.toffset), m_raw->imgdata.thumbnail.tlength};
        const bool isBetter = asksLibrary && other.length > own.length
            && m_input.Read(other.offset, 2) == std::vector<uint8_t>{0xFF, 0xD8};
        return isBetter ? other : own;
    }

    bool UnpackPreview()
    {
        if (!m_hasPreview)
            m_hasPreview = m_raw->unpack_thumb() == LIBRAW_SUCCESS;
        return m_hasPreview;
    }

    [[nodiscard]] CMetaBlobs PreviewBlobs() const
    {
        const libraw_thumbnail_t& thumbnail = m_raw->imgdata.thumbnail;
        const orv_input input{.size = sizeof(orv_input),
            .flags = 0,
            .name = nullptr,
            .data = reinterpret_cast<const uint8_t*>(thumbnail.thumb),
            .total = thumbnail.tlength,
            .read_at = nullptr,
            .ctx = nullptr};
        return CMetaBlobs(CInput(input), ReadBlobs);
    }

    [[nodiscard]] uint32_t Orientation() const
    {
        switch (m_flip) {
        case 3:
            return 3;
        case 5:
            return 8;
        case 6:
            return 6;
        default:
            return 1;
        }
    }

    CInput m_input;
    CRawStream m_stream;
    std::unique_ptr<LibRaw> m_raw;
    CMetaBlobs m_blobs;
    uint32_t m_width = 0, m_height = 0;
    int m_flip = 0;
    bool m_hasPreview = false;
    std::vector<uint8_t> m_previewPixels;

    orv_progress m_progress{};
    std::optional<CSensor> m_sensor; // from Begin to End
    uint32_t m_nextRow = 0;
};

} // namespace

int OpenRaw(const CInput& input, std::unique_ptr<CDecoder>& decoder)
{
    auto opened = std::make_unique<CRawDecoder>(input);
    const int result = opened->ReadHeader();
    if (opened->OpenPreviewIfUnknown(result, decoder) == ORV_OK)
        return ORV_OK;
    if (result == ORV_OK)
        decoder = std::move(opened);
    return result;
}

// Most cameras write TIFF structures; the library refuses those that hold no sensor data.
int IsRaw(std::span<const uint8_t> head)
{
    using namespace std::literals;
    const std::string_view text(reinterpret_cast<const char*>(head.data()), std::min<size_t>(head.size(), 16));
    constexpr std::array starts{
        "II*\0"sv, "MM\0*"sv, "FUJIFILMCCD-RAW"sv, "\0MRM"sv, "IIRO"sv, "IIRS"sv, "MMOR"sv, "IIU\0"sv, "FOVb"sv};
    return std::any_of(starts.begin(), starts.end(), [&](std::string_view start) { return text.starts_with(start); })
        || text.substr(std::min<size_t>(text.size(), 6)).starts_with("HEAPCCDR")
        || text.substr(std::min<size_t>(text.size(), 4)).starts_with("ftypcrx");
}

} // namespace orv
