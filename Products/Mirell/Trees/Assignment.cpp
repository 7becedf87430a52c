#include "Products/Mirell/Trees/Assignment.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"

using namespace Qt::StringLiterals;

void ChangeAssignment(IBrowser& browser, orv::CThreadStore& threads, const orv::UiPort& port,
    const CatalogTreeItem& item, const CDirRefTable& entries, Assignment what)
{
    CDirRefTable files;
    for (const auto& entry : entries)
        if (!entry->IsFolder())
            files.Add(entry);
    if (files.IsEmpty())
        return;
    threads.Start(u"Assign"_s, [&browser, port, item, files, what](orv::CThreadStore::CQuitThread& quit) {
        CDataManager& data = *browser.GetDataManager();
        const bool takes
            = what == Assignment::Take || (what == Assignment::Toggle && HasCatalogItem(data, item, files));
        const bool done
            = takes ? TakeCatalogItem(data, item, files) : GiveCatalogItem(data, item, files, quit.GetStopToken());
        port.Post([&browser, files, done] {
            browser.OnDirEntriesChanged(files);
            if (!done)
                MirellMessageBox(browser.GetFrameWnd(), orv::Str(124005));
        });
    });
}
