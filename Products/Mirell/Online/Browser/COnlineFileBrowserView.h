// COnlineFileBrowserView: the online folders above those of this computer, and the ways from one to the other.
//
// Below stands a whole Manage window. Its menus are those of this view, and commands go to the half that has the
// keyboard; see IManagePart.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Online/Browser/IOnlineBrowseView.h"

#include <QWidget>

class CLocalHeaderBar;
class COnlineBrowser;
class IManageHost;
class QSplitter;

class COnlineFileBrowserView final
    : public QWidget
    , public IOnlineBrowseView
    , private CommandTarget {
    Q_OBJECT

public:
    COnlineFileBrowserView(CModeFrameWnd& frame, COnlineAccountInfo& account);
    ~COnlineFileBrowserView() override;

    QWidget* Widget() override { return this; }
    CommandTarget& Commands() override { return *this; }
    QList<QAction*> GetMenus() override;
    std::vector<IBrowser*> GetBrowsers() override;
    void TakeOver(const ModeHandOver& handOver) override;
    void SwitchTo(AppMode mode) override;

private:
    void TakeCommands();
    void Upload();

    COnlineAccountInfo& m_account;
    CModeFrameWnd* m_localFrame; // this widget's, like the other parts
    IManageHost& m_local;
    COnlineBrowser* m_online;
    QSplitter* m_splitter;
    CLocalHeaderBar* m_header;
    bool m_hasStarted = false;
};
