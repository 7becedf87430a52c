// COnlineBrowser: the online storage as a small browser: its folders as a tree, what is in them as a list.
//
// Tree, list, path and search are those of the Manage window; what they show is kept in settings of their own. So is
// most of what can be done there: the files are entries like all others. See COnlineModel.
#pragma once

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Online/Browser/COnlineCommandHandler.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QPointer>
#include <QWidget>

class CFolderTreeCtrl;
class COnlineAccountInfo;
class COnlineFileListController;
class COnlineFolderTree;
class COnlineModel;
class IManageHost;
class QComboBox;
class QLabel;
class QSplitter;

class COnlineBrowser final
    : public QWidget
    , public IBrowser {
    Q_OBJECT

public:
    // It stands beside a window with the folders of this computer, whose status bar and menus it uses.
    COnlineBrowser(IManageHost& local, COnlineAccountInfo& account);
    ~COnlineBrowser() override;

    void Open(); // the storage of whoever is signed in, from its top folder on
    [[nodiscard]] COnlineCommandHandler& Commands() { return *m_commands; }
    [[nodiscard]] CDirRefTable GetMeantEntries(Which which) const; // of its tree or its list
    [[nodiscard]] IManageHost& GetLocal() const { return m_local; }

    CModeFrameWnd* GetFrameWnd() override;
    orv::COptions* GetOptions() override { return &m_options; }
    CDataManager* GetDataManager() override;
    CBrowseAndScanManager* GetBrowseAndScanManager() override { return &m_browseManager; }
    CViewFilter* GetViewFilter() override { return m_filter.get(); }
    IFileList* GetFileListController() override;
    orv::RegKey GetSectionKey() const override;

    void OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders) override;
    void OnSearchSelected(const CatalogQuery& query, const QString& text) override;
    void OnHistoryInvoked(const CHistoryItem& item) override;
    void OnBrowseCancelled() override;
    CDirRefTable GetBrowsedFolders() const override;
    DirEntryRefCountPtr GetSingleFolder() const override;
    DirEntryRefCountPtr GetCurrentFolder() const override { return m_currentFolder; }
    void SetCurrentFolder(const DirEntryRefCountPtr& folder) override;

    CDirRefTable GetEntries(EntrySource source, Which which) const override;
    int GetSelectedCount(EntrySource source) const override;
    DirEntryRefCountPtr GetFocusedEntry(EntrySource source) const override;
    CSelectionProperties GetSelectionProperties(EntrySource source) const override;
    void SelectEntries(const CDirRefTable& entries) override;
    void OpenSelectionInViewer(const CDirRefTable& entries, int index) override;

    void OnDirEntriesAdded(const CDirRefTable& entries) override;
    void OnDirEntriesDeleted(const CDirRefTable& entries) override;
    void OnDirEntriesChanged(const CDirRefTable& entries) override;
    void OnDirEntryRenamed(const DirEntryRefCountPtr& entry) override;
    void OnOptionsUpdated(uint64_t changes, bool rescan) override;

    void Refresh() override;
    void UpdateStatusBar() override;

Q_SIGNALS:
    void MeantEntriesChanged();

private:
    void CreateContent();
    [[nodiscard]] QWidget* MakeFootBar();
    void FollowModel(COnlineModel& model);
    void ShowAccount(); // how much room it has
    void ShowUploadType();
    void Preview(const DirEntryRefCountPtr& file);

    IManageHost& m_local;
    COnlineAccountInfo& m_account;
    orv::COptions m_options;
    CBrowseAndScanManager m_browseManager;
    std::unique_ptr<COnlineFileListController> m_list;
    std::unique_ptr<CViewFilter> m_filter;
    std::unique_ptr<COnlineCommandHandler> m_commands;
    COnlineFolderTree* m_folders = nullptr;
    CFolderTreeCtrl* m_tree = nullptr;
    QSplitter* m_halves = nullptr;
    QLabel* m_space = nullptr;
    QComboBox* m_uploadType = nullptr;
    DirEntryRefCountPtr m_currentFolder;
    QPointer<COnlineModel> m_model; // that it follows
};
