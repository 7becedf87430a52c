// Another catalog is merged into this one table by table, row by row. The table classes say which rows are the same.
//
// Ids differ between catalogs: each table notes which of its own a row of the other one became, and the tables after it
// translate their references with that.
#include "Common/Catalog/Records/CDBProgress.h"
#include "Common/Catalog/Tables/CDBTableBase.h"
#include "Common/XBase/Data4.h"

#include <algorithm>

using enum CatalogResult;

namespace {

constexpr int s_mergingText = 40010;
constexpr int s_mergingLongText = 40126;

bool TakesLong(const std::string& table)
{
    constexpr std::string_view large[] = {"Asset", "Folder", "LookupValueItem", "Face", "Import"};
    return std::ranges::find(large, table) != std::end(large) || (table.starts_with("Thumb") && table != "ThumbDefn");
}

} // namespace

int64_t CDBTableBase::GetMergedID(int64_t sourceID) const
{
    const auto found = m_mergedIDs.find(sourceID);
    return found == m_mergedIDs.end() ? 0 : found->second;
}

void CDBTableBase::SetMergedID(int64_t sourceID, int64_t id)
{
    if (int64_t& known = m_mergedIDs[sourceID]; known <= 0)
        known = id;
}

CatalogResult CDBTableBase::MergeFromTable(CDBTableBase& source, uint32_t flags, CDBProgress* progress)
{
    if (typeid(source) != typeid(*this) || &source == this)
        return BadArgument;
    CATALOG_TRY(Announce(TakesLong(Name()) ? s_mergingLongText : s_mergingText, progress));
    m_mergedIDs.clear();
    CDBIDVector sourceIDs;
    CATALOG_TRY(source.GetMergeOrder(sourceIDs));
    for (const int64_t sourceID : sourceIDs) {
        if (progress && progress->IsCancelled())
            return Cancelled;
        const CatalogResult merged = MergeRow(source, sourceID, flags);
        if (merged == TableRefuses)
            break;
        if (merged == MergeRefused)
            SetMergedID(sourceID, LeftOut);
        else if (merged != NoSuchRecord)
            CATALOG_TRY(merged);
    }
    return Success;
}

CatalogResult CDBTableBase::MergeRow(CDBTableBase& source, int64_t sourceID, uint32_t flags)
{
    CATALOG_TRY(source.SeekID(sourceID));
    for (const Reference& reference : GetReferences()) {
        const auto named = source.Get<int64_t>(reference.column);
        if (const int64_t here = reference.table->GetMergedID(named); named > 0 && here <= 0 && !reference.optional)
            return here == LeftOut ? MergeRefused : NoSuchRecord;
    }
    CATALOG_TRY(AcceptMergeRecord(source, flags));
    CATALOG_TRY(source.SeekID(sourceID)); // it may have looked around

    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    int64_t id = 0;
    CATALOG_TRY(FindMergeMatch(source, id));
    if (id == 0)
        CATALOG_TRY(MergeAddRecord(source, id));
    else if (!(flags & MergeFlag::KeepMatches))
        CATALOG_TRY(MergeUpdateRecord(source, id));
    SetMergedID(sourceID, id);
    return Success;
}

// --- What a table does when it doesn't say otherwise

CatalogResult CDBTableBase::AcceptMergeRecord(CDBTableBase&, uint32_t)
{
    return Success;
}

CatalogResult CDBTableBase::FindMergeMatch(CDBTableBase&, int64_t&)
{
    return TableRefuses;
}

CatalogResult CDBTableBase::MergeUpdateRecord(CDBTableBase&, int64_t)
{
    return Success;
}

CatalogResult CDBTableBase::MergeAddRecord(CDBTableBase& source, int64_t& id)
{
    return AppendMerged(source, id);
}

// --- Finding the same row

int64_t CDBTableBase::Translated(CDBTableBase& source, std::string_view column) const
{
    const auto id = source.Get<int64_t>(column);
    for (const Reference& reference : GetReferences()) {
        if (reference.column == column && id > 0)
            return std::max<int64_t>(reference.table->GetMergedID(id), 0);
    }
    return id;
}

CatalogResult CDBTableBase::MatchKey(const char* tag, int64_t key, int64_t& id)
{
    const CatalogResult found = SeekIn(tag, key);
    id = Succeeded(found) ? CurrentID() : 0;
    return IgnoreNotFound(found);
}

CatalogResult CDBTableBase::MatchKey(const char* tag, const std::string& key, int64_t& id)
{
    const CatalogResult found = SeekIn(tag, key);
    id = Succeeded(found) ? CurrentID() : 0;
    return IgnoreNotFound(found);
}

CatalogResult CDBTableBase::MatchText(CDBTableBase& source, const char* column, int64_t& id)
{
    const std::string wanted = UpperUtf8(source.Get<QString>(column));
    return VisitAll("ID_ND_TAG", [&] {
        if (id == 0 && UpperUtf8(Get<QString>(column)) == wanted)
            id = CurrentID();
    });
}

// --- Writing

void CDBTableBase::WriteTranslated(CDBTableBase& source)
{
    CopyColumns(source.Data(), *m_data);
    for (const Reference& reference : GetReferences())
        Set(reference.column, Translated(source, reference.column));
}

CatalogResult CDBTableBase::AppendMerged(CDBTableBase& source, int64_t& id, const std::function<void()>& change)
{
    CATALOG_TRY(AppendRow([&] {
        WriteTranslated(source);
        if (change)
            change();
    }));
    id = CurrentID();
    return Success;
}

CatalogResult CDBTableBase::OverwriteMerged(CDBTableBase& source, int64_t id, const std::function<void()>& change)
{
    CATALOG_TRY(SeekIn("ID_TAG", id));
    CATALOG_TRY(LockRow());
    WriteTranslated(source);
    m_idField->assignLong(id);
    if (change)
        change();
    return m_data->deleted() ? Map(m_data->recall()) : WriteRow();
}

CatalogResult CDBTableBase::TakeColumns(CDBTableBase& source, int64_t id, std::initializer_list<const char*> columns)
{
    CATALOG_TRY(SeekID(id));
    CATALOG_TRY(LockRow());
    for (const char* column : columns)
        Field(column).assignField(source.Field(column));
    return WriteRow();
}
