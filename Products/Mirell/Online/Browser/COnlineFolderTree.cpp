#include "Products/Mirell/Online/Browser/COnlineFolderTree.h"

#include "Common/ThemeLib/Theme.h"
#include "Products/Mirell/Online/Browser/DeSyncStatus.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"

using namespace Qt::StringLiterals;

std::vector<FolderItem> COnlineFolderTree::ListRoots() const
{
    return s_listMoreRoots ? s_listMoreRoots(GetDataManager()) : std::vector<FolderItem>(); // those of the storage
}

QVariant COnlineFolderTree::data(const QModelIndex& index, int role) const
{
    if (index.parent().isValid() && (role == Qt::DecorationRole || role == Qt::ToolTipRole)) {
        const DirEntryRefCountPtr folder = GetEntry(index);
        if (const char* const icon = role == Qt::DecorationRole ? GetOnlineFolderIcon(folder) : nullptr)
            return ThemeIcon(QLatin1StringView(icon), CheckedIcon::Plain);
        if (const QString state = role == Qt::ToolTipRole ? DescribeOnlineItem(folder) : QString(); !state.isEmpty())
            return u"%1\n%2"_s.arg(folder->GetDisplayPath(), state);
    }
    return CFolderTree::data(index, role);
}

void COnlineFolderTree::ShowStates()
{
    Q_EMIT layoutChanged();
}
