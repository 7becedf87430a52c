// The order of listings. Every value is asked once, then only keys are compared: an entry asked by each comparison
// would cost seconds in a folder of 100,000.
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Folders/NameSortKey.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Utils/PathUtils.h"

#include <cmath>
#include <limits>
#include <numeric>

namespace {

struct TextRange {
    uint32_t begin = 0, length = 0;
};

struct SortItem {
    int place = 0; // what stands before every value: chosen places, folders, entries without a value
    double number = 0;
    TextRange text, name;
    uint32_t index = 0;
};

// A number, a text, or nothing when the entry has no value.
struct SortValue {
    bool exists = false;
    double number = 0;
    QString text;
};

SortValue Number(double value)
{
    return {.exists = value > 0, .number = value, .text = {}};
}
SortValue Time(orv::FileTime time)
{
    return Number(static_cast<double>(static_cast<uint64_t>(time) / 10'000));
}
SortValue Text(const QString& text)
{
    return {.exists = !text.isEmpty(), .number = 0, .text = text};
}

SortValue GetSortValue(const IDirEntry& entry, int field)
{
    constexpr LoadMode loaded = LoadMode::Loaded;
    const double width = entry.GetWidth(loaded).value_or(0), height = entry.GetHeight(loaded).value_or(0);
    switch (field) {
    case 5:
        return Text(entry.IsFolder() ? entry.GetName() : orv::ReplaceFileExtension(entry.GetName(), {}));
    case 6:
        return Text(entry.GetPath());
    case 7:
        return Text(entry.GetTypeName());
    case 8:
    case 9:
        return Number(static_cast<double>(entry.GetFileSize(loaded).value_or(-1)) + 1);
    case 10:
        return Time(entry.GetModifiedTime(loaded));
    case 11:
        return Time(entry.GetCreatedTime(loaded));
    case 12:
        return Time(entry.GetAccessedTime(loaded));
    case 13:
        return Number(entry.IsReadOnly());
    case 14:
        return Number(entry.IsHidden());
    case 17:
        return Text(entry.GetAuthor(loaded));
    case 18:
        return Time(entry.GetCatalogDate(loaded));
    case 19:
        return Text(entry.GetCaption(loaded));
    case 20:
        return Text(entry.GetNotes(loaded));
    case 21:
        return Number(entry.GetRating(loaded));
    case 24:
        return Number(entry.IsTagged(loaded));
    case 31:
        return Text(entry.GetLabel(loaded));
    case 46:
        return Number(entry.GetBitDepth(loaded).value_or(0));
    case 48:
        return Number(height);
    case 49:
        return Number(entry.GetPageCount(loaded).value_or(0));
    case 51:
        return Number(width);
    case 52:
        return Number(width * height * entry.GetBitDepth(loaded).value_or(0) * entry.GetPageCount(loaded).value_or(1));
    case 53:
    case 55:
        return Number(width * height);
    case 89:
        return Time(entry.GetExifDate(loaded));
    default:
        MetadataValue value;
        if (double number = 0; entry.GetMetadata(field, value, loaded) && value.GetDouble(number))
            return {.exists = true, .number = number, .text = {}};
        if (orv::FileTime time{}; value.GetFileTime(time))
            return Time(time);
        QString text;
        return value.FormatForDisplay(text) ? Text(text) : SortValue();
    }
}

int GetManualPlace(const IDirEntry& entry, ListingSort::Manual manual)
{
    using Manual = ListingSort::Manual;
    const int place = manual == Manual::Category ? entry.GetCategorySortOrder()
        : manual == Manual::Collection           ? entry.GetCollectionSortOrder()
                                                 : entry.GetSortOrder();
    return place <= 0 ? std::numeric_limits<int>::max() : place; // places begin at 1; a new record has 0
}

} // namespace

bool CDirRefTable::SortEntries(const ListingSort& sort, const std::stop_token& quit)
{
    std::u16string letters; // of all keys, one behind the other
    letters.reserve(Read().size() * 24);
    std::vector<SortItem> items(Read().size());
    const bool manual = sort.manual != ListingSort::Manual::None;

    for (uint32_t i = 0; i < items.size(); ++i) {
        if (i % 1024 == 0 && quit.stop_requested())
            return false;
        const IDirEntry& entry = *Read()[i];
        SortItem& item = items[i];
        item.index = i;
        item.name.begin = static_cast<uint32_t>(letters.size());
        AppendNameSortKey(entry.GetName(), letters);
        item.name.length = static_cast<uint32_t>(letters.size()) - item.name.begin;
        if (manual)
            item.place = GetManualPlace(entry, sort.manual);
        else if (!sort.foldersFirst || !entry.IsFolder())
            item.place = sort.archivesFirst && entry.IsArchive() ? 2 : 4;
        if (sort.field == 4)
            continue;
        const SortValue value = GetSortValue(entry, sort.field);
        if (!manual && !value.exists)
            ++item.place;
        item.number = value.number;
        item.text.begin = static_cast<uint32_t>(letters.size());
        AppendNameSortKey(value.text, letters);
        item.text.length = static_cast<uint32_t>(letters.size()) - item.text.begin;
    }

    const auto compare = [&](TextRange a, TextRange b) {
        return std::u16string_view(letters)
            .substr(a.begin, a.length)
            .compare(std::u16string_view(letters).substr(b.begin, b.length));
    };
    const auto isBefore = [&](const SortItem& a, const SortItem& b) {
        if (a.place != b.place)
            return a.place < b.place;
        if (a.number != b.number)
            return (a.number < b.number) != sort.descending;
        int order = compare(a.text, b.text);
        if (order == 0)
            order = compare(a.name, b.name);
        return order != 0 ? (order < 0) != sort.descending : a.index < b.index;
    };
    std::sort(items.begin(), items.end(), isBefore);
    if (quit.stop_requested())
        return false;

    Entries& entries = Edit();
    Entries sorted;
    sorted.reserve(entries.size());
    for (const SortItem& item : items)
        sorted.push_back(std::move(entries[item.index]));
    entries = std::move(sorted);
    return true;
}

void CDirRefTable::SortByPath()
{
    std::vector<std::pair<QString, DirEntryRefCountPtr>> paths;
    Entries& entries = Edit();
    paths.reserve(entries.size());
    for (DirEntryRefCountPtr& entry : entries)
        paths.emplace_back(entry->GetPath(), std::move(entry));
    std::stable_sort(paths.begin(), paths.end(),
        [](const auto& a, const auto& b) { return a.first.compare(b.first, Qt::CaseInsensitive) < 0; });
    std::transform(paths.begin(), paths.end(), entries.begin(), [](auto& path) { return std::move(path.second); });
}
