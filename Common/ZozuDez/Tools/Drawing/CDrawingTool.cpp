#include "Common/ZozuDez/Tools/Drawing/CDrawingTool.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Drawing/PaintSurface.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Tools/Colours/CDrawingColours.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

#include <QKeyEvent>

#include <cmath>

namespace orv {

namespace {

int MaxNibWidthFor(QSize picture)
{
    return picture.isEmpty() ? 100 : std::max(int(std::hypot(picture.width(), picture.height())) / 8, 1);
}

void OfferToRasterize(CEditDIBView& view, uint64_t layerId)
{
    const QPointer<CEditDIBView> alive(&view);
    const MessageAnswer answer = MirellMessageBox(&view,
        Str(219044, "To draw on a text, it has to be turned into pixels"), MessageButtons::OkCancel,
        MessageIcon::Question, {.action = Str(219049, "Turn into pixels"), .defaultAnswer = MessageAnswer::Cancel});
    CEditMgr* session = alive ? view.GetEditSession() : nullptr;
    if (answer == MessageAnswer::Ok && session
        && session->Document()->GetSelectedLayer().value_or(CEMLayer()).GetId() == layerId)
        session->Layers().RasterizeTextLayers();
}

} // namespace

CDrawingTool::CDrawingTool(CEditMgr& session, EditToolId id, const DrawingOptions& defaults)
    : m_session(session)
    , m_id(id)
    , m_options(defaults)
    , m_maxNibWidth(MaxNibWidthFor(GetImageSize()))
{
    LoadDrawingToolSettings(m_options, id, m_maxNibWidth);
    m_options.NibWidth = std::min(m_options.NibWidth, m_maxNibWidth);
    m_saving.setSingleShot(true);
    connect(&m_saving, &QTimer::timeout, this, &CDrawingTool::SaveOptions);
    connect(session.Document().get(), &CEMMultiLayerManager::Changed, this, &CDrawingTool::FollowPictureSize);
}

CDrawingTool::~CDrawingTool()
{
    if (m_saving.isActive())
        SaveOptions();
}

void CDrawingTool::SaveOptions()
{
    SaveDrawingToolSettings(m_options, m_id, m_maxNibWidth);
}

void CDrawingTool::FollowPictureSize()
{
    const QSize size = GetImageSize();
    if (size.isEmpty() || MaxNibWidthFor(size) == m_maxNibWidth)
        return;
    const int before = std::exchange(m_maxNibWidth, MaxNibWidthFor(size));
    SetNibWidth(qRound(double(m_options.NibWidth) * m_maxNibWidth / before));
}

void CDrawingTool::ChangeOptions(const std::function<void(DrawingOptions&)>& change)
{
    change(m_options);
    m_options.NibWidth = std::max(m_options.NibWidth, 1);
    m_options.Feathering = std::clamp(m_options.Feathering, 0, 100);
    m_saving.start(500); // not for each step of a slider
    OnOptionChanged();
    Q_EMIT OptionsChanged();
}

void CDrawingTool::SetNibWidth(int pixels)
{
    ChangeOptions([&](DrawingOptions& options) { options.NibWidth = std::clamp(pixels, 1, m_maxNibWidth); });
}

bool CDrawingTool::StepNib(const ToolMouse& mouse, int delta)
{
    if (mouse.HasControl())
        return false;
    if (mouse.buttons)
        return true;
    m_wheel += delta;
    const int notches = m_wheel / 120;
    m_wheel -= notches * 120;
    if (notches && mouse.HasShift())
        ChangeOptions([&](DrawingOptions& options) { options.Feathering += notches; });
    else if (notches)
        SetNibWidth(m_options.NibWidth + notches * std::max(int(m_maxNibWidth * 0.015), 1));
    return true;
}

bool CDrawingTool::TakesKey(const QKeyEvent& event) const
{
    return IsDrawing() && event.key() == Qt::Key_Escape;
}

bool CDrawingTool::OnKeyDown(const QKeyEvent& event)
{
    if (!CDrawingTool::TakesKey(event))
        return false;
    Cancel();
    return true;
}

bool CDrawingTool::MayDraw() const
{
    if (!m_session.Tools().MayDraw()) {
        m_session.Tools().ExplainRefusal();
        return false;
    }
    const CEMMultiLayerManager& document = *m_session.Document();
    if (!document.IsTextLayerAt(document.GetSelectedLayerIndex()) || document.GetEditTarget() == EditTarget::Mask)
        return true;
    // Not from within the tool, which may be gone when the answer comes.
    QMetaObject::invokeMethod(
        GetView(), [view = GetView(), layer = document.GetSelectedLayer()->GetId()] { OfferToRasterize(*view, layer); },
        Qt::QueuedConnection);
    return false;
}

void CDrawingTool::ReportNoMemory() const
{
    m_session.GetHost().ShowError(Str(
        219008, "There isn't enough memory to draw this. The layer is as it was. Close other programs and try again."));
}

ColorRef CDrawingTool::GetForegroundColor() const
{
    const ColorRef colour = ToColorRef(CDrawingColours::Instance().Get(DrawingColour::Foreground));
    return m_session.Document()->IsGrayscaleDocument() ? ToGreyColour(colour) : colour;
}

ColorRef CDrawingTool::GetBackgroundColor() const
{
    const ColorRef colour = ToColorRef(CDrawingColours::Instance().Get(DrawingColour::Background));
    return m_session.Document()->IsGrayscaleDocument() ? ToGreyColour(colour) : colour;
}

CDIBPtr CDrawingTool::GetSelectionMask() const
{
    return m_session.Selection().GetOptions().useSelection ? m_session.Selection().GetToolSelectionMask() : CDIBPtr();
}

QSize CDrawingTool::GetImageSize() const
{
    return m_session.Document()->GetCanvasSize();
}

} // namespace orv
