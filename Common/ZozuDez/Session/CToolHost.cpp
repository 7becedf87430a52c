#include "Common/ZozuDez/Session/CToolHost.h"

#include "Common/PImage/Convert.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"

#include <QScopedValueRollback>

namespace orv {

CToolHost::CToolHost(CEditMgr& session, CEditedPicture& picture, CEditHistory& history, IEditMessages& messages,
    std::span<const ToolEntry> table)
    : m_session(session)
    , m_picture(picture)
    , m_history(history)
    , m_messages(messages)
    , m_table(table)
{
    connect(&picture.Document(), &CEMMultiLayerManager::Changed, this, &CToolHost::OnDocumentChanged);
    connect(&history, &CEditHistory::StepRecorded, this, [this] { Tell(&IEditTool::OnImageChanged); });
    connect(&history, &CEditHistory::Moved, this, [this] { Tell(&IEditTool::OnImageChanged); });
}

CToolHost::~CToolHost()
{
    m_picture.Document().disconnect(this); // a tool that goes may take a stroke back
}

IEditTool* CToolHost::CreateTool(ToolFamily family, int kind)
{
    CommitPending();
    InUse& inUse = m_inUse[size_t(family)];
    if (inUse.pTool) {
        m_removed.push_back(std::exchange(inUse, {}).pTool);
        QMetaObject::invokeMethod(
            this, [this] { m_removed.clear(); }, Qt::QueuedConnection);
        m_picture.Document().DiscardRestoredArchives();
    } else if (kind == NoTool)
        return nullptr;
    const auto entry
        = std::ranges::find_if(m_table, [&](const ToolEntry& one) { return one.family == family && one.kind == kind; });
    if (entry != m_table.end())
        inUse = {entry->create(m_session), kind};
    Q_EMIT ToolChanged(family);
    return GetTool(family);
}

void CToolHost::RemoveTools()
{
    CreateTool(ToolFamily::View, NoTool);
    CreateTool(ToolFamily::Drawing, NoTool);
}

bool CToolHost::AnyTool(const std::function<bool(IEditTool&)>& holds) const
{
    return std::ranges::any_of(m_inUse, [&](const InUse& inUse) { return inUse.pTool && holds(*inUse.pTool); });
}

void CToolHost::Tell(void (IEditTool::*news)())
{
    for (const InUse& inUse : m_inUse)
        if (inUse.pTool)
            (*inUse.pTool.*news)();
}

bool CToolHost::HasPendingChange() const
{
    return AnyTool(&IEditTool::HasPendingChange);
}

void CToolHost::CommitPending()
{
    if (m_isCommitting) // the tool's own step asks too
        return;
    const QScopedValueRollback committing(m_isCommitting, true);
    for (const InUse& inUse : m_inUse)
        if (inUse.pTool && inUse.pTool->HasPendingChange())
            inUse.pTool->Commit();
}

void CToolHost::CancelPending()
{
    Tell(&IEditTool::Cancel);
}

bool CToolHost::UndoInTool()
{
    return AnyTool(&IEditTool::UndoOwnStep);
}

bool CToolHost::HoldsDocument() const
{
    return AnyTool(&IEditTool::HoldsDocument);
}

void CToolHost::OnDocumentChanged()
{
    const CEMMultiLayerManager& document = m_picture.Document();
    const std::optional<CEMLayer> layer = document.GetSelectedLayer();
    const std::pair selected(layer ? layer->GetId() : 0, document.GetEditTarget() == EditTarget::Mask);
    // Not in the middle of the command that selects: what the tool then does would become a part of its step.
    if (std::exchange(m_selected, selected) != selected)
        QMetaObject::invokeMethod(
            this, [this] { Tell(&IEditTool::OnLayerChanged); }, Qt::QueuedConnection);
}

bool CToolHost::MayDraw() const
{
    return m_picture.Document().GetSelectedLayerCount() == 1;
}

void CToolHost::ExplainRefusal()
{
    m_messages.ShowError(Str(45370, "Drawing tools work on one layer at a time."));
}

bool CToolHost::ApplySmartFill(const CDIBPtr& result, const CDIBPtr& area)
{
    const EditState state = m_picture.GetState();
    const CDIBPtr before = state.GetTargetPixels().GetVersion();
    if (!before || !before->IsSameSize(result))
        return false;
    CUndoRedoParamChangeDIB record(Str(28102, "Smart fill"), state.document.GetSelectedLayerIndex());
    record.target = state.GetTarget();
    record.area = before->GetRect();
    record.imageSize = before->GetSize();
    record.fillArea = area ? IP_ConvertPixelFormat(area, FormatGray8) : area;
    return m_history.Record(record, [&] {
        const CDIBPtr pixels = IP_ConvertPixelFormat(result, before->GetPixelFormat());
        if (pixels)
            m_picture.Document().SetLayerImage(pixels, record.layer, record.target, false);
        return bool(pixels);
    });
}

} // namespace orv
