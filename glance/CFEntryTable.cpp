#include "glance/CFEntryTable.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/PlugIns/PlugInSettings.h"
#include "Common/Utils/PathUtils.h"
#include "glance/CanViewFile.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

struct Discovered {
    CDirRefTable entries;
    int index = 0; // where the current picture stands, or would
};

// Hidden files are left out, but for the one that the person has opened.
Discovered DiscoverFiles(
    const DirEntryRefCountPtr& folder, const DirEntryRefCountPtr& current, const std::stop_token& quit)
{
    CDirRefTable all;
    (void)CBrowseAndScanManager::BrowseEntry(folder, all, false, quit); // a folder that is gone has no pictures
    const bool byContent = PlugInSettings::Load().ignoresExtension;
    Discovered found{all.Filter([&](const IDirEntry& entry) {
        return !quit.stop_requested() && !entry.IsFolder() && !entry.IsHidden()
            && CanViewFile(entry.GetPath(), byContent);
    })};
    if (found.entries.Find(current) < 0)
        found.entries.Add(current);
    (void)found.entries.SortEntries({}, quit);
    found.index = found.entries.Find(current);
    if (!current->Exists(true))
        found.entries.RemoveAt(found.index);
    return found;
}

} // namespace

CFEntryTable::CFEntryTable()
    : m_watch(m_dataManager,
        [this, port = m_port](const FolderChanges& changes) { port.Post([this, changes] { OnChanges(changes); }); })
{
}

CFEntryTable::~CFEntryTable()
{
    m_port.Close();
}

void CFEntryTable::Open(const QString& path)
{
    Close();
    m_current = m_dataManager.GetEntryForPath(path);
    m_folder = m_dataManager.GetEntryForPath(GetParentPath(path));
    m_entries.Add(m_current);
    m_watch.Watch(CDirRefTable({m_folder}));
    RefreshFolder();
}

void CFEntryTable::Close()
{
    ++m_openCount;
    m_threads.QuitAll(false);
    m_watch.Watch({});
    m_folder = m_current = {};
    m_entries.RemoveAll();
    m_index = 0;
    m_isListed = m_isListing = m_listsAgain = false;
}

void CFEntryTable::SetCurrent(int index)
{
    m_index = index;
    m_current = GetAt(index);
}

int CFEntryTable::GetIndexAfter(int steps) const
{
    return m_index + steps - (steps > 0 && IsCurrentGone());
}

void CFEntryTable::Remove(const DirEntryRefCountPtr& entry)
{
    const int gone = m_entries.Find(entry);
    m_entries.RemoveAt(gone);
    m_index -= gone >= 0 && gone < m_index;
}

// One listing at a time: while a camera fills the folder, each is allowed to finish.
void CFEntryTable::RefreshFolder()
{
    m_listsAgain = m_isListing;
    if (!m_current || std::exchange(m_isListing, true))
        return;
    m_threads.Start(u"Folder list"_s,
        [this, port = m_port, folder = m_folder, current = m_current, open = m_openCount](auto& quit) {
            port.Post([this, open, current, found = DiscoverFiles(folder, current, quit.GetStopToken())] {
                if (open == m_openCount)
                    Take(found.entries, current == m_current ? found.index : found.entries.Find(m_current));
            });
        });
}

void CFEntryTable::Take(CDirRefTable entries, int index)
{
    m_isListing = false;
    if (index < 0 || m_listsAgain)
        RefreshFolder();
    if (index < 0) // the person has gone on meanwhile, to a picture that is no more
        return;
    m_entries = std::move(entries);
    m_index = index;
    m_isListed = true;
    Q_EMIT Listed();
}

void CFEntryTable::OnChanges(const FolderChanges& changes)
{
    if (changes.folder != m_folder)
        return;
    // Careful programs put a new file in the place of the old one: it counts as added.
    for (const CDirRefTable* entries : {&changes.changed, &changes.added, &changes.renamed})
        for (const DirEntryRefCountPtr& entry : *entries)
            Q_EMIT FileChanged(entry);
    FolderChanges others = changes;
    others.changed.RemoveAll();
    if (!others.IsEmpty())
        RefreshFolder();
}
