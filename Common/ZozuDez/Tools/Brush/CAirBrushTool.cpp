#include "Common/ZozuDez/Tools/Brush/CAirBrushTool.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustment.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"
#include "Common/ZozuDez/Tools/Drawing/CLayerSurface.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QPainter>

#include <cmath>

namespace orv {

namespace {

DrawingOptions DefaultsOf(EditToolId id)
{
    DrawingOptions options;
    options.BrushKind = id == EditToolId::Brush ? BrushKind::Paint
        : id == EditToolId::Eraser              ? BrushKind::Eraser
        : id == EditToolId::SmartErase          ? BrushKind::SmartErase
                                                : BrushKind::Mask;
    return options;
}

QPointF ToFraction(QPoint pixel, QSize picture)
{
    return {double(pixel.x()) / picture.width(), double(pixel.y()) / picture.height()};
}

} // namespace

class CAirBrushTool::CLayerTarget final : public Target {
public:
    CLayerTarget(CEditMgr& session, const BrushEffectSettings& effect)
        : m_layer(session)
        , m_effect(effect)
    {
    }

    IPaintSurface& Surface() override { return m_layer; }
    bool Finish(const std::shared_ptr<const CAirbrushInstructions>& stroke) override
    {
        return m_layer.Commit(GetBrushName(BrushKind(stroke->ToolNumber)), stroke, m_effect);
    }

private:
    CLayerSurface m_layer;
    const BrushEffectSettings m_effect;
};

class CAirBrushTool::CMaskTarget final
    : public Target
    , IPaintSurface {
public:
    explicit CMaskTarget(CSelectiveAdjustment& masks) // whose stroke has begun
        : m_masks(&masks)
        , m_before(masks.GetMask())
    {
    }
    ~CMaskTarget() override
    {
        if (m_masks)
            m_masks->CancelStroke();
    }

    IPaintSurface& Surface() override { return *this; }
    bool Finish(const std::shared_ptr<const CAirbrushInstructions>& stroke) override
    {
        std::exchange(m_masks, nullptr)->CommitAdjustmentStroke(stroke);
        return true;
    }

private:
    QRect GetRect() const override { return {{}, m_before.GetSize()}; }
    CDIBPtr GetOriginal(const QRect& area) const override { return CutPart(m_before.GetVersion(), area); }
    bool Put(const CDIBPtr& patch, QPoint at) override { return m_masks->WriteMaskPatch(patch, at); }

    QPointer<CSelectiveAdjustment> m_masks;
    const CDIBAndCachedVersions m_before;
};

CAirBrushTool::CAirBrushTool(CEditMgr& session, EditToolId id)
    : CDrawingTool(session, id, DefaultsOf(id))
{
    m_stamping.setSingleShot(true);
    connect(&m_stamping, &QTimer::timeout, this, &CAirBrushTool::Stamp);
}

CAirBrushTool::~CAirBrushTool()
{
    Session().Document()->disconnect(this); // a stroke that is taken back is no news any more
}

void CAirBrushTool::ShowSourceInBrush(bool show)
{
    m_showsSource = show;
    ShowBrush();
}

void CAirBrushTool::ShowBrush()
{
    if (!GetView())
        return;
    const DrawingOptions& options = GetDrawingOptions();
    BrushCursor cursor{
        .size = double(options.NibWidth), .softEdge = double(options.GetFeatheringRadius()), .toSource = {}};
    if (IsRepairBrush(Kind()) && m_source && m_anchor) {
        cursor.toSource = *m_source - *m_anchor;
        cursor.previewsSource = m_showsSource;
    }
    GetView()->SetBrushCursor(cursor);
}

std::unique_ptr<CAirBrushTool::Target> CAirBrushTool::OpenTarget()
{
    if (Kind() == BrushKind::Mask)
        return Session().Brushes().BeginStroke() ? std::make_unique<CMaskTarget>(Session().Brushes()) : nullptr;
    return MayDraw() ? std::make_unique<CLayerTarget>(Session(), GetEffectSettings()) : nullptr;
}

BrushEffectSettings CAirBrushTool::GetEffectSettings() const
{
    const DrawingOptions& options = GetDrawingOptions();
    return {options.DodgeValue, options.SaturationValue != 0, options.SharpenValue2, options.SharpenValue3};
}

ColorRef CAirBrushTool::GetStrokeColour(Qt::MouseButton button) const
{
    if (Kind() == BrushKind::Mask)
        return button == Qt::LeftButton ? MakeColorRef(255, 255, 255) : MakeColorRef(0, 0, 0);
    return button == Qt::LeftButton && Kind() != BrushKind::Eraser ? GetForegroundColor() : GetBackgroundColor();
}

int CAirBrushTool::GetSpacing() const
{
    const DrawingOptions& options = GetDrawingOptions();
    const bool isFree = !IsEffectBrush(Kind()) && Kind() != BrushKind::Mask && Kind() != BrushKind::DevelopClone
        && Kind() != BrushKind::DevelopHeal && options.SmartType == DrawingOptions::s_notSmart;
    if (isFree && options.UseAutoSpacing)
        return GetAutoSpacing(options.NibWidth, options.GetFeatheringRadius());
    return std::max(int((isFree ? options.Spacing : 25) / 100.0 * options.NibWidth + 0.5), 1);
}

// Far outside nothing is painted, and the way there and back needn't be walked.
QPoint CAirBrushTool::PlaceOf(const ToolMouse& mouse) const
{
    const QSize size = GetView()->GetImageSize();
    const double margin = size.width() + size.height();
    return {int(std::floor(std::clamp(mouse.image.x(), -margin, size.width() + margin))),
        int(std::floor(std::clamp(mouse.image.y(), -margin, size.height() + margin)))};
}

// Develop's repairs need all of their source in the picture. Nothing: there is no such place.
std::optional<QPoint> CAirBrushTool::NearestWithSource(QPoint place) const
{
    if (!IsDevelopRepairBrush(Kind()))
        return place;
    const DrawingOptions& options = GetDrawingOptions();
    const int reach = (options.NibWidth + 1) / 2 + (options.GetFeatheringRadius() + 1) / 2;
    const QRect room
        = QRect({}, GetView()->GetImageSize()).adjusted(reach, reach, -reach, -reach).translated(*m_anchor - *m_source);
    if (room.isEmpty())
        return {};
    return QPoint(std::clamp(place.x(), room.left(), room.right()), std::clamp(place.y(), room.top(), room.bottom()));
}

std::shared_ptr<CAirbrushInstructions> CAirBrushTool::MakeInstruction(
    const ToolMouse& mouse, Qt::MouseButton button) const
{
    const DrawingOptions& options = GetDrawingOptions();
    const QSize size = GetView()->GetImageSize();
    auto stroke = std::make_shared<CAirbrushInstructions>();
    if (IsRepairBrush(Kind())) {
        const auto repair = std::make_shared<CRepairToolInstructions>();
        repair->SourcePoint = ToFraction(*m_source, size);
        repair->AnchorPoint = ToFraction(*m_anchor, size);
        stroke = repair;
    }
    stroke->ToolNumber = int(Kind());
    stroke->Size = float(options.NibWidth) / float(size.width() + size.height());
    stroke->Feather = float(options.GetFeatheringRadius()) / float(options.NibWidth);
    stroke->Colour = GetStrokeColour(button);
    stroke->BlendMode = options.BlendMode;
    stroke->Level = options.Opacity;
    stroke->Opacity = options.Pressure;
    stroke->Mode = mouse.HasShift() ? DrawingOptions::s_notSmart : options.SmartType;
    stroke->Rate = options.SmartSensitivity;
    if (IsEffectBrush(Kind())) {
        stroke->TypeParam1 = options.ToneRange;
        stroke->TypeParam2 = options.Amount;
    }
    return stroke;
}

bool CAirBrushTool::OnRButtonDown(const ToolMouse& mouse)
{
    if (!IsRepairBrush(Kind()))
        return Begin(mouse, Qt::RightButton);
    if (!GetView()->GetImageRect().contains(mouse.Pixel()))
        return false;
    m_source = mouse.Pixel();
    m_anchor.reset();
    ShowBrush();
    Redraw();
    Session().GetHost().ShowScreenMessage(Str(26967, "Source set. Paint where you want the copy to appear."), 3);
    Q_EMIT CloneSourceSet();
    return true;
}

bool CAirBrushTool::Begin(const ToolMouse& mouse, Qt::MouseButton button)
{
    if (IsRepairBrush(Kind()) && !m_source) {
        Session().GetHost().ShowScreenMessage(
            Str(219000, "First click with the right button on the place to copy from."), 4);
        return true;
    }
    const bool onlyMarks = IsDevelopRepairBrush(Kind()) || Kind() == BrushKind::SmartErase;
    std::unique_ptr<Target> target = onlyMarks ? nullptr : OpenTarget();
    if (!onlyMarks && (!target || target->Surface().GetRect().isEmpty()))
        return true;
    if (IsRepairBrush(Kind()) && !m_anchor) {
        m_anchor = PlaceOf(mouse);
        ShowBrush();
    }
    const std::optional<QPoint> start = NearestWithSource(PlaceOf(mouse));
    if (!start)
        return true;
    m_pStroke = MakeInstruction(mouse, button);
    m_pTarget = std::move(target);
    if (m_pTarget) {
        BrushSurroundings around{.effect = GetEffectSettings()};
        if (Kind() != BrushKind::Mask)
            around.selection = GetSelectionMask();
        else if (m_pStroke->Mode != DrawingOptions::s_notSmart)
            around.guide = GetView()->GetCurrentPixelLayerImage();
        m_pBrush = std::make_unique<CBrushStroke>(m_pTarget->Surface(), *m_pStroke, std::move(around));
    }
    m_lastDab = *start;
    AddPoint(*start);
    Stamp();
    return true;
}

void CAirBrushTool::AddPoint(QPoint point)
{
    const QSize size = GetView()->GetImageSize();
    m_pStroke->Points.push_back(ToFraction(point, size));
    if (m_pBrush) // a mask may have another size than the picture in the view
        m_pBrush->AddDab(ToStrokePixel(m_pStroke->Points.back(), m_pTarget->Surface().GetRect().size()));
    if (!m_stamping.isActive())
        m_stamping.start(0);
}

bool CAirBrushTool::OnMouseMove(const ToolMouse& mouse)
{
    if (!m_pStroke)
        return false;
    const int spacing = GetSpacing();
    const QPointF end = NearestWithSource(PlaceOf(mouse)).value_or(m_lastDab.toPoint());
    for (QLineF way(m_lastDab, end); way.length() >= spacing; way.setP1(m_lastDab)) {
        m_lastDab = way.pointAt(spacing / way.length());
        AddPoint(m_lastDab.toPoint());
    }
    return true;
}

bool CAirBrushTool::OnLButtonUp(const ToolMouse& mouse)
{
    OnMouseMove(mouse);
    Commit();
    return true;
}

void CAirBrushTool::Stamp()
{
    m_stamping.stop();
    if (!m_pBrush)
        Redraw();
    else if (!m_pBrush->Flush()) {
        Cancel();
        ReportNoMemory();
    }
}

void CAirBrushTool::Commit()
{
    if (m_pStroke)
        Stamp();
    if (!m_pStroke)
        return;
    const std::shared_ptr<const CAirbrushInstructions> stroke = std::exchange(m_pStroke, {});
    const std::shared_ptr<Target> target = std::move(m_pTarget);
    const std::unique_ptr<CBrushStroke> brush = std::move(m_pBrush);
    if (const CBrushStroke::Mending mend = brush ? brush->PrepareMending() : nullptr) {
        // The worker's thread may not be the last to hold the target, which takes the stroke back as it goes.
        const auto work = [=, open = std::weak_ptr(target), at = brush->GetBounds().topLeft()](
                              CPreviewWorker::Job& job) -> std::function<void()> {
            const CDIBPtr patch = mend(job.GetProgress());
            if (!patch)
                return {};
            return [=] {
                if (const auto layer = open.lock(); layer && layer->Surface().Put(patch, at))
                    layer->Finish(stroke);
            };
        };
        Session().Worker().Run(GetBrushName(Kind()), work, [target](CPreviewWorker::Outcome) {});
    } else if (target && !target->Finish(stroke))
        return ReportNoMemory();
    Q_EMIT StrokeEnded(stroke);
}

void CAirBrushTool::Cancel()
{
    m_stamping.stop();
    m_pStroke.reset();
    m_pBrush.reset();
    m_pTarget.reset();
    Redraw();
}

void CAirBrushTool::Draw(QPainter& painter)
{
    const CEditDIBView& view = *GetView();
    if (m_pStroke && !m_pBrush) {
        QPolygonF line;
        for (const QPointF point : m_pStroke->Points)
            line << view.ImageToViewPoint(ToStrokePixel(point, view.GetImageSize()));
        line << line.last() + QPointF(0.01, 0);
        painter.setPen(QPen(QColor(255, 255, 255, 110), GetDrawingOptions().NibWidth * view.GetViewScale(),
            Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline(line);
    }
    if (IsRepairBrush(Kind()) && m_source && !m_anchor) {
        const QPointF at = view.ImageToViewPoint(*m_source + QPointF(0.5, 0.5));
        DrawContrastLine(painter, {at - QPointF(8, 0), at + QPointF(8, 0)});
        DrawContrastLine(painter, {at - QPointF(0, 8), at + QPointF(0, 8)});
    }
}

QWidget* CAirBrushTool::CreateOptionBar()
{
    auto* bar = new CDrawingControls(*this);
    bar->AddWidth(Str(219001, "Size"));
    bar->AddFeathering();
    bar->AddOpacity();
    if (Kind() == BrushKind::Paint)
        bar->AddBlendMode();
    bar->AddSpacing();
    bar->AddSelectionAdjustment();
    return bar;
}

} // namespace orv
