// CFolderTreeBar: the pane with the folders of the computer.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Trees/Commands.h"

class CFolderTreeCtrl;
class IBrowser;

class CFolderTreeBar : public CMirellDockingControlBar {
    Q_OBJECT

public:
    explicit CFolderTreeBar(IBrowser& browser)
        : CFolderTreeBar(browser, Cmd::FoldersPane, QStringLiteral("Folders"))
    {
    }
    ~CFolderTreeBar() override;

    [[nodiscard]] CFolderTreeCtrl* GetTreeCtrl() const { return m_tree; } // null until the pane was seen

protected:
    CFolderTreeBar(IBrowser& browser, int controlId, const QString& stateName);
    [[nodiscard]] IBrowser& GetBrowser() const { return m_browser; }
    [[nodiscard]] virtual CFolderTreeCtrl* MakeTree();
    void OnFirstShow() override;

private:
    IBrowser& m_browser;
    QString m_stateName; // of what is open, in the settings
    CFolderTreeCtrl* m_tree = nullptr;
};
