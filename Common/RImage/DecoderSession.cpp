#include "Common/RImage/DecoderSession.h"

#include "Common/PImage/Colour/ReduceColours.h"
#include "Common/PImage/Filters/Colour/CGamma.h"
#include "Common/PlugIns/Worker/Protocol.h"
#include "Common/RImage/FitSize.h"
#include "Common/RImage/Private/CPageWriter.h"
#include "Common/RImage/Private/DevelopPage.h"

#include <atomic>
#include <optional>

namespace orv {

namespace {

QSize Turned(QSize size, uint32_t orientation)
{
    return SwapsSides(orientation) ? size.transposed() : size;
}

// A preview, read whole, in the format of the file.
struct SmallPicture {
    DecodeFrame frame;
    std::vector<uint8_t> pixels;
    size_t stride = 0;
    uint32_t firstRow = 0; // above lies a black bar

    [[nodiscard]] bool IsBlack(uint32_t row) const
    {
        const uint8_t* from = pixels.data() + row * stride;
        return std::all_of(from, from + frame.frame.width * 3, [](uint8_t value) { return value < 40; });
    }

    // Cameras put a 3:2 picture into a 4:3 preview, with black bars above and below.
    void CutBars(QSize native)
    {
        orv_frame& size = frame.frame;
        const auto height = uint32_t(std::lround(double(size.width) * native.height() / native.width()));
        if (height + 4 > size.height || size.format != FormatBGR24)
            return;
        const uint32_t bar = (size.height - height) / 2;
        for (uint32_t row = 0; row + 2 < bar; ++row)
            if (!IsBlack(row) || !IsBlack(size.height - 1 - row))
                return;
        firstRow = bar;
        size.height = height;
    }

    [[nodiscard]] bool Shows(QSize native) const
    {
        const double proportion = double(frame.frame.width) / frame.frame.height;
        const double wanted = double(native.width()) / native.height();
        return std::abs(proportion / wanted - 1) < 0.02;
    }
};

} // namespace

struct DecoderSession::State {
    explicit State(CDecoderHandle& decoder)
        : handle(decoder)
    {
    }

    [[nodiscard]] PlugInProgress Progress() const
    {
        return [this](int done, int total) {
            return !(request.cancel && request.cancel->IsCancelled())
                && !(request.params.progress && !request.params.progress(done, total));
        };
    }

    bool TakePreview(QSize native);
    int ReadPreview(QSize native, SmallPicture& preview);
    int BeginPage(QSize native);
    int Develop();
    int Finish();
    [[nodiscard]] QSize NativeSize() const { return Turned({int(page.width), int(page.height)}, orientation); }

    CDecoderHandle& handle;
    PageDecodeRequest request;
    orv_page_info page{};
    uint32_t orientation = 1;
    orv_frame frame{};
    std::optional<CPageWriter> writer;
    CDIBPtr finished; // when the rows as they came aren't the result
    std::shared_ptr<const RAWRenderSettings> raw;
    int sensorError = PlugInOk; // the preview stands in
    bool fromPreview = false, isFinished = false;
    std::atomic<int> progress = 0; // 0 to 10000
};

DecoderSession::DecoderSession(CDecoderHandle& handle)
    : m_state(std::make_unique<State>(handle))
{
}

DecoderSession::~DecoderSession() = default;

int DecoderSession::State::ReadPreview(QSize native, SmallPicture& preview)
{
    const DecodeParams& params = request.params;
    const QSize wanted = Turned(FitSize(params.width, params.height, native.width(), native.height()), orientation);
    DecodeOrder order;
    order.page = request.page;
    order.preview = true;
    order.wantWidth = uint32_t(wanted.width());
    order.wantHeight = uint32_t(wanted.height());
    order.progress = Progress();
    if (const int result = handle.Begin(order, preview.frame))
        return result;

    const orv_frame& size = preview.frame.frame;
    const bool isLargeEnough = int(std::max(size.width, size.height)) >= std::max(wanted.width(), wanted.height());
    if (!isLargeEnough && params.mode == DecodeMode::Thumbnail) {
        handle.End();
        return PlugInNoPage;
    }
    for (;;) {
        RowBlock rows;
        if (const int result = handle.NextRows(rows))
            return result;
        if (rows.count == 0)
            return PlugInOk;
        preview.stride = size_t(rows.stride);
        preview.pixels.insert(preview.pixels.end(), rows.pixels, rows.pixels + size_t(rows.stride) * rows.count);
    }
}

// True when the picture inside the file serves.
bool DecoderSession::State::TakePreview(QSize native)
{
    const bool isRawPreview = request.params.mode == DecodeMode::RawPreview;
    if (!isRawPreview && request.params.mode != DecodeMode::Thumbnail && request.params.mode != DecodeMode::Embedded)
        return false;
    SmallPicture preview;
    if (ReadPreview(native, preview) != PlugInOk)
        return false;
    const QSize stored = Turned(native, orientation);
    preview.CutBars(stored);
    if (!preview.Shows(stored) && !isRawPreview)
        return false;

    frame = preview.frame.frame;
    const QSize upright = Turned({int(frame.width), int(frame.height)}, orientation);
    const QSize size = FitSize(request.params.width, request.params.height, upright.width(), upright.height());
    writer.emplace(frame, CPageWriter::Wish{size, orientation, request.params.keepAlpha, request.params.deepOutput});
    if (writer->GetDIB().IsEmpty())
        return false;
    writer->Write(preview.pixels.data() + preview.firstRow * preview.stride, int64_t(preview.stride), frame.height);
    fromPreview = true;
    progress = 10000;
    return true;
}

int DecoderSession::State::BeginPage(QSize native)
{
    const DecodeParams& params = request.params;
    const bool scalable = page.flags & PageIsScalable;
    QSize size = FitSize(params.width, params.height, native.width(), native.height());
    if (scalable && params.targetArea > 0)
        size = FitByArea(params.targetArea, native.width(), native.height());
    const QSize wanted = Turned(size, orientation);

    DecodeOrder order;
    order.page = request.page;
    order.flags = (params.deepOutput ? ORV_D_DEEP : 0) | (params.keepAlpha ? ORV_D_ALPHA : 0);
    order.mode = int(params.mode);
    if (size != native) {
        order.wantWidth = uint32_t(wanted.width());
        order.wantHeight = uint32_t(wanted.height());
    }
    order.progress = Progress();
    DecodeFrame begun;
    if (const int result = handle.Begin(order, begun))
        return result;
    frame = begun.frame;

    const QSize delivered = Turned({int(frame.width), int(frame.height)}, orientation);
    size = params.keepDecoderSize || scalable ? delivered : size.boundedTo(delivered);
    writer.emplace(frame, CPageWriter::Wish{size, orientation, params.keepAlpha, params.deepOutput});
    if (writer->GetDIB().IsEmpty())
        return PlugInNoMemory;
    // Damaged files name millions of dots: at its actual size such a picture would be a speck.
    const auto perMetre = [](uint32_t dpi) { return dpi < 65535 ? int(dpi / 0.0254 + 0.5) : 0; };
    const QSize resolution = Turned({perMetre(page.dpi_x), perMetre(page.dpi_y)}, orientation);
    writer->GetDIB()->SetResolution(resolution.width(), resolution.height());
    return PlugInOk;
}

// All at once.
int DecoderSession::State::Develop()
{
    DevelopedPage developed;
    const int result = DevelopPage(handle, request, page, developed);
    if (result == PlugInOk) {
        finished = developed.pixels;
        raw = developed.raw;
        progress = 10000;
        return raw ? PlugInOk : Finish();
    }
    if (!request.isRaw || request.params.rawForDevelop || (result != PlugInDamaged && result != PlugInUnsupported))
        return result;
    request.params.mode = DecodeMode::RawPreview;
    if (!TakePreview(NativeSize()))
        return result;
    sensorError = result;
    progress = 0;
    return PlugInOk;
}

// Gamma and fewer colours, when all rows are there.
int DecoderSession::State::Finish()
{
    const DecodeParams& params = request.params;
    const CDIBPtr whole = finished ? finished : writer->GetDIB();
    const bool reduces
        = params.bitsPerPixel < 24 && (params.bitsPerPixel < whole->GetBitCount() || params.paletteOutput);
    if (std::exchange(isFinished, true) || (params.gamma == 1 && !reduces))
        return PlugInOk;
    finished = whole;
    if (params.gamma != 1) {
        CGammaParams gamma;
        gamma.m_gamma = params.gamma;
        finished = CGamma().Apply(finished, gamma);
    }
    if (finished && reduces) {
        const bool isFixed = params.paletteOutput && params.reductionMode == int(ColourReduction::Adapted);
        const auto method = isFixed ? ColourReduction::Diffused : ColourReduction(params.reductionMode);
        const int colours = params.bitsPerPixel == 16 ? 0 : method == ColourReduction::Adapted ? 236 : 240;
        finished = IP_ReduceColors(finished, method, params.bitsPerPixel, colours);
    }
    return finished ? PlugInOk : PlugInNoMemory;
}

int DecoderSession::Open(const PageDecodeRequest& request)
{
    End();
    m_state->request = request;
    const int bits = request.params.bitsPerPixel, reduction = request.params.reductionMode;
    if (bits < 24 && (reduction < 0 || reduction > (bits == 8 ? 3 : bits == 16 ? 1 : -1)))
        return PlugInWrongArgument;
    if (const int result = m_state->handle.GetPageInfo(request.page, m_state->page))
        return result;
    const orv_page_info& page = m_state->page;
    const bool isValid = page.orientation >= 1 && page.orientation <= 8;
    m_state->orientation = request.turnUpright && isValid ? page.orientation : 1;
    return m_state->NativeSize().isEmpty() ? PlugInDamaged : PlugInOk;
}

int DecoderSession::Begin(const PageDecodeRequest& request)
{
    if (const int result = Open(request))
        return result;
    const bool hasSettings = !request.developSettings.isEmpty();
    if (!hasSettings && m_state->TakePreview(m_state->NativeSize()))
        return m_state->Finish();
    return hasSettings || request.isRaw ? m_state->Develop() : m_state->BeginPage(m_state->NativeSize());
}

int DecoderSession::BeginPreview(const PageDecodeRequest& request)
{
    if (const int result = Open(request))
        return result;
    return m_state->TakePreview(m_state->NativeSize()) ? m_state->Finish() : PlugInNoPage;
}

int DecoderSession::DecodeRows(int rows, std::vector<QRect>* updated)
{
    State& state = *m_state;
    if (!state.writer)
        return state.finished ? PlugInOk : PlugInWrongState;
    if (state.sensorError != PlugInOk)
        return state.sensorError;
    const QRect before = state.writer->GetWrittenRect();
    int result = PlugInOk;
    for (int taken = 0; taken < rows && state.progress < 10000;) {
        RowBlock block;
        result = state.handle.NextRows(block);
        if (result != PlugInOk || block.count == 0) {
            if (result == PlugInOk && state.progress < 10000)
                result = PlugInDamaged; // fewer rows than announced
            if (result != PlugInCancelled)
                state.writer->FillRest();
            break;
        }
        state.writer->Write(block.pixels, block.stride, block.count);
        taken += int(block.count);
        state.progress = int(uint64_t(block.first + block.count) * 10000 / state.frame.height);
    }
    RowBlock rest;
    if (result == PlugInOk && state.progress == 10000 && !state.fromPreview)
        result = state.handle.NextRows(rest); // a file cut near its end tells it with its last rows
    if (result == PlugInOk && state.progress == 10000)
        result = state.Finish();
    if (updated && state.writer->GetWrittenRect() != before)
        updated->push_back(state.writer->GetWrittenRect());
    return result;
}

int DecoderSession::DecodeAll()
{
    while (GetProgress() < 10000)
        if (const int result = DecodeRows(1 << 20))
            return result;
    return PlugInOk;
}

void DecoderSession::End()
{
    m_state->handle.End();
    m_state->writer.reset();
    m_state->finished.Reset();
    m_state->raw.reset();
    m_state->sensorError = PlugInOk;
    m_state->fromPreview = m_state->isFinished = false;
    m_state->progress = 0;
}

int DecoderSession::GetProgress() const
{
    return m_state->progress;
}

QRect DecoderSession::GetDecodedRect() const
{
    return m_state->writer                                ? m_state->writer->GetWrittenRect()
        : m_state->progress == 10000 && m_state->finished ? m_state->finished->GetRect()
                                                          : QRect();
}

std::shared_ptr<const RAWRenderSettings> DecoderSession::GetRAWRenderSettings() const
{
    return m_state->raw;
}

CDIBPtr DecoderSession::GetDIB() const
{
    return m_state->finished || !m_state->writer ? m_state->finished : m_state->writer->GetDIB();
}

bool DecoderSession::IsFromPreview() const
{
    return m_state->fromPreview;
}

} // namespace orv
