// The order of listings. Every value is asked once, then only keys are compared: an entry asked by each comparison
// would cost seconds in a folder of 100,000.
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Folders/NameSortKey.h"
#include "Common/Metadata/Fields.h"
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
    double number = 0, second = 0;
    TextRange text, name;
    uint32_t index = 0;
};

// A number, a text, or nothing when the entry has no value.
struct SortValue {
    bool exists = false;
    double number = 0;
    QString text;
    double second = 0; // decides between equal numbers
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

SortValue GetSortValue(const IDirEntry& entry, METADATA_TAG field)
{
    constexpr LoadMode loaded = LoadMode::Loaded;
    const double width = entry.GetWidth(loaded).value_or(0), height = entry.GetHeight(loaded).value_or(0);
    switch (field) {
    case MDSF_FILE_BASENAME:
        return Text(entry.IsFolder() ? entry.GetName() : orv::ReplaceFileExtension(entry.GetName(), {}));
    case MDSF_FILE_LOCATION:
        return Text(entry.GetPath());
    case MDSF_FILE_TYPE:
        return Text(entry.GetTypeName());
    case MDSF_FILE_SIZE:
    case MDSF_FILE_SIZETEXT:
        return Number(static_cast<double>(entry.GetFileSize(loaded).value_or(-1)) + 1);
    case MDSF_FILE_MODIFIED:
        return Time(entry.GetModifiedTime(loaded));
    case MDSF_FILE_CREATED:
        return Time(entry.GetCreatedTime(loaded));
    case MDSF_FILE_ACCESSED:
        return Time(entry.GetAccessedTime(loaded));
    case MDSF_DB_AUTHOR:
        return Text(entry.GetAuthor(loaded));
    case MDSF_DB_DATE:
        return Time(entry.GetCatalogDate(loaded));
    case MDSF_DB_CAPTION:
        return Text(entry.GetCaption(loaded));
    case MDSF_DB_NOTES:
        return Text(entry.GetNotes(loaded));
    case MDSF_DB_RATING:
        return Number(entry.GetRating(loaded));
    case MDSF_DB_LABEL:
        return Text(entry.GetLabel(loaded));
    case MDSF_IMAGE_BPP:
        return Number(entry.GetBitDepth(loaded).value_or(0));
    case MDSF_IMAGE_HEIGHT:
        return Number(height);
    case MDSF_IMAGE_NUM_PAGES:
        return Number(entry.GetPageCount(loaded).value_or(0));
    case MDSF_IMAGE_WIDTH:
        return Number(width);
    case MDSF_IMAGE_UNCOMPRESSED_SIZE:
        return Number(width * height * entry.GetBitDepth(loaded).value_or(0) * entry.GetPageCount(loaded).value_or(1));
    case MDSF_IMAGE_PROPERTIES: { // as they are shown: 48 bits stand after 24, whatever the size
        SortValue value = Number(entry.GetBitDepth(loaded).value_or(0));
        value.second = width * height + std::ldexp(width, -20); // the wider one of as many pixels
        return value;
    }
    case MDSF_IMAGE_DIMENSIONS:
        return Number(width * height);
    case MDSF_EXIF_DATETIMEORIGINAL:
        return Time(entry.GetExifDate(loaded));
    default:
        MetadataValue value;
        if (double number = 0; entry.GetMetadata(field, value, loaded) && value.GetDouble(number)) {
            const bool isFlag = GetFieldInfo(field).kind == FieldKind::Boolean; // those that have it come first
            return {.exists = true, .number = isFlag ? -number : number, .text = {}};
        }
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
        if (sort.field == MDSF_FILE_NAME)
            continue;
        const SortValue value = GetSortValue(entry, sort.field);
        if (!manual && !value.exists)
            ++item.place;
        item.number = value.number;
        item.second = value.second;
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
        if (a.second != b.second)
            return (a.second < b.second) != sort.descending;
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
