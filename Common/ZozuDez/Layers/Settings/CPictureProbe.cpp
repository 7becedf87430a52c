#include "Common/ZozuDez/Layers/Settings/CPictureProbe.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"

using namespace Qt::StringLiterals;

namespace orv {

CPictureProbe::CPictureProbe(CEditMgr& session, Kind kind, const QString& tip)
    : m_kind(kind)
    , m_pTools(&session.Tools())
{
    setIcon(ThemeIcon(kind == Kind::Drag ? u"arrows-expand"_s : u"eyedropper"_s));
    setIconSize({16, 16});
    setFixedSize(Look::ControlHeight, Look::ControlHeight);
    setToolTip(tip);
    setAccessibleName(tip);
    setFocusPolicy(Qt::TabFocus);
    setCheckable(true);
    connect(this, &QToolButton::toggled, this, [this](bool isOn) { isOn ? Start() : Stop(); });
    connect(m_pTools, &CToolHost::ToolChanged, this, [this] {
        if (m_pTool && m_pTool != m_pTools->GetTool(ToolFamily::View))
            setChecked(false);
    });
}

CPictureProbe::~CPictureProbe()
{
    Stop();
}

void CPictureProbe::hideEvent(QHideEvent* /*event*/)
{
    setChecked(false);
}

void CPictureProbe::Start()
{
    m_pTools->CreateTool(ToolFamily::Drawing, NoTool); // it would take the clicks
    IEditTool* tool = m_pTools->CreateTool(ToolFamily::View, m_kind == Kind::Drag ? DragTool : ColorSelectTool);
    if (auto* drag = dynamic_cast<CDragTool*>(tool)) {
        m_pTool = drag;
        drag->Sampler().samplesBackground = false;
        drag->SetDragThreshold(1);
        drag->SetCursor(Qt::SizeVerCursor);
        connect(drag, &CDragTool::Reported, this, &CPictureProbe::OnDragEvent);
        connect(drag, &CDragTool::PointerLeft, this, [this] { Q_EMIT Hovered({}); });
    } else if (auto* picker = dynamic_cast<CColorSelectTool*>(tool)) {
        m_pTool = picker;
        picker->Sampler().samplesBackground = false;
        picker->SetMode(CColorSelectTool::Colour + int(m_kind));
        connect(picker, &CColorSelectTool::ColourPicked, this, &CPictureProbe::Picked);
        connect(picker, &CColorSelectTool::PickEnded, this, &CPictureProbe::Ended);
    } else
        setChecked(false);
}

void CPictureProbe::Stop()
{
    CEditViewTool* tool = std::exchange(m_pTool, nullptr);
    if (!tool)
        return;
    tool->disconnect(this);
    if (m_pTools && m_pTools->GetTool(ToolFamily::View) == tool)
        m_pTools->CreateTool(ToolFamily::View, NoTool);
}

void CPictureProbe::OnDragEvent(const DragToolEvent& event)
{
    auto& tool = static_cast<CDragTool&>(*m_pTool);
    switch (event.kind) {
    case DragToolEvent::DragStarted:
        if (const QColor colour = tool.SampleAt(event.start); (m_isHolding = colour.isValid()))
            Q_EMIT Picked(colour);
        [[fallthrough]];
    case DragToolEvent::DragMoved:
        if (m_isHolding)
            Q_EMIT Dragged(event.start.y() - event.current.y());
        break;
    case DragToolEvent::DragEnded:
        if (std::exchange(m_isHolding, false))
            Q_EMIT Ended();
        [[fallthrough]];
    case DragToolEvent::Hovered:
        tool.SetColor(tool.SampleAt(event.current));
        Q_EMIT Hovered(tool.SampleAt(event.current));
        break;
    default:
        break;
    }
}

} // namespace orv
