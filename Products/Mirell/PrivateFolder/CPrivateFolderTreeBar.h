// CPrivateFolderTreeBar: the pane with the private folder: its folders while it is open, else the way to open it.
#pragma once

#include "Products/Mirell/Trees/CFolderTreeBar.h"

class QStackedWidget;

class CPrivateFolderTreeBar : public CFolderTreeBar {
    Q_OBJECT

public:
    explicit CPrivateFolderTreeBar(IBrowser& browser);

    void ShowWhatIsOpen();

private:
    CFolderTreeCtrl* MakeTree() override;
    void OnFirstShow() override;

    QStackedWidget* m_pages = nullptr; // until the pane was seen
};
