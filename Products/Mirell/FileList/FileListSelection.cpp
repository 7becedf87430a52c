// What is selected in a list of files, and selecting by rule.
#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Catalog/Model/ListedFolders.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListControllerBase.h"
#include "Products/Mirell/Shell/IBrowser.h"

bool CFileListControllerBase::HasFiles() const
{
    return std::any_of(m_entries.begin(), m_entries.end(), [](const auto& entry) { return !entry->IsFolder(); });
}

const CDirRefTable& CFileListControllerBase::GetSelection() const
{
    const uint64_t revision = m_list ? m_list->GetSelectionRevision() : 0;
    if (revision == m_selection.revision)
        return m_selection.entries;

    m_selection = {.revision = revision, .entries = {}, .facts = {}};
    if (m_list->GetSelectedCount() == m_entries.GetCount() && m_groups->GetEntryCount() == m_entries.GetCount())
        return m_selection.entries = GetEntries();
    m_selection.entries.Reserve(m_list->GetSelectedCount());
    IdSet known;
    for (const int row : m_list->GetSelectedRows())
        if (auto entry = GetEntry(row);
            entry && (!m_groups->MayRepeatEntries() || known.insert(entry->GetUniqueID()).second))
            m_selection.entries.Add(std::move(entry));
    return m_selection.entries;
}

const CSelectionProperties& CFileListControllerBase::GetSelectionFacts() const
{
    const CDirRefTable& entries = GetSelection();
    if (m_selection.facts)
        return *m_selection.facts;
    CDirRefTable folders = entries.GetCount() > 1 ? FindFolders(*m_groups) : CDirRefTable();
    folders.IntersectWith(entries);
    m_selection.facts.emplace(entries, folders, [this](const IDirEntry& entry) { return IsExcluded(entry); });
    return *m_selection.facts;
}

void CFileListControllerBase::SetExcludedFolders(const IdSet& folders)
{
    if (std::exchange(m_excluded, folders) == folders)
        return;
    m_selection.facts.reset();
    m_list->viewport()->update();
    OnSelectionChanged(); // it allows other things now
}

uint64_t CFileListControllerBase::GetChoice() const
{
    return m_list ? m_list->GetSelectionRevision() - m_changesByListing + m_commands : 0;
}

int CFileListControllerBase::GetSelectedCount() const
{
    if (!m_list)
        return 0;
    return m_groups->MayRepeatEntries() ? GetSelection().GetCount() : m_list->GetSelectedCount();
}

int CFileListControllerBase::GetMeantRow() const
{
    if (!m_list)
        return -1;
    const int focus = m_list->GetFocusRow();
    return GetSelectedCount() == 1 && !m_list->IsSelected(focus) ? m_list->GetSelectedRows().front() : focus;
}

DirEntryRefCountPtr CFileListControllerBase::GetFocusedItem() const
{
    return m_list ? GetEntry(m_list->GetFocusRow()) : DirEntryRefCountPtr();
}

void CFileListControllerBase::SelectRows(const std::vector<int>& rows)
{
    const int focus = m_list->GetFocusRow();
    if (rows.empty())
        return m_list->SetSelection(rows, focus);
    // Of its places in several groups, the one where the person is.
    const int first = m_groups->MayRepeatEntries() ? FindRow(GetEntry(rows.front()), focus) : rows.front();
    m_list->Unfold(first);
    m_list->SetSelection(rows, first);
    m_list->ScrollRowIntoView(first);
}

void CFileListControllerBase::SelectEntries(const CDirRefTable& entries)
{
    SelectRows(FindRows(entries));
}

void CFileListControllerBase::SelectIf(const std::function<bool(const IDirEntry&)>& matches)
{
    std::vector<int> rows;
    for (int row = 0; row < m_list->RowCount(); ++row)
        if (const auto entry = GetEntry(row); entry && matches(*entry))
            rows.push_back(row);
    SelectRows(rows);
}

void CFileListControllerBase::SelectAllFiles()
{
    SelectIf([](const IDirEntry& entry) { return !entry.IsFolder(); });
}

void CFileListControllerBase::SelectAllImages()
{
    SelectIf(IsStillPicture);
}

void CFileListControllerBase::SelectByRating(int rating)
{
    SelectIf([rating](const IDirEntry& entry) { return !entry.IsFolder() && entry.GetRating() == rating; });
}

void CFileListControllerBase::SelectByLabel(const QString& label)
{
    SelectIf([&](const IDirEntry& entry) {
        return !entry.IsFolder() && entry.GetLabel().compare(label, Qt::CaseInsensitive) == 0;
    });
}

void CFileListControllerBase::SelectTagged()
{
    SelectIf([](const IDirEntry& entry) { return entry.IsTagged(); });
}

void CFileListControllerBase::SelectSameType(const IDirEntry& entry)
{
    SelectIf([type = entry.GetTypeName()](const IDirEntry& other) { return other.GetTypeName() == type; });
}

void CFileListControllerBase::SelectItemsInFolder(const DirEntryRefCountPtr& folder)
{
    SelectIf([&](const IDirEntry& entry) { return folder->IsSameEntry(entry.GetParent()); });
}

void CFileListControllerBase::SelectByProperty(int field, const QString& text)
{
    SelectIf([&](const IDirEntry& entry) {
        MetadataValue value;
        QStringList texts;
        return entry.GetMetadata(field, value, LoadMode::Loaded)
            && ((value.GetStrings(texts) && texts.contains(text)) || GetItemFieldText(entry, field) == text);
    });
}

void CFileListControllerBase::SelectByDateRange(const CalendarDateRange& range)
{
    const int field = m_browser.GetOptions()->Get<orv::CCalendarViewOptions>()->calendarTagName;
    SelectIf([&](const IDirEntry& entry) {
        MetadataValue value;
        orv::FileTime time{};
        return entry.GetMetadata(field, value, LoadMode::Loaded) && value.GetFileTime(time) && time >= range.first
            && time <= range.last;
    });
}

void CFileListControllerBase::SelectByCategories(const std::vector<int64_t>& ids, Match match)
{
    SelectByCatalog([=](CDatabaseAccess& catalog, const CDBIDVector& assets, std::vector<bool>& answers) {
        const uint32_t flags = match == Match::All ? SearchFlag::EveryCategory : SearchFlag::None;
        return !ids.empty()
            && catalog.Do(CDatabaseRequestManager::AreAssetsInCategories, assets, CDBIDVector(ids), flags, answers);
    });
}

void CFileListControllerBase::SelectByKeywords(const std::vector<int64_t>& ids, Match match)
{
    SelectByCatalog([=](CDatabaseAccess& catalog, const CDBIDVector& assets, std::vector<bool>& answers) {
        const uint32_t flags = match == Match::All ? SearchFlag::EveryKeyword : SearchFlag::None;
        return !ids.empty()
            && catalog.Do(CDatabaseRequestManager::AreAssetsInKeywords, assets, CDBIDVector(ids), flags, answers);
    });
}

void CFileListControllerBase::SelectByPersons(const std::vector<int64_t>& ids, Match match)
{
    SelectByCatalog([=](CDatabaseAccess& catalog, const CDBIDVector& assets, std::vector<bool>& answers) {
        const uint32_t flags
            = SearchFlag::ConfirmedLinks | (match == Match::All ? SearchFlag::EveryPerson : SearchFlag::None);
        return !ids.empty()
            && catalog.Do(CDatabaseRequestManager::AreAssetsInPersons, assets, CDBIDVector(ids), flags, answers);
    });
}

void CFileListControllerBase::SelectByCatalog(const CatalogQuestion& ask)
{
    m_selectThreads.QuitAll(false);
    m_selectThreads.Start(QStringLiteral("Select by the catalog"),
        [this, port = m_port, ask, all = GetEntries(), data = m_browser.GetDataManager()](auto& quit) {
            const CatalogedEntries known = FindAssets(all);
            std::vector<bool> answers;
            if (CDatabaseAccess* const catalog = data->GetDatabase(); !catalog || !ask(*catalog, known.ids, answers))
                return;
            CDirRefTable members;
            for (size_t i = 0; i < answers.size(); ++i)
                if (answers[i])
                    members.Add(known.entries.GetAt(static_cast<int>(i)));
            port.Post([this, members, stop = quit.GetStopToken()] {
                if (!stop.stop_requested())
                    SelectEntries(members);
            });
        });
}

int CFileListControllerBase::FindAdjacentItem(int direction) const
{
    const DirEntryRefCountPtr focused = GetFocusedItem(); // may stand in the next group, too
    for (int row = m_list->GetFocusRow() + direction; row >= 0 && row < m_list->RowCount(); row += direction)
        if (m_list->Layout().Locate(row).IsItem() && m_list->Layout().IsShown(row) && GetEntry(row) != focused)
            return row;
    return -1;
}

void CFileListControllerBase::SelectAdjacentItem(int direction)
{
    if (const int row = FindAdjacentItem(direction); row >= 0)
        m_list->SelectOnly(row);
}
