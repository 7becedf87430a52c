// CBaseCategoryTreeCtrl: base of the controls for trees of the catalog. People make, name, move and delete their items
// in it, and drop pictures onto them.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CBaseCategoryTree.h"
#include "Products/Mirell/Trees/CBaseTreeCtrl.h"

class IBrowser;

class CBaseCategoryTreeCtrl
    : public CBaseTreeCtrl
    , public CommandTarget {
    Q_OBJECT

public:
    CBaseCategoryTreeCtrl(IBrowser& browser, CBaseCategoryTree* tree, QWidget* parent); // takes the tree over
    ~CBaseCategoryTreeCtrl() override;

    void Refresh() { m_tree->Read(); }
    [[nodiscard]] CatalogTreeItem GetTarget() const { return m_tree->GetItem(GetTargetIndex()); }

protected:
    [[nodiscard]] IBrowser& GetBrowser() const { return m_browser; }

    // Shows in the window what is chosen here, and here what the window shows.
    virtual void ShowChosen() = 0;
    virtual void FollowFilter() = 0;
    void SelectRows(const QModelIndexList& rows);

    // The texts of the question for a name: at the top, and below the item in %1.
    struct NewItemTexts {
        int atTop, below;
    };
    void Create(CatalogTreeItem item, const CatalogTreeItem& parent, NewItemTexts texts);
    void DeleteTarget();

    // Whether the dragged item may stand at the top when it is dropped on this one.
    [[nodiscard]] virtual bool IsTopOf(const CatalogTreeItem& dragged, const CatalogTreeItem& target) const
    {
        return static_cast<void>(dragged), static_cast<void>(target), false;
    }

    void Assign(const CatalogTreeItem& item, const CDirRefTable& entries, Assignment what);

    // Runs on a worker, and tells when the catalog refused.
    void Change(std::function<bool(CDataManager&)> change, std::function<void()> then = {});

    [[nodiscard]] bool ChoosesOnRelease() const override { return true; }
    void startDrag(Qt::DropActions actions) override;
    QMimeData* MakeMimeData(const QModelIndexList& items) const override;
    Qt::DropAction ChooseDropAction(const QMimeData& data, const QModelIndex& target, Qt::DropActions possible,
        Qt::KeyboardModifiers modifiers) const override;
    void Drop(const QMimeData& data, const QModelIndex& target, Qt::DropAction action) override;

private:
    IBrowser& m_browser;
    CBaseCategoryTree* m_tree;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // change the catalog
};
