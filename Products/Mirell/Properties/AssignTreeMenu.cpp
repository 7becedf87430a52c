#include "Products/Mirell/Properties/AssignTreeMenu.h"

#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/CPropsAssignTree.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/CCategoryCreateDlg.h"
#include "Products/Mirell/Trees/CCollectionCreateDlg.h"

#include <QMenu>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

// One visit to the catalog: it is read when the menu's command runs, so that names and places are those of now.
class CItemChange {
public:
    CItemChange(IBrowser& browser, QWidget& owner, CatalogKind kind, int64_t id)
        : m_browser(browser)
        , m_owner(owner)
        , m_kind(kind)
    {
        Run([&](CDataManager& data) {
            m_branches = ReadBranches(data, kind);
            return true;
        });
        m_way = GetWayTo(m_branches, id);
    }

    void Create()
    {
        const auto make = [this](const CItemNameDlg& dialog) {
            Change([item = dialog.GetItem(), parent = dialog.GetParentId()](
                       CDataManager& data) mutable { return CreateCatalogItem(data, item, parent); });
        };
        if (m_kind == CatalogKind::Collection) {
            CCollectionCreateDlg dialog(&m_owner, m_branches, 0, m_way.empty() ? 0 : m_way.back().id);
            if (dialog.exec() == QDialog::Accepted)
                make(dialog);
        } else {
            CCategoryCreateDlg dialog(
                &m_owner, m_kind, m_branches, m_way.empty() ? CatalogTreeItem{m_kind} : m_way.back());
            if (dialog.exec() == QDialog::Accepted)
                make(dialog);
        }
    }

    void Rename()
    {
        if (m_way.empty())
            return;
        const int64_t parent = m_way.size() > 1 ? m_way[m_way.size() - 2].id : 0;
        CItemNameDlg dialog(&m_owner, Str(126007, "Rename"), Str(126007, "Rename"), m_branches, m_way.back(), parent);
        if (dialog.exec() == QDialog::Accepted && dialog.GetItem().name != m_way.back().name)
            Change([item = m_way.back(), name = dialog.GetItem().name](
                       CDataManager& data) { return RenameCatalogItem(data, item, name); });
    }

    void Delete()
    {
        if (m_way.empty())
            return;
        const CatalogTreeItem& item = m_way.back();
        if (!item.CanBeDeleted()) {
            MirellMessageBox(&m_owner, Str(124005, "The catalog didn't take the change."));
            return;
        }
        const bool isParent = !GetChildren(m_branches, item.id).empty();
        const int question = isParent ? TextId(124012, "Delete “%1” and everything below it?")
                                      : TextId(124011, "Delete “%1”? The pictures stay where they are.");
        if (MirellMessageBox(&m_owner, Str(question).arg(item.name), MessageButtons::OkCancel, MessageIcon::Question,
                {.action = Str(124013, "Delete"), .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok)
            Change([item](CDataManager& data) { return DeleteCatalogItem(data, item); });
    }

private:
    bool Run(const std::function<bool(CDataManager&)>& work)
    {
        return CMirellMarqueeProgressDialog::Run(&m_owner,
                   {.title = Str(22364, "Organise"),
                       .work = [&](MP_Callbacks&) { return work(*m_browser.GetDataManager()); },
                       .canCancel = false})
            == ORV_ProgressMarqueeResult::Succeeded;
    }

    void Change(const std::function<bool(CDataManager&)>& change)
    {
        const bool done = Run(change);
        m_kind == CatalogKind::Collection ? m_browser.NotifyCollectionsRefresh() : m_browser.NotifyCategoriesRefresh();
        if (!done)
            MirellMessageBox(&m_owner, Str(124005, "The catalog didn't take the change."));
    }

    IBrowser& m_browser;
    QWidget& m_owner;
    const CatalogKind m_kind;
    CatalogBranches m_branches;
    std::vector<CatalogTreeItem> m_way; // to the item, which is the last
};

} // namespace

void ShowAssignTreeMenu(IBrowser& browser, CPropsAssignTree& tree, CatalogKind kind, int64_t id, QPoint globalPosition)
{
    const int create = kind == CatalogKind::Category ? TextId(46624, "New category…")
        : kind == CatalogKind::Keyword               ? TextId(124004, "New keyword…")
                                                     : TextId(59151, "New collection…");
    QMenu menu;
    const QAction* const add = menu.addAction(Str(create));
    QAction* const rename = menu.addAction(Str(59152, "Rename…"));
    QAction* const remove = menu.addAction(Str(59153, "Delete…"));
    rename->setEnabled(id != 0);
    remove->setEnabled(id != 0);
    menu.addSeparator();
    menu.addAction(Str(59154, "Expand all"), &tree, &QTreeWidget::expandAll);
    menu.addAction(Str(59155, "Collapse all"), &tree, &QTreeWidget::collapseAll);
    const QAction* const chosen = menu.exec(globalPosition);
    if (chosen && chosen == add)
        CItemChange(browser, *tree.window(), kind, id).Create();
    else if (chosen && chosen == rename)
        CItemChange(browser, *tree.window(), kind, id).Rename();
    else if (chosen && chosen == remove)
        CItemChange(browser, *tree.window(), kind, id).Delete();
}
