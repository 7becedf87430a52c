#include "Common/Codecs/Raw/CRawPreviews.h"

#include "Common/Codecs/Jpeg/JpegDecoder.h"
#include "Common/Codecs/Jpeg/JpegMarkers.h"

#include <algorithm>
#include <cmath>

namespace orv {

namespace {

class CPreviewDecoder : public CDecoder {
public:
    CPreviewDecoder(const CInput& input, FileRange range, CMetaBlobs metadata, uint32_t orientation)
        : m_file(input)
        , m_range(range)
        , m_blobs(std::move(metadata))
        , m_orientation(orientation)
        , m_part{sizeof(orv_input), 0, nullptr, nullptr, range.length, ReadPart, this}
    {
    }

    int ReadHeader() { return JpegReader.open(CInput(m_part), m_jpeg); }

    int GetPageInfo(uint32_t page, orv_page_info& info) override
    {
        const int result = m_jpeg->GetPageInfo(page, info);
        info.flags |= ORV_P_PREVIEW_ONLY;
        info.orientation = m_orientation;
        info.blobs = m_blobs.Kinds();
        return result;
    }

    int GetBlobs(uint32_t /*page*/, uint32_t kinds, const BlobSink& sink) override { return m_blobs.Send(kinds, sink); }
    int Begin(const orv_decode& what, orv_frame& frame) override { return m_jpeg->Begin(what, frame); }
    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override
    {
        return m_jpeg->Rows(to, stride, count, done);
    }
    void End() override { m_jpeg->End(); }

private:
    static int64_t ReadPart(void* context, uint64_t offset, void* to, uint64_t count)
    {
        const auto& self = *static_cast<const CPreviewDecoder*>(context);
        count = offset < self.m_range.length ? std::min(count, self.m_range.length - offset) : 0;
        return int64_t(self.m_file.ReadAt(self.m_range.offset + offset, to, size_t(count)));
    }

    CInput m_file;
    FileRange m_range;
    CMetaBlobs m_blobs;
    uint32_t m_orientation;
    orv_input m_part;
    std::unique_ptr<CDecoder> m_jpeg;
};

} // namespace

CRawPreviews::CRawPreviews(const CInput& input)
{
    // Sensor values are often packed as JPEG too, with more bits.
    for (const FileRange& range : FindJpegsInTiff(input.Source()))
        if (JpegMarkers markers; ReadJpegMarkers(input, range.offset, markers) && markers.bits == 8 && markers.width
            && markers.height && (markers.components == 3 || markers.components == 1))
            m_previews.push_back({range, markers.width, markers.height});
    std::sort(m_previews.begin(), m_previews.end(), [](const auto& a, const auto& b) { return a.width < b.width; });
}

const CRawPreviews::Preview* CRawPreviews::Largest() const
{
    return m_previews.empty() ? nullptr : &m_previews.back();
}

const CRawPreviews::Preview* CRawPreviews::Fitting(uint32_t width, uint32_t height, double proportion) const
{
    for (const Preview& preview : m_previews)
        if (std::max(preview.width, preview.height) >= std::max(width, height)
            && std::abs(double(preview.width) / preview.height / proportion - 1) < 0.02)
            return &preview;
    return nullptr;
}

int OpenPreviewInstead(const CInput& input, FileRange preview, CMetaBlobs metadata, uint32_t orientation,
    std::unique_ptr<CDecoder>& decoder)
{
    auto opened = std::make_unique<CPreviewDecoder>(input, preview, std::move(metadata), orientation);
    const int result = opened->ReadHeader();
    if (result == ORV_OK)
        decoder = std::move(opened);
    return result;
}

} // namespace orv
