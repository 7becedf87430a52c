#include "Common/RImage/Private/DevelopPage.h"

#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Develop/Geometry/CDevelopGeometryMapper.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/Scaling.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/Private/CSensorReader.h"

namespace orv {

namespace {

class CPageDeveloper {
public:
    CPageDeveloper(CDecoderHandle& handle, const PageDecodeRequest& request, const orv_page_info& page)
        : m_handle(handle)
        , m_request(request)
        , m_params(request.params)
        , m_page(page)
        , m_orientation(request.turnUpright ? page.orientation : 1)
    {
    }

    int Run(DevelopedPage& result)
    {
        const QSize whole = GetDevelopedPageSize(m_page, m_orientation, m_request.developSettings);
        if ((result.pixels = ReadVariant(whole)))
            return PlugInOk;

        QSize wanted = FitSize(m_params.width, m_params.height, whole.width(), whole.height());
        if (m_params.mode == DecodeMode::RawFast
            || (m_params.mode == DecodeMode::RawPreview && m_request.developSettings.isEmpty()))
            wanted = wanted.boundedTo(QSize(whole.width() / 2, whole.height() / 2).expandedTo({1, 1}));
        const double scale = m_params.rawForDevelop
            ? 1
            : std::max(double(wanted.width()) / whole.width(), double(wanted.height()) / whole.height());

        if (const int error = m_request.isRaw ? ReadSensor(scale) : ReadPicture())
            return error;
        if (m_params.rawForDevelop) {
            result = {m_source, m_pRaw};
            return PlugInOk;
        }
        const PixelFormat format = m_params.deepOutput && m_source->Is16BitPerChannel() ? FormatRGBA64
            : m_params.keepAlpha && m_source->HasAlpha() && !m_pRaw                     ? FormatBGRA32
                                                                                        : FormatBGR24;
        CDevelopParams settings(m_pRaw ? CDevelopParams::Defaults::Raw : CDevelopParams::Defaults::Plain);
        if (m_request.developSettings.isEmpty())
            settings.ColorProfile.Reset(); // the usual colours, as in the camera's preview
        else
            DeserializeDevelopParams(m_request.developSettings, settings);
        settings.m_pixelScale = float(m_sourceScale);
        settings.m_progress = Part(50, 100);
        result.pixels = ApplyDevelopProcessing(
            m_source, std::move(settings), {.raw = m_pRaw, .scale = scale / m_sourceScale, .format = format});
        // Rounding leaves a reduced picture a pixel more or less.
        if (result.pixels && scale < 1 && result.pixels->GetSize() != wanted)
            result.pixels = IP_Resample(result.pixels, wanted);
        return Outcome(result.pixels);
    }

private:
    // Of the whole work, in percent.
    [[nodiscard]] Progress Part(int begin, int end)
    {
        return [=, this](int done, int total) {
            const auto percent = int(begin + int64_t(end - begin) * done / std::max(total, 1));
            if ((m_request.cancel && m_request.cancel->IsCancelled())
                || (m_params.progress && !m_params.progress(percent, 100)))
                m_isStopped = true;
            return !m_isStopped;
        };
    }

    [[nodiscard]] int Outcome(const CDIBPtr& pixels) const
    {
        return pixels ? PlugInOk : m_isStopped ? PlugInCancelled : PlugInNoMemory;
    }

    // It is a JPEG file: good for looking at, not for working on.
    [[nodiscard]] CDIBPtr ReadVariant(QSize whole)
    {
        if (m_request.developedVariant.isEmpty() || m_params.deepOutput || m_params.mode == DecodeMode::Normal)
            return {};
        Image variant(m_request.developedVariant);
        const QSize difference = QSize(variant.GetNativeWidth(), variant.GetNativeHeight()) - whole;
        DecodeParams params;
        params.width = m_params.width;
        params.height = m_params.height;
        params.mode = std::min(m_params.mode, DecodeMode::Thumbnail);
        params.progress = Part(0, 100);
        return std::abs(difference.width()) + std::abs(difference.height()) <= 4 && variant.Decode(params)
            ? variant.GetDisplayDIB()
            : CDIBPtr();
    }

    int ReadSensor(double scale)
    {
        CSensorReader reader;
        if (const int error = reader.Read(m_handle, m_orientation, ReadCamerasOwn(), Part(5, 35)))
            return error;
        m_pRaw = reader.GetSettings();
        const bool wantsValues = m_params.rawForDevelop && m_params.mode == DecodeMode::RawForDng;
        m_source = wantsValues ? reader.GetValues() : reader.GetPixels(scale, Part(35, 50));
        if (m_source)
            m_sourceScale = double(m_source->GetWidth()) / reader.GetSize().width();
        return Outcome(m_source);
    }

    [[nodiscard]] CDIBPtr ReadCamerasOwn()
    {
        PageDecodeRequest request;
        request.params.width = request.params.height = 120;
        request.params.mode = DecodeMode::RawPreview;
        request.params.progress = Part(0, 5);
        DecoderSession session(m_handle);
        return session.BeginPreview(request) == PlugInOk ? session.GetDIB() : CDIBPtr();
    }

    int ReadPicture()
    {
        PageDecodeRequest request;
        request.page = m_request.page;
        request.turnUpright = m_request.turnUpright;
        request.params.deepOutput = request.params.keepAlpha = true;
        request.params.progress = Part(0, 50);
        DecoderSession session(m_handle);
        int error = session.Begin(request);
        if (error == PlugInOk)
            error = session.DecodeAll();
        m_source = session.GetDIB();
        return error;
    }

    CDecoderHandle& m_handle;
    const PageDecodeRequest& m_request;
    const DecodeParams& m_params;
    const orv_page_info& m_page;
    uint32_t m_orientation;
    bool m_isStopped = false;

    CDIBPtr m_source;
    double m_sourceScale = 1;
    std::shared_ptr<const RAWRenderSettings> m_pRaw;
};

} // namespace

int DevelopPage(
    CDecoderHandle& handle, const PageDecodeRequest& request, const orv_page_info& page, DevelopedPage& result)
{
    try {
        return CPageDeveloper(handle, request, page).Run(result);
    } catch (const std::bad_alloc&) {
        return PlugInNoMemory;
    }
}

QSize GetDevelopedPageSize(const orv_page_info& page, uint32_t orientation, QStringView settings)
{
    CDevelopParams params;
    if (!settings.isEmpty())
        DeserializeDevelopParams(settings, params);
    const QSize stored = QSize(int(page.width), int(page.height)).expandedTo({1, 1});
    return GetDevelopedSize(stored, DevelopGeometry(params, OrientationOfExif(orientation)));
}

} // namespace orv
