// CFolderTreeCtrl: a tree of folders that browses what is chosen in it, and follows what the window shows.
//
// While it has the keyboard, the commands for files mean its folder.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Controls/CBaseTreeCtrl.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/Places/CFolderTree.h"
#include "Products/Mirell/Shell/COptionsWatch.h"

class IBrowser;

class CFolderTreeCtrl
    : public CBaseTreeCtrl
    , public CommandTarget {
    Q_OBJECT

public:
    CFolderTreeCtrl(IBrowser& browser, CFolderTree* tree, QWidget* parent); // takes the tree over
    ~CFolderTreeCtrl() override;

    [[nodiscard]] DirEntryRefCountPtr GetTargetFolder() const; // none for a favourite that leads nowhere
    [[nodiscard]] CDirRefTable GetSelectedFolders() const;
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;

protected:
    [[nodiscard]] IBrowser& GetBrowser() const { return m_browser; }
    [[nodiscard]] CFolderTree& GetTree() const { return *m_tree; }
    [[nodiscard]] QModelIndex GetChosenIndex() const; // the target, when it is selected or has its menu open
    void ShowContextMenu(QPoint globalPosition) override;
    [[nodiscard]] virtual QString GetMenuList() const { return QStringLiteral("OnTreeFolder"); }
    QMimeData* MakeMimeData(const QModelIndexList& items) const override;
    Qt::DropAction ChooseDropAction(const QMimeData& data, const QModelIndex& target, Qt::DropActions possible,
        Qt::KeyboardModifiers modifiers) const override;
    void Drop(const QMimeData& data, const QModelIndex& target, Qt::DropAction action) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    void TakeCommands();
    void ApplyOptions();
    void KeepPlace();
    void FollowFilter();
    void SelectFrom(const CDirRefTable& folders, int first);
    [[nodiscard]] bool Can(const QModelIndex& index, bool EntryCapabilities::*can) const;
    [[nodiscard]] bool CanDelete(const QModelIndex& index) const;
    void CreateFolderBelow(const DirEntryRefCountPtr& parent);
    void EditName(const DirEntryRefCountPtr& folder);
    void RenameFolder(const DirEntryRefCountPtr& folder, const QString& name);

    IBrowser& m_browser;
    CFolderTree* m_tree;
    COptionsWatch m_optionsWatch{m_browser, [this] { ApplyOptions(); }};
    bool m_hasMenu = false;
    DirEntryRefCountPtr m_deleted, m_deletedFrom; // the latter: until somebody has chosen it
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // make folders
};
