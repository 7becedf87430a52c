#include "Products/Mirell/Manage/CBrowser.h"

#include "Products/Mirell/App/CAssociatedModes.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

CBrowser::CBrowser(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options)
    : CModeFrameWnd(group, options)
    , m_browseManager(group->GetDataManager())
{
}

CBrowser::~CBrowser()
{
    m_filter.reset(); // stops its work while the list still stands
}

CDataManager* CBrowser::GetDataManager()
{
    return &GetGroup()->GetDataManager();
}

void CBrowser::CreateFrame()
{
    m_fileList = std::make_unique<CFileListController>(*this);
    setCentralWidget(m_fileList->CreateWindows(this));
    m_filter = std::make_unique<CViewFilter>(*this);
}

void CBrowser::OpenStartFolder(const DirEntryRefCountPtr& folder)
{
    m_filter->OpenStartFolder(folder);
    m_fileList->FocusList();
}

void CBrowser::OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders)
{
    m_filter->SetFolders(folders, withSubfolders);
}

void CBrowser::OnDirEntriesAdded(const CDirRefTable& entries)
{
    m_filter->OnDirEntriesAdded(entries);
}

void CBrowser::OnDirEntriesDeleted(const CDirRefTable& entries)
{
    m_filter->OnDirEntriesDeleted(entries);
}

bool CBrowser::OnCmdMsg(int id, CmdUI* ui)
{
    return (m_fileList && m_fileList->OnCmdMsg(id, ui)) || CModeFrameWnd::OnCmdMsg(id, ui);
}
