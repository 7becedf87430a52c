// CDevelopDisplay: Develop's panes, the bar below the picture and the status bar, with the commands that go with them.
#pragma once

#include "Products/Mirell/Edit/CCanvasFeature.h"

class CDevelopMode;

namespace orv {
class CDevelopPage;
class CDevelopSession;
} // namespace orv

class CDevelopDisplay final : public CCanvasFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Develop};
    explicit CDevelopDisplay(IViewerHost& host);
    ~CDevelopDisplay() override;

    void OnOptionsUpdated(uint64_t changes) override;

private:
    void AddPanes();
    void AddPane(int command, const ViewerPanePlace& place, std::function<QWidget*()> make);
    void AddButtons();
    void TakeHistoryCommands();
    void TakeSettingsCommands();
    void ShowColours();
    void ShowStatus() override;

    CDevelopMode& m_mode;
    orv::CDevelopSession& m_session;
    orv::CDevelopPage* const m_pPage;
    std::vector<QPointer<QWidget>> m_contents; // of the panes: they go before the session
    std::vector<QWidget*> m_undoButtons;
    std::optional<QString> m_shownSpace;
};
