#include "Common/ZozuDez/Tools/Shapes/GradientTools.h"

#include "Common/PImage/Drawing/CGradientField.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustment.h"
#include "Common/ZozuDez/Tools/Colours/CDrawingColours.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"
#include "Common/ZozuDez/Tools/Place/CFramingTool.h"

#include <QKeyEvent>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace orv {

CGradientTool2::CGradientTool2(CEditMgr& session)
    : CGradientTool(session, EditToolId::Gradient, false)
    , m_wasRadial(IsRadial())
{
    connect(&CDrawingColours::Instance(), &CDrawingColours::Changed, this, &CGradientTool2::OnGradientMoved);
    connect(&session.Selection(), &CEditSelection::LimitsChanged, this, &CGradientTool2::OnGradientMoved);
}

std::shared_ptr<CGradientInstructions> CGradientTool2::MakeColouredGradient() const
{
    auto gradient = MakeGradient();
    gradient->FirstColour = GetForegroundColor();
    gradient->SecondColour = GetBackgroundColor();
    gradient->Opacity = GetDrawingOptions().Opacity;
    gradient->BlendMode = GetDrawingOptions().BlendMode;
    return gradient;
}

void CGradientTool2::OnGradientMoved()
{
    if (GetHandles())
        m_preview.Show(MakeColouredGradient());
    Q_EMIT PendingChanged();
}

void CGradientTool2::OnOptionChanged()
{
    if (std::exchange(m_wasRadial, IsRadial()) != IsRadial())
        Cancel();
    OnGradientMoved();
}

void CGradientTool2::Commit()
{
    const auto gradient = GetHandles() ? MakeColouredGradient() : nullptr;
    Cancel();
    if (gradient && gradient->Points[0] != gradient->Points[1])
        m_preview.Apply(gradient);
}

void CGradientTool2::Cancel()
{
    SetHandles({});
    m_preview.Hide();
    Q_EMIT PendingChanged();
}

bool CGradientTool2::UndoOwnStep()
{
    const bool wasPending = HasPendingChange();
    Cancel();
    return wasPending;
}

bool CGradientTool2::TakesKey(const QKeyEvent& event) const
{
    return HasPendingChange()
        && (event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter || event.key() == Qt::Key_Escape);
}

bool CGradientTool2::OnKeyDown(const QKeyEvent& event)
{
    if (!TakesKey(event))
        return false;
    if (event.key() == Qt::Key_Escape)
        Cancel();
    else
        Commit();
    return true;
}

QWidget* CGradientTool2::CreateOptionBar()
{
    auto* bar = new CDrawingControls(*this);
    connect(this, &CGradientTool2::PendingChanged, bar, AddCommitButtons(*bar, *this));
    bar->AddToggles(&DrawingOptions::ToolMode,
        {{Str(8209, "Linear gradient"), 0, u"gradient-linear"_s},
            {Str(8829, "Radial gradient"), 1, u"gradient-radial"_s}});
    QWidget* feathering = bar->AddSlider(Str(219002, "Feather"), &DrawingOptions::RealFeatheringRadius, 0, 100, 50);
    bar->Follow([feathering](const DrawingOptions& options) { feathering->setVisible(options.ToolMode == 1); });
    bar->AddOpacity();
    bar->AddBlendMode();
    bar->AddSelectionAdjustment();
    return bar;
}

CMaskGradientTool::CMaskGradientTool(CEditMgr& session, bool isRadial)
    : CGradientTool(session, EditToolId::None, isRadial)
{
    m_showing.setSingleShot(true);
    m_settling.setSingleShot(true);
    connect(&m_showing, &QTimer::timeout, this, [this] {
        constexpr int DraftSide = 1024;
        const QSize size = GetImageSize();
        // A step that begins has pending ones finished first, which would be this drag itself.
        const QScopedValueRollback drafting(m_isDrafting, true);
        Session().Brushes().ShowGradient(
            MakeMask(size.scaled(size.boundedTo({DraftSide, DraftSide}), Qt::KeepAspectRatio).expandedTo({1, 1})));
    });
    connect(&m_settling, &QTimer::timeout, this, &CMaskGradientTool::OnGradientPlaced);
    connect(&session.Brushes(), &CSelectiveAdjustment::MaskChanged, this, &CMaskGradientTool::FollowMask);
    FollowMask();
}

// After an undo, an inversion, or when another mask counts.
void CMaskGradientTool::FollowMask()
{
    if (m_isShowing || IsDrawing())
        return;
    const SAInstructionsPtr drawn = Session().Brushes().GetInstructions();
    if (!drawn || !drawn->gradient || drawn->gradient->isRadial != IsRadial())
        return SetHandles({});
    const GradientCursorInfo& gradient = *drawn->gradient;
    const QScopedValueRollback following(m_isFollowing, true);
    m_isReversed = gradient.invertRadial;
    SetHandles(Handles{gradient.start, gradient.end, gradient.radialStart, gradient.radialEnd});
    ChangeOptions([&](DrawingOptions& options) {
        options.RealFeatheringRadius = gradient.radialFeathering;
        options.CornerRoundness = gradient.radialSquareness;
    });
}

CDIBPtr CMaskGradientTool::MakeMask(QSize size) const
{
    const auto gradient = MakeGradient();
    gradient->Reverse = m_isReversed;
    return CreateGradientMask(*gradient, size);
}

void CMaskGradientTool::OnOptionChanged()
{
    ShowHandles();
    if (m_isFollowing || !GetHandles() || !IsRadial())
        return;
    OnGradientMoved();
    m_settling.start(400); // a slider's drag is one step
}

void CMaskGradientTool::OnGradientMoved()
{
    m_isShowing = true;
    m_settling.stop();
    if (!m_showing.isActive())
        m_showing.start(0);
}

void CMaskGradientTool::OnGradientPlaced()
{
    m_showing.stop();
    m_settling.stop();
    if (!m_isShowing)
        return;
    const CDIBPtr mask = MakeMask(GetImageSize());
    if (!mask) {
        Cancel();
        return ReportNoMemory();
    }
    const auto [start, end, third, fourth] = *GetHandles();
    const DrawingOptions& options = GetDrawingOptions();
    m_isShowing = false;
    Session().Brushes().CommitGradient(
        {start, end, third, fourth, m_isReversed, options.RealFeatheringRadius, options.CornerRoundness, IsRadial()},
        mask);
}

void CMaskGradientTool::Cancel()
{
    m_showing.stop();
    m_settling.stop();
    SetHandles({});
    if (std::exchange(m_isShowing, false))
        Session().Brushes().CancelStroke();
    FollowMask();
}

} // namespace orv
