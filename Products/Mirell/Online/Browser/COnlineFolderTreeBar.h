// COnlineFolderTreeBar: the pane with the online folders of whoever is signed in, else the way to sign in.
#pragma once

#include "Products/Mirell/Trees/CFolderTreeBar.h"

class COnlineFolderTree;
class QLabel;
class QStackedWidget;

class COnlineFolderTreeBar final : public CFolderTreeBar {
    Q_OBJECT

public:
    explicit COnlineFolderTreeBar(IBrowser& browser);

private:
    CFolderTreeCtrl* MakeTree() override;
    void OnFirstShow() override;
    void ShowWhoIsSignedIn();

    COnlineFolderTree* m_folders = nullptr; // all three are null until the pane was seen
    QStackedWidget* m_pages = nullptr;
    QLabel* m_userName = nullptr;
};
