// The commands of the Manage window that change what its list shows, and in which order.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/CFiltersDlg.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

void CBrowser::TakeListingCommands()
{
    On(12262, [this] {
        if (CFiltersDlg(this, GetOptions()->Get<orv::CFileListOptions>()).exec() == QDialog::Accepted)
            Refresh();
    });
    On(
        2157, [this] { m_filter->GoUp(); },
        [this](CmdUI& ui) { ui.enabled = m_activePane == FocusPaneId::FileList && m_filter && m_filter->CanGoUp(); });
    On(21777, [this] { BrowsePicturesLibrary(); });
}

void CBrowser::BrowsePicturesLibrary()
{
    const QString chosen = GetOptions()->Get<orv::CBrowserOptions>()->defaultFolder->Path();
    const QString path = chosen.isEmpty() ? orv::GetKnownFolder(orv::KnownFolder::Pictures) : chosen;
    OnFoldersSelected(CDirRefTable({GetDataManager()->GetEntryForPath(path)}), false);
}
