// CModeFrameWnd: base of the windows of all modes (Manage, Media, View, Online, People, Dashboard).
//
// The frame has no title bar of the desktop: its menu caption bar moves it, its edges resize it. A derived frame
// takes its commands in the constructor and builds bars and panes in CreateFrame, which Activate calls once.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/MessageTarget.h"
#include "Common/Utils/RegKey.h"
#include "Products/Mirell/Chrome/CHiddenPaneLayout.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Chrome/CPaneRoom.h"
#include "Products/Mirell/Chrome/IModeInterface.h"
#include "Products/Mirell/Chrome/PanePlace.h"

#include <QMainWindow>

class CAssociatedModes;
class CAutoHideBar;
class CMirellDockingControlBar;
class CMirellStatusBar;
class CMirellToolBar;

class CModeFrameWnd
    : public QMainWindow
    , public CommandTarget
    , public orv::MessageTarget
    , public IModeInterface {
    Q_OBJECT
public:
    // The frame never keeps its group alive.
    CModeFrameWnd(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options);
    ~CModeFrameWnd() override;

    [[nodiscard]] std::shared_ptr<CAssociatedModes> GetGroup() const { return m_group.lock(); }

    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return m_options; }
    CMirellModeToolBar* GetModeToolBar() override { return m_modeBar; }
    CMirellMenuCaptionBar* GetMenuCaptionBar() override { return m_captionBar; }
    void Activate() override;
    [[nodiscard]] bool IsActivated() const override { return m_activated; }

    CommandActions& Actions() { return m_actions; }
    CMirellStatusBar* StatusBar() { return m_statusBar; }
    [[nodiscard]] const orv::UiPort& Port() const { return m_port; } // for workers; closed when the frame goes
    // For small things that need the disk. They may outlive the frame, which they reach by its port alone.
    orv::CThreadStore& Workers() { return m_smallWork; }
    [[nodiscard]] CMirellDockingControlBar* Pane(int controlId) const { return m_panes.value(controlId); }
    [[nodiscard]] QList<CMirellDockingControlBar*> Panes() const { return m_panes.values(); }

    // The places of bars and panes as one value, and back. False when it is damaged: nothing has changed then.
    // A pane that is newer than the layout gets its usual place in it.
    [[nodiscard]] QByteArray SaveLayout() const;
    bool LoadLayout(const QByteArray& layout);
    void MakeRoomSoon(); // for the panes, once they and the window have their places
    void ForgetHiddenSides() { m_hiddenPanes.SetMemory({}); } // before another layout's panes are shown

    static inline std::function<void()> s_restartProgram = [] {}; // set by the program, which stands above
    static inline orv::CThreadStore* s_smallWork = nullptr;       // the program's, for what frames leave behind
    // What features add to the windows of all modes, once these are built.
    static inline std::vector<std::function<void(CModeFrameWnd&)>> s_additions;

protected:
    virtual void CreateFrame() = 0;

    // With the keys that people gave its commands, or will give them by ChooseKeys: kept below this key of the
    // settings.
    void FillMenuBar(int menu, const orv::RegKey& section);

    // Buttons in the caption bar that hide the panes of a side, and bring them back.
    void ShowSideButtons();
    void SetSideHidden(Qt::DockWidgetArea side, bool hidden) { m_hiddenPanes.SetHidden(side, hidden); }
    void SetAllPanesHidden(bool hidden);
    [[nodiscard]] bool AreAllPanesHidden() const;
    [[nodiscard]] bool IsHiddenWithItsSide(const CMirellDockingControlBar& pane) const;

    // The pane's number is also the command that shows and hides it.
    void AddPane(CMirellDockingControlBar* pane, PanePlace place);
    void AddPane(CMirellDockingControlBar* pane, Qt::DockWidgetArea side) { AddPane(pane, PanePlace{side}); }
    // A bar with these commands; 0 is a separator.
    CMirellToolBar* AddToolBar(int captionId, const std::vector<int>& commands);

    bool event(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override; // the edges
    void changeEvent(QEvent* event) override;

private:
    void FitPanesToText();
    void TakeThemeCommands();
    void TakeWebPageCommands();
    void Place(CMirellDockingControlBar* pane, PanePlace place);
    CAutoHideBar* AutoHideBar(const CMirellDockingControlBar* pane);

    std::weak_ptr<CAssociatedModes> m_group;
    orv::COptions* m_options;
    orv::UiPort m_port{this};
    CommandActions m_actions{this, this};
    CMirellMenuCaptionBar* m_captionBar;
    CMirellModeToolBar* m_modeBar;
    CMirellStatusBar* m_statusBar;
    QMap<int, CMirellDockingControlBar*> m_panes;
    std::vector<std::pair<CMirellDockingControlBar*, PanePlace>> m_usualPlaces;
    QMap<Qt::DockWidgetArea, CAutoHideBar*> m_autoHideBars;
    CHiddenPaneLayout m_hiddenPanes{*this};
    CPaneRoom m_paneRoom{*this};
    bool m_makesRoomSoon = false;
    orv::CThreadStore m_smallWork;
    bool m_activated = false;
    int m_textScale;           // of the widths that the panes have now
    bool m_edgeCursor = false; // the pointer shows that it stands on an edge
};
