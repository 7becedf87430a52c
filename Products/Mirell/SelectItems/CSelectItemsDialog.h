// CSelectItemsDialog: people choose files, from folders or from the catalog, and put them into an order.
//
// Above is what the chosen folder or catalog item holds, below what was taken from it. It browses by itself: the window
// that opened it goes on showing what it shows. The lists see it as their window.
#pragma once

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/MessageTarget.h"
#include "Products/Mirell/SelectItems/ItemFilter.h"
#include "Products/Mirell/Shell/IBrowser.h"

class CBaseTreeCtrl;
class CCategoryTree;
class CChosenItems;
class CFolderTree;
class CSelectItemsFileList;
class QPushButton;
class QToolButton;

class CSelectItemsDialog
    : public CMirellDialog
    , public IBrowser
    , private orv::MessageTarget {
    Q_OBJECT

public:
    CSelectItemsDialog(
        IBrowser& source, QWidget* owner, const QString& title, const QString& action, const ItemFilter& filter = {});
    ~CSelectItemsDialog() override;

    // In their order. A file may be there twice.
    [[nodiscard]] CDirRefTable GetChosenEntries() const;
    [[nodiscard]] QStringList GetChosenPaths() const;

    // IBrowser
    void OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders = false) override;
    CModeFrameWnd* GetFrameWnd() override { return m_source.GetFrameWnd(); }
    orv::COptions* GetOptions() override { return m_source.GetOptions(); }
    CDataManager* GetDataManager() override { return m_source.GetDataManager(); }
    CBrowseAndScanManager* GetBrowseAndScanManager() override { return &m_browse; }

    void reject() override; // ends a preview first

protected:
    void ShowFolder(const DirEntryRefCountPtr& folder); // also in the tree
    void Choose(const CDirRefTable& entries);           // those that can be chosen

private:
    QWidget* MakeTrees();
    QWidget* MakeOffer();
    void ReadCatalog();
    void ShowCatalogItem();
    void Browse(CBrowseParam param);
    void OnBrowseCompleted(const BrowseCompletedMsg& message);
    void AddSelected();
    void UpdateButtons();

    IBrowser& m_source;
    orv::UiPort m_port{this};
    CBrowseAndScanManager m_browse;
    std::shared_ptr<CFolderEnumJob> m_job;
    orv::CThreadStore m_threads; // read the catalog's tree

    CFolderTree* m_folders = nullptr;
    CBaseTreeCtrl* m_folderView = nullptr;
    CCategoryTree* m_catalog = nullptr;
    CBaseTreeCtrl* m_catalogView = nullptr;
    std::unique_ptr<CSelectItemsFileList> m_offer;
    CChosenItems* m_choice = nullptr;
    bool m_hadChoice = false; // from the start: people may take all of it out again
    QPushButton* m_add = nullptr;
    QToolButton* m_preview = nullptr;
};
