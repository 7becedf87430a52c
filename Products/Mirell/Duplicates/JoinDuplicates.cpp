// Finding files that are there more than once: the command of the Manage window.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/ContainedFiles.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Duplicates/Commands.h"
#include "Products/Mirell/Duplicates/Wizard/CDuplicatesWizard.h"
#include "Products/Mirell/Shell/IManageFeature.h"

namespace {

struct CDuplicatesFeature : IManageFeature {
    explicit CDuplicatesFeature(IManageHost& host)
    {
        On(Cmd::FindDuplicates, [&host] {
            CDirRefTable chosen = host.GetEntries(EntrySource::Selection);
            if (chosen.IsEmpty())
                chosen.Add(host.GetTargetFolder());
            FinderItems items;
            for (const DirEntryRefCountPtr& entry : chosen)
                if (const QString path = entry->GetPath(); path.startsWith(u'/') && !orv::FindContainer(path))
                    items.push_back({path, entry->IsFolder()});
            CDuplicatesWizard(host.GetFrameWnd(), *host.GetDataManager(), items).exec();
        });
    }
};

} // namespace

void JoinDuplicates()
{
    AddManageFeature<CDuplicatesFeature>();
}
