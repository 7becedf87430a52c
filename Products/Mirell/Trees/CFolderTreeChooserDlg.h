// CFolderTreeChooserDlg: people choose one folder in the tree that they know from the pane.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/ThemeLib/CMirellDialog.h"

class CBaseTreeCtrl;
class CFolderTree;
class IBrowser;

class CFolderTreeChooserDlg : public CMirellDialog {
    Q_OBJECT

public:
    CFolderTreeChooserDlg(IBrowser& browser, const QString& title); // begins at the folder that the window shows

    [[nodiscard]] DirEntryRefCountPtr GetFolder() const;

private:
    CFolderTree* m_tree;
    CBaseTreeCtrl* m_view;
};
