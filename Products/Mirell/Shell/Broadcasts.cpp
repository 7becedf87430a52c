#include "Products/Mirell/Shell/Broadcasts.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"

#include <QApplication>
#include <QWidget>

namespace {

std::vector<IBrowserNews*>& Listeners()
{
    static std::vector<IBrowserNews*> s_listeners;
    return s_listeners;
}

void ForEachBrowser(const std::function<void(IBrowser&)>& call)
{
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* browser = dynamic_cast<IBrowser*>(window); browser && browser->GetFileListController())
            call(*browser);
}

// Neighbours of one folder stay together.
std::vector<CDirRefTable> SplitByFolder(const CDirRefTable& entries)
{
    std::vector<CDirRefTable> runs;
    DirEntryRefCountPtr folder;
    for (const DirEntryRefCountPtr& entry : entries) {
        const DirEntryRefCountPtr parent = entry->GetParent();
        if (runs.empty() || (parent && parent != folder)) {
            runs.emplace_back();
            folder = parent;
        }
        runs.back().Add(entry);
    }
    return runs;
}

} // namespace

CNewsListener::CNewsListener()
{
    Listeners().push_back(this);
}

CNewsListener::~CNewsListener()
{
    std::erase(Listeners(), this);
}

void ForEachNewsListener(const std::function<void(IBrowserNews&)>& call)
{
    for (IBrowserNews* const listener : std::vector(Listeners()))
        call(*listener);
}

void BroadcastFileChanges(const FileChanges& changes)
{
    if (!changes.changed.IsEmpty())
        BroadcastDirEntriesReplaced(changes.changed, changes.faces);
    const std::vector<CDirRefTable> added = SplitByFolder(changes.added);
    ForEachNewsListener([&](IBrowserNews& listener) {
        for (const auto& [old, by] : changes.swapped)
            listener.OnDirEntrySwapped(old, by);
        if (!changes.deleted.IsEmpty())
            listener.OnDirEntriesDeleted(changes.deleted);
    });
    ForEachBrowser([&](IBrowser& browser) {
        for (const CDirRefTable& run : added)
            browser.OnDirEntriesAdded(run);
        if (!changes.deleted.IsEmpty())
            browser.OnDirEntriesDeleted(changes.deleted);
        for (const auto& [old, by] : changes.swapped)
            browser.OnDirEntrySwapped(old, by);
        if (changes.hasNewCategories)
            browser.NotifyCategoriesRefresh();
    });
}

void BroadcastDirEntriesReplaced(const CDirRefTable& entries, FacesThere faces)
{
    if (faces == FacesThere::MayBeElsewhere && !entries.IsEmpty())
        if (const auto work = entries[0]->GetDataManager()->GetFaceWork())
            work->OnPixelsChanged(entries);
    ForEachNewsListener([&](IBrowserNews& listener) { listener.OnDirEntriesReplaced(entries); });
    ForEachBrowser([&](IBrowser& browser) {
        browser.GetFileListController()->RedrawEntries(entries, IFileList::Picture::Changed);
        browser.OnDirEntriesReplaced(entries);
    });
}
