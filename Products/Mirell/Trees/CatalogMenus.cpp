#include "Products/Mirell/Trees/CatalogMenus.h"

#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CatalogItems/AssignmentJob.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CCategoryTreeChooserDlg.h"

#include <QMenu>
#include <QPointer>

#include <span>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr size_t LongestMenu = 22;   // with its commands it fits a small screen
constexpr int MostForTicks = 10'000; // pictures: the menu is to be there when it opens

QString Escaped(QString name)
{
    return name.replace(u'&', u"&&"_s);
}

// What a menu lists. It outlives the menu: a context menu is gone when "Find…" has its turn.
struct MenuContent {
    CatalogItemChosen onChosen;
    CatalogActionMade onMade;
    std::optional<CatalogBranches> branches = {}; // once they are read
    std::function<void(const MenuContent&)> whenRead = {};
};

void ChooseByName(QWidget* owner, const QString& title, const MenuContent& content)
{
    CCategoryTreeChooserDlg chooser(
        owner, title, Str(125002, "Choose"), *content.branches, [&](const CatalogTreeItem& item) {
            QAction entry;
            if (content.onMade)
                content.onMade(entry, item);
            return entry.isEnabled();
        });
    if (chooser.exec() == QDialog::Accepted)
        content.onChosen(chooser.GetItem());
}

// Owns what it put into the menu, its parent.
class CatalogMenuItems : public QObject {
public:
    using Reader = std::function<CatalogBranches(CDataManager&)>; // on a worker

    static void Fill(QMenu& menu, IBrowser& browser, Reader read, CatalogItemChosen onChosen, CatalogActionMade onMade)
    {
        constexpr auto name = "CatalogMenuItems"_L1;
        delete menu.findChild<QObject*>(name, Qt::FindDirectChildrenOnly);
        CModeFrameWnd& frame = *browser.GetFrameWnd();
        const auto content = std::make_shared<MenuContent>(std::move(onChosen), std::move(onMade));
        const QPointer items = new CatalogMenuItems(menu, frame, content);
        items->setObjectName(name);
        // The window's worker: a menu that closes must not wait for it.
        frame.Workers().Start(u"Catalog menu"_s, [=, port = frame.Port(), data = browser.GetDataManager()](auto&) {
            port.Post([items, content, branches = read(*data)]() mutable {
                content->branches = std::move(branches);
                if (items)
                    items->m_menu.insertActions(items->m_end, items->MakeActions(*content->branches));
                if (content->whenRead)
                    content->whenRead(*content);
            });
        });
    }

private:
    using Branches = std::span<const CatalogBranch>;

    CatalogMenuItems(QMenu& menu, CModeFrameWnd& frame, std::shared_ptr<MenuContent> content)
        : QObject(&menu)
        , m_menu(menu)
        , m_end(menu.actions().value(0))
        , m_content(std::move(content))
    {
        auto* find = new QAction(ThemeIcon(u"search"_s), Str(126010, "Find…"), this);
        menu.insertAction(m_end, find);
        connect(find, &QAction::triggered, this, [this, &frame] {
            frame.Port().Post([&frame, title = m_menu.title().remove(u'&'), content = m_content] {
                const auto choose = [&frame, title](const MenuContent& read) { ChooseByName(&frame, title, read); };
                if (content->branches)
                    choose(*content);
                else
                    content->whenRead = choose;
            });
        });
    }

    QList<QAction*> MakeActions(Branches branches)
    {
        QList<QAction*> actions;
        if (branches.size() <= LongestMenu) {
            for (const CatalogBranch& branch : branches)
                actions.append(branch.below.empty() ? MakeAction(branch.item)
                                                    : MakeSubMenu(branch.item.name, branch.below, &branch.item));
            return actions;
        }
        size_t room = LongestMenu; // of one sub-menu, with those below it
        while (room * LongestMenu < branches.size())
            room *= LongestMenu;
        const size_t parts = (branches.size() + room - 1) / room;
        for (size_t part = 0; part < parts; ++part) {
            const size_t first = branches.size() * part / parts, end = branches.size() * (part + 1) / parts;
            actions.append(MakeSubMenu(u"%1 – %2"_s.arg(branches[first].item.name, branches[end - 1].item.name),
                branches.subspan(first, end - first)));
        }
        return actions;
    }

    QAction* MakeAction(const CatalogTreeItem& item)
    {
        auto* action = new QAction(Escaped(item.name), this);
        connect(action, &QAction::triggered, this, [this, item] { m_content->onChosen(item); });
        if (m_content->onMade)
            m_content->onMade(*action, item);
        return action;
    }

    // Filled when it opens: there may be thousands of keywords.
    QAction* MakeSubMenu(const QString& title, Branches branches, const CatalogTreeItem* head = nullptr)
    {
        QMenu* const menu = m_subMenus.emplace_back(std::make_unique<QMenu>()).get();
        menu->setTitle(Escaped(title));
        menu->addAction(menu->title()); // the window hides sub-menus that are empty
        connect(
            menu, &QMenu::aboutToShow, this,
            [this, menu, branches, head] {
                menu->clear();
                if (head) {
                    menu->addAction(MakeAction(*head));
                    menu->addSeparator();
                }
                menu->addActions(MakeActions(branches));
            },
            Qt::SingleShotConnection);
        return menu->menuAction();
    }

    QMenu& m_menu;
    const QPointer<QAction> m_end; // the first of the menu's own
    const std::shared_ptr<MenuContent> m_content;
    std::vector<std::unique_ptr<QMenu>> m_subMenus;
};

} // namespace

void FillCatalogMenu(
    QMenu& menu, IBrowser& browser, CatalogKind kind, CatalogItemChosen onChosen, CatalogActionMade onMade)
{
    CatalogMenuItems::Fill(
        menu, browser, [kind](CDataManager& data) { return ReadBranches(data, kind); }, std::move(onChosen),
        std::move(onMade));
}

void FillAssignmentMenu(QMenu& menu, IBrowser& browser, CatalogKind kind, const CDirRefTable& pictures)
{
    struct Facts { // the worker's until the items are made
        std::set<int64_t> shared;
        bool onlyFolders = false;
    };
    const auto facts = std::make_shared<Facts>();
    CatalogMenuItems::Fill(
        menu, browser,
        [=](CDataManager& data) {
            if (pictures.GetCount() <= MostForTicks) {
                AssignmentJob job{.item = {}, .entries = pictures};
                job.ResolveEntries();
                facts->onlyFolders
                    = std::ranges::all_of(job.entries, [](const auto& each) { return each->IsFolder(); });
                if (!job.HasFolders())
                    facts->shared = GetSharedCatalogItems(data, kind, job.entries);
            }
            return ReadBranches(data, kind);
        },
        [=, &browser](const CatalogTreeItem& item) {
            ChangeAssignment(
                browser, item, pictures, facts->shared.contains(item.id) ? Assignment::Take : Assignment::Give);
        },
        [facts, hasPictures = !pictures.IsEmpty()](QAction& action, const CatalogTreeItem& item) {
            action.setEnabled(hasPictures && (item.TakesPictures() || (item.IsSet() && facts->onlyFolders)));
            action.setCheckable(facts->shared.contains(item.id));
            action.setChecked(action.isCheckable());
        });
}
