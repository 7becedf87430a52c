// CBaseCategoryTreeCtrl: base of the controls for trees of the catalog. People make, name, move, merge and delete their
// items in it, and drop pictures onto them. The commands stand in CategoryTreeCommands.cpp.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Controls/CBaseTreeCtrl.h"
#include "Products/Mirell/Shell/COptionsWatch.h"
#include "Products/Mirell/Trees/CBaseCategoryTree.h"

#include <QTimer>

class CCatalogRowDelegate;
class IBrowser;

class CBaseCategoryTreeCtrl
    : public CBaseTreeCtrl
    , public CommandTarget {
    Q_OBJECT

public:
    // Takes the tree over.
    CBaseCategoryTreeCtrl(IBrowser& browser, CBaseCategoryTree* tree, CBaseCategoryTree::Reader read, QWidget* parent);
    ~CBaseCategoryTreeCtrl() override;

    void Refresh();                            // many calls while the catalog is being read become one more reading
    void WhenRead(std::function<void()> call); // at once, unless a reading is on its way
    [[nodiscard]] CatalogTreeItem GetTarget() const { return m_tree->GetItem(GetTargetIndex()); }

    enum class Transfer { Move, Copy };
    // Puts it below the item in this row. Where its name is taken there, people may merge the two.
    void Place(const CatalogTreeItem& item, const QModelIndex& target, Transfer transfer);

Q_SIGNALS:
    void AboutToReveal(const QString& name); // of an item that was made or moved: it must not be hidden

protected:
    [[nodiscard]] IBrowser& GetBrowser() const { return m_browser; }
    [[nodiscard]] CBaseCategoryTree& Tree() const { return *m_tree; }

    virtual void ApplyOptions(); // also when they were changed

    // Shows in the window what is chosen here, and here what the window shows.
    virtual void ShowChosen() = 0;
    virtual void FollowFilter() = 0;
    void SelectRows(const QModelIndexList& rows);
    void Reveal(const CatalogTreeItem& item); // it becomes the current one
    void ShowMenu(const char* list, QPoint globalPosition);

    // Whether the item comes to stand at the top when it is put into this row; an invalid one is the room below all.
    [[nodiscard]] virtual bool IsTopOf(const CatalogTreeItem& item, const QModelIndex& target) const = 0;
    virtual void RenameItem(const CatalogTreeItem& item, const QString& name);
    virtual void DeleteTarget();
    [[nodiscard]] CDirRefTable GetSelectedPictures() const;

    // Runs on a worker, and tells when the catalog refused. `then` finds the tree up to date.
    void Change(std::function<bool(CDataManager&)> change, std::function<void()> then = {});
    // The same for a new item, which becomes the current one. `fill` gets it with its id.
    void Create(const CatalogTreeItem& item, int64_t parentId,
        std::function<bool(CDataManager&, const CatalogTreeItem&)> fill = {},
        std::function<void(const CatalogTreeItem&)> then = {});

    [[nodiscard]] bool ChoosesOnRelease() const override { return true; }
    void mousePressEvent(QMouseEvent* event) override;
    void startDrag(Qt::DropActions actions) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    QMimeData* MakeMimeData(const QModelIndexList& items) const override;
    Qt::DropAction ChooseDropAction(const QMimeData& data, const QModelIndex& target, Qt::DropActions possible,
        Qt::KeyboardModifiers modifiers) const override;
    void Drop(const QMimeData& data, const QModelIndex& target, Qt::DropAction action) override;

private:
    void TakeItemCommands();
    void TakeClipboardCommands();
    [[nodiscard]] bool CanPlace(const CatalogTreeItem& item, const QModelIndex& target, Transfer transfer) const;
    [[nodiscard]] bool HoldsOnlyFolders(const QMimeData& data) const;
    void ShowAgain();
    void MergeTarget();
    void Merge(const CatalogTreeItem& source, const CatalogTreeItem& target);

    IBrowser& m_browser;
    CBaseCategoryTree* m_tree;
    const CBaseCategoryTree::Reader m_read;
    CCatalogRowDelegate* m_rows = nullptr;
    COptionsWatch m_optionsWatch{m_browser, [this] { ApplyOptions(); }};
    bool m_isReading = false, m_readsAgain = false;
    QTimer m_retry;               // of a reading that wasn't whole
    int m_drags = 0;              // that came in; only the last one counts
    bool m_dragsExcluded = false; // files that are kept out of the catalog
    std::vector<std::function<void()>> m_whenRead;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // read and change the catalog
};
