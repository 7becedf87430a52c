// CFolderTreeBar: the pane with the folders of the computer.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

class CFolderTreeCtrl;
class IBrowser;

class CFolderTreeBar : public CMirellDockingControlBar {
    Q_OBJECT

public:
    static constexpr int Id = 2001;
    explicit CFolderTreeBar(IBrowser& browser);
    ~CFolderTreeBar() override;

    [[nodiscard]] CFolderTreeCtrl* GetTreeCtrl() const { return m_tree; } // null until the pane was seen

private:
    void OnFirstShow() override;

    IBrowser& m_browser;
    CFolderTreeCtrl* m_tree = nullptr;
};
