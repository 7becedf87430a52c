// CToolHost: owns the tools that are in use, keeps them in step with the document, and has them finish in time.
#pragma once

#include "Common/ZozuDez/Session/IFilterCB.h"

#include <QObject>

#include <array>
#include <span>

namespace orv {

class CEditHistory;
class CEditedPicture;
class IEditMessages;

class CToolHost final
    : public QObject
    , public IFilterTools {
    Q_OBJECT

public:
    // `session` is only handed to the tools.
    CToolHost(CEditMgr& session, CEditedPicture& picture, CEditHistory& history, IEditMessages& messages,
        std::span<const ToolEntry> table);
    ~CToolHost() override;

    // The old one records what it has pending. It lives on until the next turn of the event loop, so a tool may ask
    // for its own removal.
    IEditTool* CreateTool(ToolFamily family, int kind) override;
    void RemoveTools();
    [[nodiscard]] IEditTool* GetTool(ToolFamily family) const override { return m_inUse[size_t(family)].pTool.get(); }
    [[nodiscard]] int GetToolKind(ToolFamily family) const { return m_inUse[size_t(family)].kind; }

    [[nodiscard]] bool HasPendingChange() const;
    void CommitPending();
    void CancelPending();
    bool UndoInTool();
    [[nodiscard]] bool HoldsDocument() const;

    // Drawing tools work on one layer; the second tells the person so.
    [[nodiscard]] bool MayDraw() const;
    void ExplainRefusal();

    // A step: the selected layer's image or mask is replaced by one of its size, in which `area` has been filled.
    bool ApplySmartFill(const CDIBPtr& result, const CDIBPtr& area);

Q_SIGNALS:
    void ToolChanged(orv::ToolFamily family); // the old one is still there, for the view to let go of

private:
    struct InUse {
        std::unique_ptr<IEditTool> pTool;
        int kind = NoTool;
    };

    bool AnyTool(const std::function<bool(IEditTool&)>& holds) const;
    void Tell(void (IEditTool::*news)());
    void OnDocumentChanged();

    CEditMgr& m_session;
    CEditedPicture& m_picture;
    CEditHistory& m_history;
    IEditMessages& m_messages;
    const std::span<const ToolEntry> m_table;
    std::array<InUse, 2> m_inUse;
    std::vector<std::unique_ptr<IEditTool>> m_removed;
    std::pair<uint64_t, bool> m_selected; // the layer, and whether it is its mask
    bool m_isCommitting = false;
};

} // namespace orv
