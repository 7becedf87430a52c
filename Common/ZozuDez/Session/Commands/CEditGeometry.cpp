#include "Common/ZozuDez/Session/Commands/CEditGeometry.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Geometry/CExpandImage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"

namespace orv {

namespace {

using Subject = FilterRenderInfo::Subject;

struct Piece {
    CEMLayer* pLayer; // null for the selection
    EditTarget target;
    Subject subject;
    CDIBPtr pixels;
    std::optional<Blank> blank; // stays one, and so goes on taking no memory
};

std::vector<Piece> PiecesOf(EditState& state)
{
    const CEMLayer* coloured = state.document.Find(CEditGeometry::GetColouredLayer(state.document));
    std::vector<Piece> pieces;
    for (CEMLayer& layer : state.document.layers) {
        const bool isColoured = &layer == coloured;
        pieces.push_back(
            {&layer, EditTarget::Image, isColoured ? Subject::Layer : Subject::OtherLayer, layer.GetImage(),
                layer.IsImageLayer() ? isColoured ? std::nullopt : WhichBlank(layer.GetImage()) : Blank::Clear});
        if (layer.HasMask())
            pieces.push_back({&layer, EditTarget::Mask, Subject::Mask, layer.GetMask(), WhichBlank(layer.GetMask())});
    }
    if (state.selection)
        pieces.push_back({nullptr, EditTarget::Mask, Subject::Selection, state.selection->GetMask(), {}});

    // The new size comes from the filter, so it has to see something.
    std::ranges::stable_partition(pieces, [](const Piece& piece) { return !piece.blank; });
    if (const auto real
        = std::ranges::find_if(pieces, [](const Piece& piece) { return piece.pixels->GetBitCount() > 1; });
        real != pieces.end() && pieces.front().blank) {
        std::swap(*real, pieces.front());
        pieces.front().blank.reset();
    }
    return pieces;
}

// Texts, soft edges of masks and effects aren't made of pixels.
void AdaptLayers(DocumentState& document, const QTransform& geometry)
{
    const double scale = std::sqrt(std::abs(geometry.determinant()));
    for (CEMLayer& layer : document.layers) {
        if (layer.IsTextLayer()) {
            const auto text = layer.GetProperties().text->Clone();
            text->SetTransform(text->GetTransform() * geometry);
            layer.Properties().text = text;
        }
        if (std::abs(scale - 1) > 0.001) // turns and crops leave lengths alone
            layer.Properties().ScaleLengths(scale);
    }
}

} // namespace

QTransform GeometryOf(const FilterRun& run, QSize full, QSize before, QSize after)
{
    if (!run.geometry)
        return QTransform::fromScale(double(after.width()) / before.width(), double(after.height()) / before.height());
    const auto reduce
        = QTransform::fromScale(double(before.width()) / full.width(), double(before.height()) / full.height());
    return reduce.inverted() * run.geometry(full) * reduce;
}

bool ApplyFilterToAllLayers(EditState& state, const FilterRun& run, const FilterRenderInfo& info)
{
    const QSize before = state.document.GetCanvasSize();
    const std::vector<Piece> pieces = PiecesOf(state);
    const auto count = int(std::ranges::count_if(pieces, [](const Piece& piece) { return !piece.blank; }));
    std::optional<QSize> size;
    for (int done = 0; const Piece& piece : pieces) {
        FilterRenderInfo own = info;
        own.subject = piece.subject;
        own.renderSize = piece.pixels->GetSize();
        own.region = piece.pixels->GetRect();
        if (info.progress)
            own.progress = [&](int part, int whole) {
                return info.progress(done * 1000 + int(1000.0 * part / std::max(whole, 1)), count * 1000);
            };
        const PixelFormat format = piece.pixels->GetPixelFormat();
        CDIBPtr result
            = piece.blank ? GetBlankPixels(size.value_or(before), format, *piece.blank) : run.render(piece.pixels, own);
        if (result && piece.target == EditTarget::Mask)
            result = IP_ConvertPixelFormat(result, format);
        done += !piece.blank;
        if (!result || result->GetSize() != size.value_or(result->GetSize()) || (info.progress && !own.progress(0, 1)))
            return false;
        size = result->GetSize();
        if (!piece.pLayer)
            state.selection = MakeSelection(result);
        else if (piece.target == EditTarget::Mask)
            piece.pLayer->SetMask(result);
        else
            piece.pLayer->SetImage(result);
    }
    if (!size)
        return false;
    state.document.canvasSize = *size;
    state.geometry = GeometryOf(run, info.fullSize, before, *size);
    AdaptLayers(state.document, state.geometry);
    return true;
}

int CEditGeometry::GetColouredLayer(const DocumentState& document)
{
    const auto hasPixels = [&](int index) { return document.Find(index) && document.Find(index)->IsImageLayer(); };
    int index = hasPixels(document.GetSelectedLayerIndex()) ? document.GetSelectedLayerIndex() : 0;
    while (!hasPixels(index) && index < document.GetLayerCount())
        ++index;
    return index;
}

bool CEditGeometry::ResizeCanvasAllLayers(const CResizeCanvasParams& wanted)
{
    const std::optional<EditState> state = m_work.Prepare();
    if (!state || state->document.layers.empty() || wanted.m_filteredImageSize.isEmpty())
        return false;
    CResizeCanvasParams params = wanted;
    params.m_imageSize = state->document.GetCanvasSize();
    const QPoint offset = params.GetOffset(params.m_imageSize);
    if (params.m_filteredImageSize == params.m_imageSize && offset.isNull())
        return false;

    FilterRun run;
    run.geometry = [offset](QSize) { return QTransform::fromTranslate(offset.x(), offset.y()); };
    run.render = [params](const CDIBPtr& source, const FilterRenderInfo& info) {
        using Fill = CExpandImage::Fill;
        if (info.subject == Subject::Mask || info.subject == Subject::Selection)
            return CExpandImage(info.subject == Subject::Mask ? Fill::LikeMask : Fill::Black).Apply(source, params);
        const bool isOpaque = info.subject == Subject::Layer && params.m_alpha == 0xFFFF;
        const CDIBPtr pixels = isOpaque ? source : IP_ConvertToAlphaFormat(source);
        return CExpandImage(info.subject == Subject::Layer ? Fill::Background : Fill::Transparent)
            .Apply(pixels, params);
    };
    CUndoRedoParamResizeCanvas record(Str(45317, "Resize canvas"), state->document.GetSelectedLayerIndex());
    record.params = params.Clone();
    return m_work.Run(record, [run, size = params.m_imageSize](EditState& changed, CPreviewWorker::Job& job) {
        return ApplyFilterToAllLayers(changed, run, {.fullSize = size, .progress = job.GetProgress()});
    });
}

} // namespace orv
