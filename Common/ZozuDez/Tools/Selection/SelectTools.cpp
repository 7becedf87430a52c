#include "Common/ZozuDez/Tools/Selection/SelectTools.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/PImage/Convert.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CDocumentWork.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditModeToolbar.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QPainter>
#include <QPainterPath>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

RegKey Settings()
{
    return EditSettingsKey(u"Selections"_s);
}

// What the wand looks at, at the size of the canvas. A text has no pixels of its own.
CDIBPtr WandSource(const EditState& state)
{
    const CEMLayer* layer = state.document.Find(state.document.GetSelectedLayerIndex());
    if (!layer)
        return {};
    CDIBPtr pixels = layer->IsTextLayer() && state.GetTarget() == EditTarget::Image
        ? FlattenDocument(state.document)
        : state.GetTargetPixels().GetVersion();
    if (const QSize canvas = state.document.GetCanvasSize(); pixels && pixels->GetSize() != canvas)
        pixels = CopyPart(pixels, {{}, canvas});
    return pixels ? IP_ConvertPixelFormat(pixels, pixels->HasAlpha() ? FormatBGRA32 : FormatBGR24) : pixels;
}

} // namespace

CSelectTool::CSelectTool(Shape shape)
    : CSelectionGesture(shape)
{
    const auto mode = SelectionMode(Settings().GetDWORD(u"LastUsedSelectionType"_s, 0));
    if (mode == SelectionMode::Add || mode == SelectionMode::Subtract)
        SetSelectionCombineMode(mode);
}

QWidget* CSelectTool::CreateOptionBar()
{
    auto* bar = new CEditModeToolbar;
    const std::array buttons{IconButton(u"square"_s, Str(142071, "New selection")),
        IconButton(u"union"_s, Str(142072, "Add to the selection (Shift)")),
        IconButton(u"subtract"_s, Str(142073, "Subtract from the selection (Ctrl)"))};
    auto* modes = new QButtonGroup(bar);
    for (QToolButton* button : buttons) {
        button->setCheckable(true);
        modes->addButton(button, int(modes->buttons().size()));
    }
    modes->button(int(GetSelectionCombineMode()))->setChecked(true);
    connect(modes, &QButtonGroup::idClicked, this, [this](int mode) {
        SetSelectionCombineMode(SelectionMode(mode));
        Settings().SetDWORD(u"LastUsedSelectionType"_s, uint32_t(mode));
    });
    bar->AddButtons({buttons[0], buttons[1], buttons[2]});

    QToolButton* mask = IconButton(u"mask"_s, Str(142074, "Hold to see the selection as a mask"));
    if (CEditDIBView* view = GetView()) {
        connect(mask, &QToolButton::pressed, view, [view] { view->ShowSelectionAsMask(true); });
        connect(mask, &QToolButton::released, view, [view] { view->ShowSelectionAsMask(false); });
        connect(mask, &QObject::destroyed, view, [view] { view->ShowSelectionAsMask(false); });
    }
    bar->Add(mask);
    AddOptions(*bar);
    return bar;
}

// ---- The polygon

CPolygonSelectTool::CPolygonSelectTool()
    : CSelectTool(Shape::Lasso)
    , m_showsArea(Settings().GetDWORD(u"LivePreview"_s, 1))
{
}

void CPolygonSelectTool::AddOptions(CEditModeToolbar& bar)
{
    auto* area = new QCheckBox(Str(142075, "Show the area"));
    area->setChecked(m_showsArea);
    connect(area, &QCheckBox::toggled, this, [this](bool on) {
        m_showsArea = on;
        Settings().SetDWORD(u"LivePreview"_s, on);
        Redraw();
    });
    bar.Add(area);
}

bool CPolygonSelectTool::IsAtStart(const ToolMouse& mouse) const
{
    return m_corners.size() >= 3
        && QLineF(GetView()->ImageToViewPoint(m_corners.first()), mouse.view).length() <= HandleReach;
}

bool CPolygonSelectTool::OnLButtonDown(const ToolMouse& mouse)
{
    if (!m_corners.isEmpty())
        return true;
    if (GrabsOutline(mouse))
        return CSelectTool::OnLButtonDown(mouse);
    m_mode = ModeOf(mouse);
    m_next = GetView()->Guides().SnapPoint(mouse.image);
    m_corners = {m_next};
    GetView()->ShowSelection(m_mode != SelectionMode::New);
    return true;
}

bool CPolygonSelectTool::OnMouseMove(const ToolMouse& mouse)
{
    if (m_corners.isEmpty())
        return CSelectTool::OnMouseMove(mouse);
    m_next = GetView()->Guides().SnapPoint(mouse.image);
    Redraw();
    return true;
}

bool CPolygonSelectTool::OnLButtonUp(const ToolMouse& mouse)
{
    if (m_corners.isEmpty())
        return CSelectTool::OnLButtonUp(mouse);
    OnMouseMove(mouse);
    const bool isAtStart = IsAtStart(mouse);
    if (!isAtStart && m_next != m_corners.last())
        m_corners << m_next;
    if (isAtStart || !QRectF(GetView()->rect()).contains(mouse.view))
        Close();
    return true;
}

bool CPolygonSelectTool::OnLButtonDblClk(const ToolMouse& mouse)
{
    // Two quick clicks in different places are two corners.
    if (m_corners.isEmpty()
        || QLineF(GetView()->ImageToViewPoint(m_corners.last()), mouse.view).length() > 2 * HandleReach)
        return false;
    Close();
    return true;
}

void CPolygonSelectTool::Close()
{
    const QPolygonF corners = m_corners;
    Cancel();
    if (corners.size() < 3 || !corners.boundingRect().intersects(GetView()->GetImageRect()))
        return;
    const std::shared_ptr<CSelection> selection = StartSelection(m_mode);
    selection->BeginEdit(m_mode);
    for (const QPointF corner : corners)
        selection->AddPoint(corner.toPoint());
    selection->ApplyPolygon();
    Deliver(selection);
}

void CPolygonSelectTool::Cancel()
{
    CSelectTool::Cancel();
    if (!std::exchange(m_corners, {}).isEmpty() && GetView())
        GetView()->ShowSelection(true);
}

void CPolygonSelectTool::OnKillFocus()
{
    CSelectTool::Cancel(); // the corners stay
}

bool CPolygonSelectTool::UndoOwnStep()
{
    if (m_corners.isEmpty())
        return false;
    if (m_corners.size() == 1)
        Cancel();
    else
        m_corners.removeLast();
    Redraw();
    return true;
}

bool CPolygonSelectTool::TakesKey(const QKeyEvent& event) const
{
    constexpr Qt::Key Keys[] = {Qt::Key_Escape, Qt::Key_Return, Qt::Key_Enter, Qt::Key_Backspace, Qt::Key_Delete};
    return m_corners.isEmpty() ? CSelectTool::TakesKey(event) : std::ranges::count(Keys, event.key()) > 0;
}

bool CPolygonSelectTool::OnKeyDown(const QKeyEvent& event)
{
    if (!TakesKey(event))
        return false;
    if (event.key() == Qt::Key_Escape)
        Cancel();
    else if (event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter)
        Close();
    else
        UndoOwnStep();
    return true;
}

std::optional<QCursor> CPolygonSelectTool::GetCursor(const ToolMouse& mouse) const
{
    if (m_corners.isEmpty())
        return CSelectTool::GetCursor(mouse);
    return IsAtStart(mouse) ? Qt::PointingHandCursor : Qt::CrossCursor;
}

void CPolygonSelectTool::Draw(QPainter& painter)
{
    if (m_corners.isEmpty())
        return;
    QPainterPath path;
    path.addPolygon(GetView()->GetViewTransform().map(QPolygonF(m_corners) << m_next));
    if (m_showsArea) {
        path.closeSubpath();
        painter.fillPath(path, QColor(255, 0, 0, 51));
    }
    DrawAntsPath(painter, path);
    DrawHandle(painter, GetView()->ImageToViewPoint(m_corners.first()));
}

// ---- The wand

CMagicWandTool::CMagicWandTool(CEditMgr& session)
    : CSelectTool(Shape::Rectangle)
    , m_session(session)
{
    const auto comparison = WandMode(Settings().GetDWORD(u"MagicWandType"_s, uint32_t(m_options.comparison)));
    m_options
        = {int(std::min<uint32_t>(Settings().GetDWORD(u"MagicWandThreshold"_s, uint32_t(m_options.threshold)), 255)),
            comparison == WandMode::HueAndLightness || comparison == WandMode::Luminance ? comparison : WandMode::Rgb,
            Settings().GetDWORD(u"MagicWandConnected"_s, 0) != 0};
}

void CMagicWandTool::SetOptions(const Options& options)
{
    m_options = options;
    Settings().SetDWORD(u"MagicWandThreshold"_s, uint32_t(options.threshold));
    Settings().SetDWORD(u"MagicWandType"_s, uint32_t(options.comparison));
    Settings().SetDWORD(u"MagicWandConnected"_s, options.isConnected);
}

void CMagicWandTool::AddOptions(CEditModeToolbar& bar)
{
    auto* threshold = new CMirellSpinControlAndSlider(Str(26725, "Threshold"), {.greatest = 255, .standard = 20});
    threshold->SetCaptionWidth(0);
    FixTextWidth(threshold, 180);
    threshold->SetValue(m_options.threshold);
    auto* comparison = new QComboBox;
    comparison->addItem(Str(26136, "Colour"), int(WandMode::HueAndLightness));
    comparison->addItem(Str(26139, "Brightness"), int(WandMode::Luminance));
    comparison->addItem(Str(26634, "RGB"), int(WandMode::Rgb));
    comparison->setCurrentIndex(comparison->findData(int(m_options.comparison)));
    auto* connected = new QCheckBox(Str(142076, "Connected"));
    connected->setChecked(m_options.isConnected);

    const auto take = [=, this] {
        SetOptions({int(threshold->GetValue()), WandMode(comparison->currentData().toInt()), connected->isChecked()});
    };
    connect(threshold, &CMirellSpinControlAndSlider::ValueChanged, this, take);
    connect(comparison, &QComboBox::activated, this, take);
    connect(connected, &QCheckBox::toggled, this, take);
    bar.Add(Str(26725, "Threshold"), threshold);
    bar.Add(Str(142077, "Compare"), comparison);
    bar.Add(connected);
}

bool CMagicWandTool::OnLButtonDown(const ToolMouse& mouse)
{
    m_pressed = mouse.view;
    return !GrabsOutline(mouse) || CSelectTool::OnLButtonDown(mouse);
}

bool CMagicWandTool::OnLButtonUp(const ToolMouse& mouse)
{
    if (IsMovingOutline() && (mouse.view - m_pressed).manhattanLength() > 3)
        return CSelectTool::OnLButtonUp(mouse);
    Cancel();
    if (GetView()->GetImageRect().contains(mouse.Pixel()))
        SelectAt(mouse.Pixel(), ModeOf(mouse));
    return true;
}

void CMagicWandTool::SelectAt(QPoint pixel, SelectionMode mode)
{
    const std::optional<EditState> state = m_session.Work().Prepare();
    if (!state)
        return;
    const auto made = std::make_shared<std::shared_ptr<CSelection>>();
    const auto find = [=, state = *state, options = m_options](CPreviewWorker::Job& job) -> std::function<void()> {
        const CDIBPtr source = WandSource(state);
        if (!source)
            return {};
        CMagicWandSelectorParams params;
        params.m_seedColor = source->GetPixelBGRA(pixel.x(), pixel.y());
        params.m_seedX = pixel.x();
        params.m_seedY = pixel.y();
        params.m_tolerance = options.threshold;
        params.m_compareMode = options.comparison;
        params.m_contiguous = options.isConnected;
        params.m_progress = job.GetProgress();
        const CDIBPtr mask = CMagicWandSelector().Apply(source, params);
        *made = state.selection && mode != SelectionMode::New ? std::make_shared<CSelection>(*state.selection)
                                                              : std::make_shared<CSelection>(source->GetSize());
        return mask && (*made)->Combine(mask, mode) ? std::function<void()>([] {}) : nullptr;
    };
    m_session.Worker().Run(
        Str(26148, "Selection"), find, [made, &session = m_session](CPreviewWorker::Outcome outcome) {
            if (outcome == CPreviewWorker::Outcome::Done)
                session.Selection().SetSelection(*made);
        });
}

} // namespace orv
