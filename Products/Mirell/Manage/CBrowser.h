// CBrowser: the window of the Manage mode: folders on the left, the file list in the middle.
#pragma once

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"

class CBrowser
    : public CModeFrameWnd
    , public IBrowser {
    Q_OBJECT
public:
    CBrowser(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options);
    ~CBrowser() override;

    void OpenStartFolder(const DirEntryRefCountPtr& folder); // without one: what the last run showed

    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return CModeFrameWnd::GetOptions(); }
    CDataManager* GetDataManager() override;
    CBrowseAndScanManager* GetBrowseAndScanManager() override { return &m_browseManager; }
    CViewFilter* GetViewFilter() override { return m_filter.get(); }
    CFileListController* GetFileListController() override { return m_fileList.get(); }

    void OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders) override;
    DirEntryRefCountPtr GetCurrentFolder() const override { return m_currentFolder; }
    void SetCurrentFolder(const DirEntryRefCountPtr& folder) override { m_currentFolder = folder; }

    void OnDirEntriesAdded(const CDirRefTable& entries) override;
    void OnDirEntriesDeleted(const CDirRefTable& entries) override;

    bool OnCmdMsg(int id, CmdUI* ui) override;

private:
    void CreateFrame() override;

    CBrowseAndScanManager m_browseManager;
    std::unique_ptr<CFileListController> m_fileList;
    std::unique_ptr<CViewFilter> m_filter;
    DirEntryRefCountPtr m_currentFolder;
};
