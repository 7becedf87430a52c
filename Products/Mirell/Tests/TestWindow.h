// TestWindow: a window that browses real folders, with nothing but a file list in it.
#pragma once

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QTest>

class TestWindow
    : private orv::COptions
    , public CModeFrameWnd
    , public IBrowser {
public:
    explicit TestWindow(const DataManagerInit& catalog = {}) // without one it refuses ratings and the like
        : CModeFrameWnd({}, static_cast<orv::COptions*>(this))
        , m_dataManager(catalog)
        , m_browseManager(m_dataManager)
        , m_filter(*this)
        , m_fileList(*this)
    {
        BrowseHostCallbacks news;
        news.OnDirEntriesAdded = [this, port = Port()](const CDirRefTable& entries) {
            port.Post([this, entries] { m_filter.OnDirEntriesAdded(entries); });
        };
        news.OnDirEntriesDeleted = [this, port = Port()](const CDirRefTable& entries) {
            port.Post([this, entries] { m_filter.OnDirEntriesDeleted(entries); });
        };
        InstallBrowseHostCallbacks(std::move(news));
        setCentralWidget(m_fileList.CreateWindows(this));
        resize(1000, 700);
    }
    ~TestWindow() override
    {
        InstallBrowseHostCallbacks({});
        delete takeCentralWidget();
    }

    void CreateFrame() override { }
    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return this; }
    CDataManager* GetDataManager() override { return &m_dataManager; }
    CBrowseAndScanManager* GetBrowseAndScanManager() override { return &m_browseManager; }
    CViewFilter* GetViewFilter() override { return &m_filter; }
    CFileListController* GetFileListController() override { return &m_fileList; }
    DirEntryRefCountPtr GetSingleFolder() const override { return m_filter.GetSingleFolder(); }
    void OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders) override
    {
        m_filter.SetFolders(folders, withSubfolders);
    }
    void OnSearchSelected(const CatalogQuery& query, const QString& text) override { m_filter.Search(query, text); }
    void OpenSelectionInViewer(const CDirRefTable& entries, int index) override
    {
        m_opened = entries;
        m_openedIndex = index;
    }

    // Shows the folder, and answers when its listing has come.
    bool Browse(const QString& path)
    {
        const DirEntryRefCountPtr folder = m_dataManager.GetEntryForPath(path);
        m_filter.OpenStartFolder(folder);
        return WaitForListing();
    }
    bool WaitForListing()
    {
        return QTest::qWaitFor([this] { return !m_filter.IsBrowsing(); });
    }

    CAdvancedFileListCtrl& List() { return *m_fileList.GetListCtrl(); }
    QStringList Rows()
    {
        QStringList rows;
        for (int row = 0; row < List().RowCount(); ++row)
            rows.append(List().GetRowText(row));
        return rows;
    }
    QStringList Selected()
    {
        QStringList names;
        for (const auto& entry : m_fileList.GetSelection())
            names.append(entry->GetName());
        return names;
    }
    bool Run(int command) { return m_fileList.OnCmdMsg(command, nullptr); }

    CDataManager m_dataManager;
    CBrowseAndScanManager m_browseManager;
    CViewFilter m_filter;
    CFileListController m_fileList;
    CDirRefTable m_opened;
    int m_openedIndex = -1;
};
