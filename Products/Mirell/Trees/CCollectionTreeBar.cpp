#include "Products/Mirell/Trees/CCollectionTreeBar.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Trees/CCollectionTreeCtrl.h"
#include "Products/Mirell/Trees/CTreeFindEdit.h"

#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_stateName = "Collections"_L1;

} // namespace

CCollectionTreeBar::CCollectionTreeBar(IBrowser& browser)
    : CMirellDockingControlBar(23401, Id, browser.GetFrameWnd())
    , m_browser(browser)
{
    browser.Attach(this);
}

CCollectionTreeBar::~CCollectionTreeBar()
{
    m_browser.Detach(this);
    if (m_tree)
        m_tree->GetState().Save(m_browser.GetSectionKey(), s_stateName);
}

void CCollectionTreeBar::OnFirstShow()
{
    auto* content = new QWidget;
    m_tree = new CCollectionTreeCtrl(m_browser, content);
    m_tree->RestoreState(TreeState::Load(m_browser.GetSectionKey(), s_stateName));

    auto* find = new CTreeFindEdit(*m_tree, orv::Str(25264));
    connect(find, &QLineEdit::returnPressed, m_tree, &CBaseTreeCtrl::ChooseCurrent);

    QToolButton* add = IconButton(u"plus-lg"_s, orv::Str(23403));
    auto* menu = new QMenu(add);
    for (const int command : {23406, 23407, 23405})
        menu->addAction(
            CommandName(command, NameStyle::Mnemonic), this, [=, this] { m_tree->OnCmdMsg(command, nullptr); });
    connect(add, &QToolButton::clicked, this, [=] { menu->popup(add->mapToGlobal(add->rect().bottomLeft())); });

    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    auto* row = new QHBoxLayout;
    row->setContentsMargins(8, 6, 8, 6);
    row->setSpacing(4);
    row->addWidget(find);
    row->addWidget(add);
    column->addLayout(row);
    column->addWidget(m_tree);
    content->setFocusProxy(m_tree);
    setWidget(content);
}

void CCollectionTreeBar::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (m_tree && notification && notification->code == orv::Notification::CollectionsRefresh)
        m_tree->Refresh();
}
