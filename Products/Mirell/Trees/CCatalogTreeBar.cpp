#include "Products/Mirell/Trees/CCatalogTreeBar.h"

#include "Common/ThemeLib/Widgets.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CTreeFindEdit.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/CBaseCategoryTreeCtrl.h"

#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

CCatalogTreeBar::CCatalogTreeBar(IBrowser& browser, int controlId, QString stateName)
    : CMirellDockingControlBar(controlId, browser.GetFrameWnd())
    , m_browser(browser)
    , m_stateName(std::move(stateName))
{
    browser.Attach(this);
}

CCatalogTreeBar::~CCatalogTreeBar()
{
    m_browser.Detach(this);
    if (const auto state = m_find ? m_find->GetUnfilteredState() : std::nullopt)
        state->Save(m_browser.GetSectionKey(), m_stateName);
}

bool CCatalogTreeBar::SetContent(const Content& content)
{
    CBaseCategoryTreeCtrl* const tree = content.tree;
    m_find = new CTreeFindEdit(*tree, content.findPrompt);
    connect(m_find, &QLineEdit::returnPressed, tree, &CBaseTreeCtrl::ChooseCurrent);
    connect(tree, &CBaseCategoryTreeCtrl::AboutToReveal, m_find, &CTreeFindEdit::LetThrough);

    QToolButton* add = IconButton(u"plus-lg"_s, content.newTip);
    auto* menu = new QMenu(add);
    for (const int command : content.newCommands)
        menu->addAction(CommandName(command, NameStyle::Mnemonic), this, [=] { tree->OnCmdMsg(command, nullptr); });
    connect(add, &QToolButton::clicked, this, [=] { menu->popup(add->mapToGlobal(add->rect().bottomLeft())); });

    auto* all = new QWidget;
    auto* column = new QVBoxLayout(all);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    auto* row = new QHBoxLayout;
    column->addLayout(row);
    row->setContentsMargins(8, 6, 8, 6);
    row->setSpacing(4);
    row->addWidget(m_find);
    row->addWidget(add);
    column->addWidget(tree);
    all->setFocusProxy(tree);
    setWidget(all);
    setTabOrder(add, m_find); // Shift+Tab leads from the tree to the field
    setTabOrder(m_find, tree);

    const TreeState state = TreeState::Load(m_browser.GetSectionKey(), m_stateName);
    tree->RestoreState(state);
    return !state.topItem.isEmpty();
}
