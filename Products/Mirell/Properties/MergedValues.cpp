#include "Products/Mirell/Properties/MergedValues.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/ViewLoadRequest.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Metadata/FieldValues.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Threads/Parallel.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

void LoadFromCatalog(const CDirRefTable& entries, const std::vector<METADATA_TAG>& tags, CDataManager& dataManager,
    const std::stop_token& quit)
{
    CMetadataHandler* handler = dataManager.GetMetadataHandler();
    if (!handler)
        return;
    CMetadataHandler::LoadRequest request;
    for (const METADATA_TAG tag : tags)
        handler->AddToLoadRequest(tag, request);
    LoadRecordsInParts(dataManager, entries, request, quit,
        entries.GetCount() <= MostCompared ? KnownFacts::AreRenewed : KnownFacts::AreKept);
}

// Each asks its file once, for all fields. Several at a time: a folder that was never scanned is on a slow disk.
void LoadFromFiles(const CDirRefTable& entries, METADATA_TAG tag, const std::stop_token& quit)
{
    (void)orv::ParallelRows(entries.GetCount(), 8, [&](int first, int end) {
        for (int i = first; i < end && !quit.stop_requested(); ++i) {
            MetadataValue value;
            entries[i]->GetMetadata(tag, value);
        }
    });
}

std::map<int64_t, LinkStatus> GetAssignments(METADATA_TAG tag, const CDirRefTable& entries, CDataManager& dataManager)
{
    if (!dataManager.GetDatabase())
        return {};
    return tag == MDSF_DB_KEYWORDS  ? dataManager.GetKeywordHelper()->GetEntryKeywords(entries)
        : tag == MDSF_DB_CATEGORIES ? dataManager.GetCategoryHelper()->GetEntryCategories(entries)
                                    : dataManager.GetCollectionHelper()->GetEntryCollections(entries);
}

// In parts: another selection, or the end of the program, waits for one only.
std::map<int64_t, LinkStatus> GetAssignments(
    METADATA_TAG tag, const CDirRefTable& entries, CDataManager& dataManager, const std::stop_token& quit)
{
    constexpr int atOnce = 2000;
    std::map<int64_t, int> partsWithAll;
    int parts = 0;
    for (int first = 0; first < entries.GetCount() && !quit.stop_requested(); first += atOnce) {
        const CDirRefTable part(CDirRefTable::Entries(
            entries.begin() + first, entries.begin() + std::min(first + atOnce, entries.GetCount())));
        for (const auto& [id, status] : GetAssignments(tag, part, dataManager))
            partsWithAll[id] += status != LinkStatus::Some;
        ++parts;
    }
    std::map<int64_t, LinkStatus> all;
    for (const auto& [id, count] : partsWithAll)
        all[id] = count == parts ? LinkStatus::All : LinkStatus::Some;
    return all;
}

void SortItems(std::vector<MergedValue::Item>& items)
{
    std::sort(items.begin(), items.end(),
        [](const auto& a, const auto& b) { return QString::localeAwareCompare(a.text, b.text) < 0; });
}

MergedValue MergeAssignments(
    METADATA_TAG tag, const CDirRefTable& entries, CDataManager& dataManager, const std::stop_token& quit)
{
    MergedValue merged;
    const CMetadataFieldDefn& definition = dataManager.GetFieldDefinition(tag);
    for (const auto& [id, status] : GetAssignments(tag, entries, dataManager, quit)) {
        if (tag == MDSF_DB_KEYWORDS) {
            if (const QString path = dataManager.GetKeywordHelper()->GetDisplayPath(id); !path.isEmpty())
                merged.items.push_back({path, status == LinkStatus::Some, id});
            continue;
        }
        MetadataValue value;
        QStringList names;
        value.SetKeywordList(&definition, {{id, 0}}, &dataManager);
        if (!value.GetStrings(names) || names.isEmpty())
            continue;
        const QString name = IMetadataNames::SplitPath(names.first()).value(0);
        merged.items.push_back({name, status == LinkStatus::Some, id});
    }
    SortItems(merged.items);
    return merged;
}

// The catalog has room for 255 bytes of each, and ends with a whole letter.
bool MayBeCut(const MetadataValue& value)
{
    QStringList texts;
    return value.GetStrings(texts)
        && std::ranges::any_of(texts, [](const QString& text) { return text.toUtf8().size() > 250; });
}

MergedValue MergeLists(METADATA_TAG tag, const CDirRefTable& entries, const std::stop_token& quit)
{
    std::map<QString, int> counts;
    QStringList inOrder;
    for (const DirEntryRefCountPtr& entry : entries) {
        if (quit.stop_requested())
            return {};
        // Lists belong to a catalog; without one the file is asked each time.
        const bool hasCatalog = entry->GetDataManager()->GetDatabase();
        MetadataValue value;
        if (hasCatalog)
            entry->GetMetadata(tag, value);
        if (!hasCatalog || MayBeCut(value))
            if (MetadataValue ofFile = ReadFromFile(*entry, tag); ofFile.IsSet())
                value = std::move(ofFile);
        if (QStringList texts; value.GetStrings(texts)) {
            texts.removeDuplicates();
            for (const QString& text : texts)
                ++counts[text];
            if (inOrder.isEmpty())
                inOrder = texts;
        }
    }
    MergedValue merged;
    for (const auto& [text, count] : counts)
        if (!text.isEmpty())
            merged.items.push_back({text, count != entries.GetCount()});
    if (!IsListOfWords(tag) && std::ranges::any_of(merged.items, &MergedValue::Item::isPartial))
        return {{}, true};
    if (IsListOfWords(tag))
        SortItems(merged.items);
    else // the first creator is the one who counts
        std::ranges::sort(merged.items, {}, [&](const MergedValue::Item& item) { return inOrder.indexOf(item.text); });
    return merged;
}

MergedValue MergeSingle(METADATA_TAG tag, const CDirRefTable& entries, const std::stop_token& quit)
{
    const auto read = [tag](const DirEntryRefCountPtr& entry) {
        MetadataValue value;
        QString text;
        const bool hasValue = entry->GetMetadata(tag, value) && value.FormatForDisplay(text);
        return hasValue ? value : MetadataValue();
    };
    MergedValue merged{read(entries[0])};
    // The catalog keeps only the values that its lists have.
    if (const FieldInfo& field = GetFieldInfo(tag); entries.GetCount() == 1 && merged.IsEmpty()
        && field.source == FieldSource::Iptc && field.kind == FieldKind::SingleLookupList)
        merged.value = ReadFromFile(*entries[0], tag);
    for (int i = 1; i < entries.GetCount() && !quit.stop_requested(); ++i)
        if (!read(entries[i]).Equals(merged.value))
            return {{}, true};
    return merged;
}

} // namespace

MetadataValue ReadFromFile(const IDirEntry& entry, METADATA_TAG tag)
{
    const auto list = ReadFileMetadata(entry.GetPath());
    if (!list)
        return {};
    const auto wanted = [&entry, tag](METADATA_TAG field) {
        return field == tag ? &entry.GetDataManager()->GetFieldDefinition(tag) : nullptr;
    };
    const auto values = ReadFieldValues((*list)->Split(), **list, wanted);
    return values.empty() ? MetadataValue() : values.front();
}

QString MergedValue::GetText() const
{
    if (QString text; value.FormatForDisplay(text))
        return text;
    QStringList texts;
    for (const Item& item : items)
        texts += item.text;
    return texts.join(u", "_s);
}

MergedValueMap MergeValues(const CDirRefTable& entries, const std::vector<METADATA_TAG>& tags,
    CDataManager& dataManager, const std::stop_token& quit)
{
    MergedValueMap values;
    if (entries.IsEmpty() || tags.empty())
        return values;
    const bool comparesAll = entries.GetCount() <= MostCompared;
    std::vector<METADATA_TAG> compared;
    for (const METADATA_TAG tag : tags) {
        values[tag].differs = true;
        if (comparesAll || IsAssignedField(tag) || tag == MDSF_DB_RATING || tag == MDSF_DB_LABEL
            || tag == MDSF_DB_ISTAGGED)
            compared.push_back(tag);
    }
    LoadFromCatalog(entries, compared, dataManager, quit);
    if (comparesAll)
        LoadFromFiles(entries, MDSF_EXIF_MAKE, quit);
    // A folder has a name. All else doesn't differ because one was selected together with pictures.
    const CDirRefTable files = entries.Filter([](const IDirEntry& entry) { return !entry.IsFolder(); });
    (void)orv::ParallelRows(static_cast<int>(compared.size()), 1, [&](int first, int end) {
        for (int i = first; i < end && !quit.stop_requested(); ++i) {
            const METADATA_TAG tag = compared[static_cast<size_t>(i)];
            const CDirRefTable& those = tag < MDSF_DB_AUTHOR || files.IsEmpty() ? entries : files;
            values.at(tag) = IsAssignedField(tag) ? MergeAssignments(tag, those, dataManager, quit)
                : IsMultiValue(dataManager.GetFieldDefinition(tag).GetKind()) ? MergeLists(tag, those, quit)
                                                                              : MergeSingle(tag, those, quit);
        }
    });
    return values;
}
