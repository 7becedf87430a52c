#include "Products/Mirell/Trees/CatalogMenus.h"

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Manage/IBrowser.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

// Owns what it put into the menu, its parent.
class CatalogMenuItems : public QObject {
public:
    static constexpr auto Name = "CatalogMenuItems"_L1;

    CatalogMenuItems(QMenu& menu, CatalogItemChosen onChosen, CatalogActionMade onMade)
        : QObject(&menu)
        , m_menu(menu)
        , m_onChosen(std::move(onChosen))
        , m_onMade(std::move(onMade))
    {
        setObjectName(Name);
    }
    ~CatalogMenuItems() override { m_port.Close(); }

    void Read(CDataManager& data, CatalogKind kind)
    {
        m_threads.Start(u"Catalog menu"_s, [this, port = m_port, &data, kind](auto&) {
            port.Post([this, branches = ReadBranches(data, kind)]() mutable {
                m_branches = std::move(branches);
                m_menu.insertActions(m_menu.actions().value(0), MakeActions(m_branches));
            });
        });
    }

private:
    QList<QAction*> MakeActions(const CatalogBranches& branches)
    {
        QList<QAction*> actions;
        for (const CatalogBranch& branch : branches)
            actions.append(branch.below.empty() ? MakeAction(branch.item) : MakeSubMenu(branch));
        return actions;
    }

    QAction* MakeAction(const CatalogTreeItem& item)
    {
        auto* action = new QAction(QString(item.name).replace(u'&', u"&&"_s), this);
        connect(action, &QAction::triggered, this, [this, item] { m_onChosen(item); });
        if (m_onMade)
            m_onMade(*action, item);
        return action;
    }

    // Filled when it opens: there may be thousands of keywords.
    QAction* MakeSubMenu(const CatalogBranch& branch)
    {
        QMenu* const menu = m_subMenus.emplace_back(std::make_unique<QMenu>()).get();
        menu->setTitle(QString(branch.item.name).replace(u'&', u"&&"_s));
        connect(
            menu, &QMenu::aboutToShow, this,
            [this, menu, &branch] {
                menu->addAction(MakeAction(branch.item));
                menu->addSeparator();
                menu->addActions(MakeActions(branch.below));
            },
            Qt::SingleShotConnection);
        return menu->menuAction();
    }

    QMenu& m_menu;
    const CatalogItemChosen m_onChosen;
    const CatalogActionMade m_onMade;
    CatalogBranches m_branches;
    std::vector<std::unique_ptr<QMenu>> m_subMenus;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};

} // namespace

void FillCatalogMenu(
    QMenu& menu, IBrowser& browser, CatalogKind kind, CatalogItemChosen onChosen, CatalogActionMade onMade)
{
    delete menu.findChild<QObject*>(CatalogMenuItems::Name, Qt::FindDirectChildrenOnly);
    (new CatalogMenuItems(menu, std::move(onChosen), std::move(onMade)))->Read(*browser.GetDataManager(), kind);
}
