// What a CEditDIBView paints over its picture.
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditViewTool.h"
#include "Common/ZozuDez/View/Private/MaskOverlay.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"

#include <QPainter>
#include <QPainterPath>

namespace orv {

namespace {

constexpr int AntsMs = 100, BrushSizeShownMs = 1000, GridStep = 50;

// `toView` from the mask's pixels; `area` in the view's units.
void PaintMask(QPainter& painter, MaskOverlay overlay, const QTransform& toView, const QRectF& area)
{
    const double unit = painter.device()->devicePixelRatioF();
    const QTransform toScreen = QTransform::fromScale(unit, unit);
    overlay.toScreen = toView * toScreen;
    painter.save();
    painter.scale(1 / unit, 1 / unit);
    PaintMaskOverlay(painter, overlay, toScreen.mapRect(area).toAlignedRect());
    painter.restore();
}

std::optional<CEMLayer> LayerWithShownMask(const CLayerView& view)
{
    std::optional<CEMLayer> layer
        = view.GetDocument() && !view.GetImage() ? view.GetDocument()->GetSelectedLayer() : std::nullopt;
    return layer && layer->HasMask() && layer->GetProperties().maskShown ? layer : std::nullopt;
}

} // namespace

// ---- Selection and mask

void CEditDIBView::SetSelection(std::shared_ptr<const CSelection> selection)
{
    m_pSelection = std::move(selection);
    update();
}

void CEditDIBView::ShowSelection(bool show)
{
    m_showsSelection = show;
    update();
}

bool CEditDIBView::IsSelectionShown() const
{
    return m_showsSelection && m_pSelection && (!m_pSelection->IsEmpty() || m_pSelection->IsPainting())
        && m_pSelection->GetSize() == GetImageSize();
}

void CEditDIBView::ShowSelectionAsMask(bool show)
{
    m_showsSelectionAsMask = show;
    update();
}

void CEditDIBView::SetSelectionOffset(QPoint offset)
{
    m_selectionOffset = offset;
    update();
}

void CEditDIBView::SetOverlayStyle(MaskOverlayKind kind, const MaskOverlayStyle& style)
{
    m_styles[size_t(kind)] = style;
    update();
}

// For the ants, which stop by themselves.
void CEditDIBView::InvalidateSelection()
{
    const auto hasAnts = [this](MaskOverlayKind kind) { return GetOverlayStyle(kind).mode == OverlayMode::Outline; };
    if (!isVisible() || !m_showsOverlays)
        m_ants.stop();
    else if (hasAnts(MaskOverlayKind::LayerMask) && m_shownMaskStamp)
        update();
    else if (hasAnts(MaskOverlayKind::Selection) && IsSelectionShown())
        InvalidateImageRect(
            m_pSelection->IsPainting() ? GetImageRect() : m_pSelection->GetBounds().translated(m_selectionOffset));
    else
        m_ants.stop();
}

void CEditDIBView::FollowLayerMask()
{
    const std::optional<CEMLayer> layer = LayerWithShownMask(*this);
    const uint64_t before = std::exchange(m_shownMaskStamp, layer ? layer->GetPixels(EditTarget::Mask).GetStamp() : 0);
    if (!before && !layer)
        return;
    const std::optional<QRect> stroke
        = layer && before ? layer->GetPixels(EditTarget::Mask).GetChangeSince(before) : std::nullopt;
    if (stroke && !stroke->isEmpty())
        InvalidateImageRect(layer->GetTransform().mapRect(QRectF(*stroke)),
            int(layer->GetProperties().maskFeathering * GetViewScale()));
    else
        update();
}

void CEditDIBView::PaintLayerMask(QPainter& painter, const QRect& area) const
{
    const std::optional<CEMLayer> layer = LayerWithShownMask(*this);
    if (!layer)
        return;
    const LayerPreview& preview = layer->GetPreview(EditTarget::Mask);
    const CDIBPtr mask = preview.pixels.IsEmpty() ? layer->GetMask() : preview.pixels.GetVersion();
    const QRectF covers
        = preview.pixels.IsEmpty() || preview.covers.isEmpty() ? layer->GetMask()->GetRect() : preview.covers;
    const QTransform toLayer(
        covers.width() / mask->GetWidth(), 0, 0, covers.height() / mask->GetHeight(), covers.x(), covers.y());
    PaintMask(painter,
        {mask, {}, GetOverlayStyle(MaskOverlayKind::LayerMask),
            qRound(layer->GetProperties().maskFeathering * GetZoom()), m_antsPhase},
        toLayer * layer->GetTransform() * GetViewTransform(), ImageToViewRect(GetImageRect()) & QRectF(area));
}

// ---- Grid

void CEditDIBView::ShowGrid(bool show)
{
    if (std::exchange(m_showsGrid, show) == show)
        return;
    update();
    Q_EMIT GridShown(show);
}

void CEditDIBView::SetGridOpacity(double opacity)
{
    m_gridOpacity = std::clamp(opacity, 0.0, 1.0);
    update();
}

void CEditDIBView::PaintGrid(QPainter& painter) const
{
    const QRect area = (ImageToViewRect(GetImageRect()) & QRectF(rect())).toRect();
    for (const int pass : {0, 1}) { // white beside black, to be seen on any picture
        const QColor colour(255 * pass, 255 * pass, 255 * pass, int(m_gridOpacity * 255));
        for (int x = area.left() + pass; x <= area.right(); x += GridStep)
            painter.fillRect(x, area.top(), 1, area.height(), colour);
        for (int y = area.top() + pass; y <= area.bottom(); y += GridStep)
            painter.fillRect(area.left(), y, area.width(), 1, colour);
    }
}

// ---- Drawing cursors

void CEditDIBView::SetBrushCursor(const std::optional<BrushCursor>& brush)
{
    if (brush == m_brush)
        return;
    if (!m_pointer && m_brush) { // its size is being set in a bar
        m_brushSizeShown.start(BrushSizeShownMs, this);
        update();
    }
    InvalidateBrush();
    m_brush = brush;
    InvalidateBrush();
    UpdateCursor();
}

void CEditDIBView::SetGradientCursor(const std::optional<GradientCursor>& gradient)
{
    if (std::exchange(m_gradient, gradient) != gradient)
        update();
}

GradientHandle CEditDIBView::HitTestGradientHandles(QPointF viewPoint) const
{
    return m_gradient ? orv::HitTestGradientHandles(*m_gradient, GetViewTransform(), viewPoint) : GradientHandle::None;
}

bool CEditDIBView::ShowsBrush() const
{
    return m_brush && m_pointer && m_drag != Drag::Pan && !(m_modifiers & Qt::AltModifier)
        && (m_pGestureTool || TakesInput(GetTool(ToolFamily::Drawing)) || !GetTool(ToolFamily::Drawing))
        && !(TakesInput(GetTool()) && GetTool()->GetCursor(MouseAt(*m_pointer)));
}

void CEditDIBView::InvalidateBrush()
{
    if (!m_brush || !m_pointer)
        return;
    const QRectF bounds = BrushCursorBounds(*m_brush, *m_pointer, GetViewScale());
    update((bounds & QRectF(rect())).toAlignedRect());
    if (m_brush->toSource)
        update((bounds.translated(*m_brush->toSource * GetViewScale()) & QRectF(rect())).toAlignedRect());
}

void CEditDIBView::PaintBrush(QPainter& painter) const
{
    const double scale = GetViewScale();
    const bool isDown = m_buttons & (Qt::LeftButton | Qt::RightButton);
    const QRect box = (BrushCursorBounds(*m_brush, *m_pointer, scale) & QRectF(rect())).toAlignedRect();
    if (m_brush->toSource && m_brush->previewsSource && !isDown && !box.isEmpty()) {
        const double unit = devicePixelRatioF(), radius = (m_brush->size + m_brush->softEdge) * scale / 2;
        const QPoint shift = (*m_brush->toSource * scale).toPoint();
        QImage tip((QSizeF(box.size()) * unit).toSize(), QImage::Format_ARGB32_Premultiplied);
        tip.setDevicePixelRatio(unit);
        tip.fill(0);
        QPainter onTip(&tip);
        onTip.translate(-box.topLeft() - shift);
        PaintPicture(onTip, box.translated(shift) & ImageToViewRect(GetImageRect()).toRect());
        onTip.translate(shift);
        QRadialGradient nib(*m_pointer, radius);
        nib.setColorAt(std::clamp((m_brush->size - m_brush->softEdge) * scale / 2 / radius, 0.0, 0.99), Qt::black);
        nib.setColorAt(1, Qt::transparent);
        onTip.setCompositionMode(QPainter::CompositionMode_DestinationIn);
        onTip.fillRect(box, nib);
        onTip.end();
        painter.drawImage(box.topLeft(), tip);
    }
    DrawBrushCursor(painter, *m_brush, *m_pointer, scale, isDown);
}

// ---- All of it

void CEditDIBView::ShowOverlays(bool show)
{
    if (std::exchange(m_showsOverlays, show) == show)
        return;
    EndGesture();
    update();
}

void CEditDIBView::PaintOverlays(QPainter& painter, const QRect& area)
{
    if (!m_showsOverlays)
        return;
    PaintLayerMask(painter, area);
    if (IsSelectionShown()) {
        MaskOverlayStyle style = GetOverlayStyle(MaskOverlayKind::Selection);
        if (m_showsSelectionAsMask && style.mode == OverlayMode::Outline)
            style.mode = OverlayMode::Filled;
        const bool isEverywhere = style.mode == OverlayMode::InverseFilled || m_pSelection->IsPainting();
        const QRect part
            = isEverywhere ? GetImageRect() : m_pSelection->GetBounds().translated(m_selectionOffset) & GetImageRect();
        PaintMask(painter, {m_pSelection->GetMask(), {}, style, 0, m_antsPhase},
            QTransform::fromTranslate(m_selectionOffset.x(), m_selectionOffset.y()) * GetViewTransform(),
            ImageToViewRect(part) & QRectF(area));
    }
    if ((IsSelectionShown() || m_shownMaskStamp) && !m_ants.isActive())
        m_ants.start(AntsMs, this);
    if (m_showsGrid)
        PaintGrid(painter);

    painter.setRenderHint(QPainter::Antialiasing);
    for (const ToolFamily family : {ToolFamily::Drawing, ToolFamily::View})
        if (CEditViewTool* tool = GetTool(family)) {
            painter.save();
            tool->Draw(painter);
            painter.restore();
        }
    m_pGuides->Draw(painter);
    if (m_gradient && !(m_modifiers & Qt::AltModifier))
        DrawGradientCursor(painter, *m_gradient, GetViewTransform(), m_hotHandle);
    if (ShowsBrush())
        PaintBrush(painter);
    else if (m_brush && m_brushSizeShown.isActive() && !m_pointer)
        DrawBrushCursor(painter, *m_brush, QRectF(rect()).center(), GetViewScale(), false);
}

} // namespace orv
