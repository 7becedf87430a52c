// COnlineCommandHandler: what the window's commands mean while the online folders have the keyboard.
//
// Most go to their tree or list, which do the same as for any folder. What is only said about files of this computer is
// switched off: nobody rates a picture that they aren't looking at.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"

class CFileListController;
class CFolderTreeCtrl;
class COnlineBrowser;

class COnlineCommandHandler final : public CommandTarget {
public:
    COnlineCommandHandler(COnlineBrowser& browser, CFolderTreeCtrl& tree, CFileListController& list);

    bool OnCmdMsg(int id, CmdUI* ui) override;

private:
    void TakeWays();
    void TakeDownload();

    COnlineBrowser& m_browser;
    CFolderTreeCtrl& m_tree;
    CFileListController& m_list;
};
