// CEditCommands: the history with its pane, the clipboard and the selection, as commands of the window.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

class CEditHost;

namespace orv {
class CEditMgr;
}

class CEditCommands final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};
    explicit CEditCommands(IViewerHost& host);

private:
    void TakeHistoryCommands();
    void TakeClipboardCommands();
    void TakeSelectionCommands();
    // A text gets pixels first, if the person wants that.
    void WithPixels(std::function<void()> run);
    // While the session is idle, no layer is being moved, and that holds.
    [[nodiscard]] Update When(std::function<bool()> holds = [] { return true; }) const;

    CEditHost& m_edit;
    orv::CEditMgr& m_session;
};
