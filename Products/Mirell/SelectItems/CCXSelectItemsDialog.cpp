#include "Products/Mirell/SelectItems/CCXSelectItemsDialog.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Utils/ResourceLibrary.h"

using orv::Str;

CCXSelectItemsDialog::CCXSelectItemsDialog(const SelectItemsRequest& request, IBrowser& source, QWidget* owner)
    : CSelectItemsDialog(source, owner, request.title.isEmpty() ? Str(23000, "Add pictures") : request.title,
        request.action.isEmpty() ? Str(268013, "Add") : request.action, request.filter)
{
    DirEntryRefCountPtr start = source.GetSingleFolder();
    if (!start) {
        const QString chosen = GetOptions()->Get<orv::CBrowserOptions>()->defaultFolder->Path();
        start = GetDataManager()->GetEntryForPath(
            orv::IsFolder(chosen) ? chosen : orv::GetKnownFolder(orv::KnownFolder::Pictures));
    }
    ShowFolder(start);
    Choose(request.chosen);
}

bool CCXSelectItemsDialog::RunAndCollect()
{
    return exec() == Accepted;
}
