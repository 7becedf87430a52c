// CSearchPreScanDlg: brings the folders of a search into the catalog, so that the search finds what is new in them.
#pragma once

#include "Common/Catalog/Browse/BrowseMessages.h"
#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/MessageTarget.h"

class IBrowser;
class QLabel;
class QProgressBar;

class CSearchPreScanDlg
    : public CMirellDialog
    , private orv::MessageTarget {
    Q_OBJECT

public:
    // Returns when that is done, or people don't want to wait any longer. Nothing to do for a search without folders.
    static void Scan(IBrowser& browser, const CatalogQuery& query);

private:
    CSearchPreScanDlg(IBrowser& browser, const CatalogQuery& query);
    ~CSearchPreScanDlg() override;
    void ShowFolder(const DirEntryRefCountPtr& folder);

    QLabel* m_folder;
    QProgressBar* m_bar;
    std::shared_ptr<CFolderEnumJob> m_job;
    orv::UiPort m_port{this};
};
