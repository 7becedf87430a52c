#include "Common/ZozuDez/Tools/Place/CResizeCanvasToolVT.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Drawing/PaintSurface.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Geometry/CExpandImage.h"
#include "Common/PImage/Masks.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditGeometry.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"

#include <QPainter>
#include <QPainterPath>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int MaxSide = CResizeCanvasParams::MaxSide, UsualMargin = 24, DraggingMargin = 72;

void FillOutside(QPainter& painter, const QRectF& area, const QRectF& hole, const QBrush& brush)
{
    QPainterPath rim;
    rim.addRect(area);
    rim.addRect(hole & area);
    painter.fillPath(rim, brush);
}

QBrush Checkerboard()
{
    QImage tile(16, 16, QImage::Format_RGB32);
    for (int y = 0; y < tile.height(); ++y)
        for (int x = 0; x < tile.width(); ++x)
            tile.setPixel(x, y, (x < 8) == (y < 8) ? qRgb(200, 200, 200) : qRgb(100, 100, 100));
    return tile;
}

} // namespace

CResizeCanvasToolVT::CResizeCanvasToolVT(CEditMgr& session)
    : CFramingTool(session, u"ResizeCanvasTool"_s, false)
    , m_colour(ToQColor(ColorRef(EditSettingsKey(m_settings).GetDWORD(u"FillColor"_s, 0xFFFFFF))))
    , m_opacity(int(std::min(EditSettingsKey(m_settings).GetDWORD(u"FillOpacity"_s, 100), 100U)))
{
}

void CResizeCanvasToolVT::OnAttached()
{
    m_frame.emplace(*GetView(), CObjectManipulator::Rules{.changesSize = true, .turns = false, .moveMargin = 0});
    m_picture = {};
    GetView()->SetFitMargin(DraggingMargin);
    GetView()->SetZoomMode(ZoomMode::FitWindow);
    FollowDocument();
}

void CResizeCanvasToolVT::OnDetaching()
{
    m_frame.reset();
    GetView()->SetFitMargin(UsualMargin);
}

void CResizeCanvasToolVT::FollowDocument()
{
    UpdateSeenColour();
    const QRect picture({}, m_session.Document()->GetCanvasSize());
    if (std::exchange(m_picture, picture) != picture)
        SetNewCanvas(picture);
}

QRect CResizeCanvasToolVT::GetNewCanvas() const
{
    if (!m_frame)
        return m_picture;
    const QRectF bounds = m_frame->GetBounds();
    const auto whole = [](double place) { return qRound(std::clamp<double>(place, -MaxSide, MaxSide)); };
    const QPoint corner(whole(bounds.left()), whole(bounds.top()));
    return {corner,
        QSize(std::clamp(whole(bounds.right()) - corner.x(), 1, MaxSide),
            std::clamp(whole(bounds.bottom()) - corner.y(), 1, MaxSide))};
}

void CResizeCanvasToolVT::SetNewCanvas(const QRect& canvas)
{
    if (!m_frame)
        return;
    const QPointF middle = QRectF(canvas).center();
    m_frame->EndDrag();
    m_frame->SetSize(canvas.size());
    m_frame->SetTransform(QTransform::fromTranslate(middle.x(), middle.y()));
    Announce();
}

void CResizeCanvasToolVT::SetCanvasSize(QSize size)
{
    const QRect old = GetNewCanvas();
    SetNewCanvas(
        {old.topLeft() - QPoint(size.width() / 2 - old.width() / 2, size.height() / 2 - old.height() / 2), size});
    KeepFrameInSight();
}

// The view keeps the picture in its middle, and can't be scrolled to what lies beside it.
void CResizeCanvasToolVT::KeepFrameInSight()
{
    CEditDIBView* view = GetView();
    if (!view || view->IsViewSmallerThanImage())
        return;
    const QRectF frame = view->ImageToViewRect(GetNewCanvas()).translated(-QRectF(view->rect()).center());
    const double across = std::max({-frame.left(), frame.right(), 1.0}),
                 down = std::max({-frame.top(), frame.bottom(), 1.0});
    const double shrink
        = std::min((view->width() / 2.0 - UsualMargin) / across, (view->height() / 2.0 - UsualMargin) / down);
    if (shrink > 0 && shrink < 1)
        view->SetZoom(view->GetZoom() * shrink);
}

bool CResizeCanvasToolVT::OnLButtonUp(const ToolMouse& mouse)
{
    const bool wasDragging = CFramingTool::OnLButtonUp(mouse);
    KeepFrameInSight();
    return wasDragging;
}

void CResizeCanvasToolVT::UpdateSeenColour()
{
    const DocumentState document = m_session.Document()->GetState();
    const ColorRef own = ToColorRef(m_colour);
    const QColor colour = m_session.Document()->IsGrayscaleDocument() ? ToQColor(ToGreyColour(own)) : m_colour;
    const CDIBPtr patch = MakeClearPixels({8, 8}, FormatBGRA32);
    IP_Fill(patch, {.blue = uint8_t(colour.blue()), .green = uint8_t(colour.green()), .red = uint8_t(colour.red())});
    DocumentState sample{.layers = {CEMLayer(patch)}, .canvasSize = {8, 8}};
    bool isClippedToIt = true;
    for (int index = CEditGeometry::GetColouredLayer(document) + 1; index < document.GetLayerCount(); ++index) {
        const CEMLayer& layer = *document.Find(index);
        isClippedToIt &= layer.GetProperties().clipped;
        const bool isMaskedOut = layer.IsMaskEnabled() && IP_GetUniformGrayValue(layer.GetMask()) == 0;
        if (!layer.IsAdjustmentLayer() || isMaskedOut || (layer.GetProperties().clipped && !isClippedToIt))
            continue;
        sample.layers.push_back(CEMLayer::MakeAdjustmentLayer({8, 8}, layer.GetProperties().adjustment));
        sample.layers.back().Properties() = layer.GetProperties();
    }
    const CDIBPtr seen = FlattenDocument(sample, {.depth = PixelDepth::Low});
    const uint8_t* pixel = seen ? PixelAt(*seen, 4, 4) : nullptr;
    m_seenColour = pixel ? QColor(pixel[2], pixel[1], pixel[0]) : colour;
}

void CResizeCanvasToolVT::SetFill(const QColor& colour, int opacityPercent)
{
    m_colour = colour;
    m_opacity = opacityPercent;
    std::ignore = EditSettingsKey(m_settings).SetDWORD(u"FillColor"_s, uint32_t(ToColorRef(colour)));
    std::ignore = EditSettingsKey(m_settings).SetDWORD(u"FillOpacity"_s, uint32_t(opacityPercent));
    UpdateSeenColour();
    Redraw();
}

void CResizeCanvasToolVT::Commit()
{
    const QRect canvas = GetNewCanvas();
    CResizeCanvasParams params;
    params.m_background
        = {.blue = uint8_t(m_colour.blue()), .green = uint8_t(m_colour.green()), .red = uint8_t(m_colour.red())};
    params.m_alpha = m_opacity * 0xFFFF / 100;
    params.m_leftMargin = -canvas.left();
    params.m_bottomMargin = canvas.bottom() - m_picture.bottom();
    params.m_filteredImageSize = canvas.size();
    params.m_imageSize = m_picture.size();
    Cancel();
    if (m_session.Geometry().ResizeCanvasAllLayers(params) && GetView())
        GetView()->SetZoomMode(ZoomMode::FitWindow);
}

void CResizeCanvasToolVT::Cancel()
{
    SetNewCanvas(m_picture);
    if (CEditDIBView* view = GetView(); view && !view->IsViewSmallerThanImage())
        view->SetZoomMode(ZoomMode::FitWindow); // it may be small for the sake of a large frame
}

void CResizeCanvasToolVT::Draw(QPainter& painter)
{
    const CEditDIBView& view = *GetView();
    const QRectF picture = view.ImageToViewRect(m_picture), canvas = view.ImageToViewRect(GetNewCanvas());
    QColor fill = view.ToScreenColour(m_seenColour);
    fill.setAlpha(m_opacity * 255 / 100);
    if (m_opacity < 100)
        FillOutside(painter, canvas, picture, Checkerboard());
    FillOutside(painter, canvas, picture, fill);
    FillOutside(painter, picture, canvas, QColor(0, 0, 0, 179));
    if (m_showsGrid)
        DrawThirdsGrid(painter, canvas);
    m_frame->Draw(painter);
}

QWidget* CResizeCanvasToolVT::CreateOptionBar()
{
    CEditModeToolbar* bar = MakeBar();
    const CMirellNumericEdit::Rules side{
        .least = 1, .greatest = MaxSide, .value = 1, .unit = u" px"_s, .wholeDigits = 6};
    auto *width = new CMirellNumericEdit(side), *height = new CMirellNumericEdit(side);
    bar->Add(Str(219024, "Width"), width);
    bar->Add(Str(219025, "Height"), height);
    const auto show = [=, this] {
        const QSize size = GetNewCanvas().size();
        for (const auto& [field, value] : {std::pair(width, size.width()), std::pair(height, size.height())})
            if (field->GetInt() != value)
                field->SetValue(value);
    };
    show();
    connect(this, &CFramingTool::FrameChanged, bar, show);
    for (CMirellNumericEdit* field : {width, height})
        connect(field, &CMirellNumericEdit::ValueChanged, this, [=, this] {
            QSize size(width->GetInt(), height->GetInt());
            if (m_keepsProportions)
                size = m_picture.size().scaled(field == width ? size.width() : MaxSide,
                    field == height ? size.height() : MaxSide, Qt::KeepAspectRatio);
            SetCanvasSize(size.expandedTo({1, 1}));
        });

    auto* colour = new CMirellColorButton(Str(219026, "Colour of the new area"), m_colour);
    connect(
        colour, &CMirellColorButton::ColorChanged, this, [this](const QColor& chosen) { SetFill(chosen, m_opacity); });
    bar->Add(colour);
    auto* opacity
        = MakeBarSlider(Str(26906, "Opacity"), 0, 100, 100, [this](int percent) { SetFill(m_colour, percent); });
    opacity->SetValue(m_opacity);
    bar->Add(Str(26906, "Opacity"), opacity);
    return bar;
}

} // namespace orv
