// CFolderTreeCtrl: a tree of folders that browses what is chosen in it, and follows what the window shows.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Trees/CBaseTreeCtrl.h"
#include "Products/Mirell/Trees/CFolderTree.h"

class IBrowser;

class CFolderTreeCtrl
    : public CBaseTreeCtrl
    , public CommandTarget {
    Q_OBJECT

public:
    CFolderTreeCtrl(IBrowser& browser, CFolderTree* tree, QWidget* parent); // takes the tree over

    [[nodiscard]] CFolderTree& Tree() const { return *m_tree; }
    [[nodiscard]] DirEntryRefCountPtr GetTargetFolder() const { return m_tree->GetEntry(GetTargetIndex()); }
    [[nodiscard]] CDirRefTable GetSelectedFolders() const;

private:
    void FollowFilter();
    void ShowContextMenu(QPoint globalPosition) override;

    IBrowser& m_browser;
    CFolderTree* m_tree;
};
