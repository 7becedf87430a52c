#include "Products/Mirell/Online/Browser/COnlineFolderTreeBar.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Online/Browser/COnlineFolderTree.h"
#include "Products/Mirell/Online/Commands.h"
#include "Products/Mirell/Online/Frame/COnlineFrameWnd.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"

#include <QHBoxLayout>
#include <QPushButton>
#include <QStackedWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::COnlineOptions;
using orv::Str;

COnlineFolderTreeBar::COnlineFolderTreeBar(IBrowser& browser)
    : CFolderTreeBar(browser, Cmd::OnlinePane, u"OnlineFolders"_s)
{
}

CFolderTreeCtrl* COnlineFolderTreeBar::MakeTree()
{
    m_folders = new COnlineFolderTree(*GetBrowser().GetDataManager(), *GetBrowser().GetOptions(), nullptr);
    return new CFolderTreeCtrl(GetBrowser(), m_folders, this);
}

void COnlineFolderTreeBar::OnFirstShow()
{
    CFolderTreeBar::OnFirstShow();
    QPushButton* const signIn = PushButton(Str(22947, "&Sign in"));
    connect(signIn, &QPushButton::clicked, this, [this] { COnlineFrameWnd::SignIn(*GetBrowser().GetFrameWnd()); });

    auto* const foot = new QWidget;
    auto* const row = new QHBoxLayout(foot);
    row->setContentsMargins(Look::PaneMargin, 0, Look::PaneMargin, Look::Step);
    m_userName = Note({});
    QPushButton* const signOut = PushButton(Str(295624, "Sign out"));
    connect(signOut, &QPushButton::clicked, this, [this] { COnlineFrameWnd::SignOut(window()); });
    row->addWidget(m_userName, 1);
    row->addWidget(signOut);
    auto* const folders = new QWidget;
    auto* const column = new QVBoxLayout(folders);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(GetTreeCtrl(), 1);
    column->addWidget(foot);

    m_pages = new QStackedWidget;
    m_pages->addWidget(EmptyState(
        u"cloud"_s, Str(21704, "Online folders"), Str(22948, "Store and share your pictures online"), signIn));
    m_pages->addWidget(folders);
    setWidget(m_pages);

    // The storage has a folder at the top as long as somebody is signed in.
    for (const auto changed : {&QAbstractItemModel::rowsInserted, &QAbstractItemModel::rowsRemoved})
        connect(m_folders, changed, this, &COnlineFolderTreeBar::ShowWhoIsSignedIn);
    ShowWhoIsSignedIn();
}

void COnlineFolderTreeBar::ShowWhoIsSignedIn()
{
    const COnlineModel* const model = COnlineModel::Get();
    m_pages->setCurrentIndex(model ? 1 : 0);
    if (!model)
        return;
    m_userName->setText(GetBrowser().GetOptions()->Get<COnlineOptions>()->lastUserName);
    const auto showStates = &COnlineFolderTree::ShowStates;
    connect(model, &COnlineModel::ItemsChanged, m_folders, showStates, Qt::UniqueConnection);
    connect(model, &COnlineModel::SyncListChanged, m_folders, showStates, Qt::UniqueConnection);
}
