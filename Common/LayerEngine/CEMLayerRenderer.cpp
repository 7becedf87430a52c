#include "Common/LayerEngine/CEMLayerRenderer.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/Private/Drawing/CEMLayerBlendingCache.h"
#include "Common/PImage/Alpha.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Pixels/RowsPlanar.h"

#include <QRegion>

namespace orv {

namespace {

// Between places that count from the top and storage rows, either way.
QRect Flipped(const QRect& area, QSize output)
{
    return area.isEmpty() ? QRect()
                          : QRect(area.x(), output.height() - area.y() - area.height(), area.width(), area.height());
}

void StoreTile(const EffectTile& tile, const PixelPiece& to)
{
    for (int y = tile.area.top(); y <= tile.area.bottom(); ++y) {
        uint8_t* row = to.At(tile.area.left(), y);
        const float *red = tile.Row(0, y), *green = tile.Row(1, y), *blue = tile.Row(2, y), *alpha = tile.Row(3, y);
        if (to.format == FormatRGBA64)
            FromPlanes({red, green, blue, alpha}, reinterpret_cast<uint16_t*>(row), 4, size_t(tile.area.width()));
        else
            FromPlanes({blue, green, red, alpha}, row, 4, size_t(tile.area.width()));
    }
}

// Tile by tile on the grid of the stores, and block by block, so that neighbours are still remembered when needed.
bool Paint(const Drawn& picture, const QRegion& wanted, const PixelPiece& to, const Progress& progress)
{
    const Node node = picture.node ? picture.node : MakeNode({}, [](const EffectTile& tile, auto) { ClearTile(tile); });
    const std::vector<QRect> blocks
        = TilesOf(wanted.boundingRect(), {LayerTileSize.width() * 9, LayerTileSize.height() * 9});
    std::vector<QRect> tiles;
    for (size_t block = 0; block < blocks.size(); ++block) {
        tiles.clear();
        for (const QRect& area : wanted& blocks[block])
            for (const QRect& tile : TilesOf(area))
                tiles.push_back(tile & area);
        const auto paint = [&](int first, int end) {
            for (int i = first; i < end; ++i)
                (void)RenderPrepared(*node, tiles[size_t(i)], [&](const EffectTile& tile) { StoreTile(tile, to); }, {});
        };
        if (!ParallelRows(int(tiles.size()), 1, paint) || (progress && !progress(int(block + 1), int(blocks.size()))))
            return false;
    }
    return true;
}

// A layer by itself, as it goes into a merged one.
CEMLayer Alone(CEMLayer layer)
{
    layer.Properties().blendMode = BlendMode::Normal;
    layer.Properties().effects = {};
    layer.Properties().clipped = false;
    return layer;
}

DocumentState WithOnly(DocumentState document, std::vector<CEMLayer> layers)
{
    document.canvasSize = document.GetCanvasSize();
    document.layers = std::move(layers);
    return document;
}

// As they are merged.
std::optional<DocumentState> Pair(const DocumentState& document, int upper, int lower)
{
    const CEMLayer *above = document.Find(upper), *below = document.Find(lower);
    if (!above || !below || below->IsAdjustmentLayer()
        || (!below->GetProperties().visible && (!above->GetProperties().visible || above->IsAdjustmentLayer())))
        return {};
    CEMLayer top = *above;
    if (below->GetProperties().clipped || !below->GetProperties().visible)
        top.Properties().clipped = false;
    return WithOnly(document, {Alone(*below), top});
}

} // namespace

CDIBPtr FlattenDocument(const DocumentState& document, const RenderRequest& request, const Progress& progress)
{
    const QSize canvas = document.GetCanvasSize(), output = request.outputSize.isValid() ? request.outputSize : canvas;
    const QRect region = request.region.isNull() ? QRect({}, output) : request.region;
    if (canvas.isEmpty() || output.isEmpty() || region.isEmpty())
        return {};
    const bool isDeep = request.depth == PixelDepth::Full && document.HasLayerWith16BitChannels();
    const CDIBPtr result = CDIBFactory::GetInstance()->GetDIB(region.width(), region.height(), isDeep ? 64 : 32);
    if (!result)
        return {};
    if (const CDIBPtr first = document.layers.empty() ? CDIBPtr() : document.layers.front().GetImage())
        result->SetResolution(first->GetHeader().xPelsPerMeter, first->GetHeader().yPelsPerMeter);

    try {
        DocumentState drawn = document;
        if (drawn.Find(request.endIndex))
            drawn.layers.erase(drawn.layers.begin() + request.endIndex, drawn.layers.end());
        CEMLayerBlendingCache walk({canvas, output});
        const std::optional<Drawn> picture = walk.Build(drawn, {request.showPreviews, 0, progress});
        const QRect area = Flipped(region, output);
        return picture && Paint(*picture, area, PixelPiece::Of(*result, area.topLeft()), progress) ? result : CDIBPtr();
    } catch (const std::bad_alloc&) {
        return {};
    }
}

// The last frame of a view, and all that helps with the next.
class CViewComposite {
public:
    explicit CViewComposite(const CEMLayerBlendingCache::Setup& setup)
        : m_walk(setup)
    {
    }

    [[nodiscard]] const CEMLayerBlendingCache::Setup& GetSetup() const { return m_walk.GetSetup(); }

    ViewFrame Render(const DocumentState& document, const QRect& region, bool showsPreviews)
    {
        const QSize output = GetSetup().output;
        const QRect area = Flipped(region, output);
        const std::optional<Drawn> picture = m_walk.Build(document, {showsPreviews, TilesOf(area).size(), {}});
        if (!picture) // nothing else stops it
            throw std::bad_alloc();
        const QRegion wanted = QRegion(picture->changed & area) + (QRegion(area) - Flipped(m_region, output));
        if (region != m_region) {
            const CDIBPtr moved = CDIBFactory::GetInstance()->GetDIB(region.width(), region.height(), 32);
            if (!moved)
                throw std::bad_alloc();
            IP_CopyRect(m_pixels, {{}, m_region.size()}, moved, m_region.topLeft() - region.topLeft());
            m_pixels = moved;
            m_region = region;
        }
        Paint(*picture, wanted, PixelPiece::Of(*m_pixels, area.topLeft()), {});
        return {m_pixels, Flipped(wanted.boundingRect(), output)};
    }

private:
    CEMLayerBlendingCache m_walk;
    CDIBPtr m_pixels;
    QRect m_region;
};

CEMLayerRenderer::CEMLayerRenderer(std::shared_ptr<CEMMultiLayerManager> document)
    : m_pDocument(std::move(document))
{
}

CEMLayerRenderer::~CEMLayerRenderer() = default;

void CEMLayerRenderer::SetLayerManager(std::shared_ptr<CEMMultiLayerManager> document)
{
    m_pDocument = std::move(document);
    ReleaseViewCaches();
}

void CEMLayerRenderer::ReleaseViewCaches()
{
    m_views = {};
}

DocumentState CEMLayerRenderer::GetState() const
{
    return m_pDocument ? m_pDocument->GetState() : DocumentState();
}

QSize CEMLayerRenderer::GetCanvasSize() const
{
    return m_pDocument ? m_pDocument->GetCanvasSize() : QSize(0, 0);
}

ViewFrame CEMLayerRenderer::RenderViewRegion(QSize outputSize, const QRect& region, ViewQuality quality)
{
    return RenderViewRegion(GetState(), outputSize, region, quality);
}

ViewFrame CEMLayerRenderer::RenderViewRegion(
    const DocumentState& document, QSize outputSize, const QRect& region, ViewQuality quality)
{
    const CEMLayerBlendingCache::Setup setup{document.GetCanvasSize(), outputSize, quality == ViewQuality::Draft};
    std::unique_ptr<CViewComposite>& view = m_views[size_t(quality)];
    if (setup.canvas.isEmpty() || outputSize.isEmpty() || region.isEmpty())
        return {};
    try {
        if (!view || view->GetSetup() != setup)
            view = std::make_unique<CViewComposite>(setup);
        return view->Render(document, region, m_showsPreviews);
    } catch (const std::bad_alloc&) {
        view.reset();
        return {};
    }
}

CDIBPtr CEMLayerRenderer::RenderToDIB(
    QSize outputSize, const QRect& region, PixelDepth depth, int endIndex, const Progress& progress) const
{
    return FlattenDocument(GetState(), {outputSize, region, endIndex, depth, m_showsPreviews}, progress);
}

CDIBPtr CEMLayerRenderer::GetSelectedLayerImage() const
{
    const DocumentState document = GetState();
    const int index = document.GetSelectedLayerIndex();
    if (index < 0)
        return {};
    return document.Find(index)->IsImageLayer() ? document.Find(index)->GetImage()
                                                : FlattenDocument(document, {.endIndex = index});
}

QSize CEMLayerRenderer::GetFlattenedPreviewSize() const
{
    const QSize canvas = GetCanvasSize();
    return canvas.isEmpty() ? canvas
                            : canvas.scaled(300, 300, Qt::KeepAspectRatioByExpanding).boundedTo({16000, 16000});
}

CDIBPtr CEMLayerRenderer::GetFlattenedPreview() const
{
    return RenderToDIB(GetFlattenedPreviewSize(), {}, PixelDepth::Low);
}

CDIBPtr CEMLayerRenderer::RenderLayerAlone(int index, bool ignoreOpacity, bool ignoreMask) const
{
    const DocumentState document = GetState();
    if (!document.Find(index) || document.Find(index)->IsAdjustmentLayer())
        return {};
    CEMLayer layer = Alone(*document.Find(index));
    layer.Properties().visible = true;
    layer.SetAttachedLayer({});
    if (ignoreOpacity)
        layer.Properties().opacity = 100;
    if (ignoreMask)
        layer.SetMask({});
    return FlattenDocument(WithOnly(document, {layer}));
}

CDIBPtr CEMLayerRenderer::MergeSubLayer(int index, bool ignoreOpacity, bool ignoreMask, const QRect& area)
{
    DocumentState document = GetState();
    if (!document.Find(index) || !document.Find(index)->HasAttachedLayer())
        return {};
    CEMLayer layer = Alone(*document.Find(index)), floating = *layer.GetAttachedLayer();
    const bool mergesMasks = layer.IsAdjustmentLayer();
    layer.Properties().visible = true;
    if (ignoreOpacity || mergesMasks)
        layer.Properties().opacity = 100;
    if (mergesMasks) { // as the alpha of two pictures
        layer.Properties().adjustment.reset();
        layer.Properties().maskEnabled = true;
        layer.Properties().maskFeathering = 0;
        layer.SetImage(layer.GetMask());
        floating.SetImage(floating.GetMask());
    } else if (ignoreMask) {
        layer.SetMask({});
        floating.SetMask({});
    }
    layer.SetAttachedLayer(std::make_shared<CEMLayer>(floating));

    const CDIBPtr merged = FlattenDocument(WithOnly(std::move(document), {layer}), {.region = area});
    if (merged && !ignoreOpacity && !mergesMasks)
        m_pDocument->SetLayerOpacity(index, 100);
    return mergesMasks ? IP_ExtractAlpha(merged) : merged;
}

CDIBPtr CEMLayerRenderer::MergeLayerDown(int upper, int lower, const Progress& progress)
{
    const std::optional<DocumentState> both = Pair(GetState(), upper, lower);
    const CDIBPtr merged = both ? FlattenDocument(*both, {}, progress) : CDIBPtr();
    if (merged)
        m_pDocument->SetLayerOpacity(lower, 100);
    return merged;
}

std::optional<LayerContent> CEMLayerRenderer::MergeAroundCanvas(int upper, int lower) const
{
    std::optional<DocumentState> both = Pair(GetState(), upper, lower);
    if (!both || both->layers.back().IsAdjustmentLayer())
        return {};
    const QRect canvas({}, both->canvasSize);
    QRect area = canvas;
    for (CEMLayer& layer : both->layers)
        if (layer.RestoreFromArchive())
            area |= layer.GetTransform().mapRect(QRect({}, layer.GetSize()));
    // Farther away, it would need any amount of memory.
    area &= canvas.marginsAdded({canvas.width(), canvas.height(), canvas.width(), canvas.height()});
    if (area == canvas)
        return {};
    LayerContent merged{.transform = QTransform::fromTranslate(area.x(), area.y()), .oversized = true};
    merged.image.SetImage(FlattenDocument(*both, {.region = area}));
    return merged.image.IsEmpty() ? std::nullopt : std::optional(merged);
}

CDIBPtr CEMLayerRenderer::RasterizeTextLayer(int index, bool withEffects) const
{
    const DocumentState document = GetState();
    if (!document.Find(index) || !document.Find(index)->IsTextLayer())
        return {};
    const LayerProperties& properties = document.Find(index)->GetProperties();
    CEMLayer text = CEMLayer::MakeTextLayer(document.GetCanvasSize(), properties.text);
    if (withEffects)
        text.Properties().effects = properties.effects;
    return FlattenDocument(WithOnly(document, {text}));
}

} // namespace orv
