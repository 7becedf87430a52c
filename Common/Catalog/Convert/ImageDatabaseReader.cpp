#include "Common/Catalog/Convert/ImageDatabaseReader.h"

#include "Common/Base/CodePages.h"
#include "Common/Platform/Files.h"

#include <QStringDecoder>

#include <algorithm>
#include <cstring>

namespace {

#pragma pack(push, 4)
struct TreeHead {
    int32_t count, room, top;
};
struct StoredFolder {
    int32_t flags, itemRecord, firstChild, next, parent;
    char name[40], path[32], label[20];
    int32_t kind;
    uint32_t serial;
};
struct ItemsHead {
    int32_t stamp, count;
};
struct StoredItem {
    int32_t length, flags; // the length is that of the whole item
    int64_t numbers[2];    // its size, and a time
    int32_t imageType;
    uint16_t width, height;
    uint8_t bitsPerPixel, unknown;
    uint16_t pages;
    int32_t more[2];
    uint64_t date;
    char rest[8];
};
#pragma pack(pop)
static_assert(sizeof(StoredFolder) == 120 && sizeof(StoredItem) == 60);

template<typename T>
std::optional<T> Take(std::string_view& bytes)
{
    T value;
    if (bytes.size() < sizeof value)
        return {};
    std::memcpy(&value, bytes.data(), sizeof value);
    bytes.remove_prefix(sizeof value);
    return value;
}

QString Decode(std::string_view text)
{
    QStringDecoder decoder(orv::GetCodePages().windows, QStringDecoder::Flag::Stateless);
    text = text.substr(0, text.find('\0'));
    return decoder(QByteArrayView(text.data(), static_cast<qsizetype>(text.size())));
}

template<size_t Size>
QString Decode(const char (&text)[Size])
{
    return Decode(std::string_view(text, Size));
}

std::optional<QString> TakeText(std::string_view& bytes)
{
    const auto length = Take<uint32_t>(bytes);
    if (!length || *length > bytes.size())
        return {};
    const QString text = Decode(bytes.substr(0, *length));
    bytes.remove_prefix(*length);
    return text;
}

std::optional<CImageDatabaseReader::Item> ParseItem(std::string_view bytes)
{
    const auto stored = Take<StoredItem>(bytes);
    if (!stored)
        return {};
    CImageDatabaseReader::Item item{.size = std::max<int64_t>(std::ranges::min(stored->numbers), 0),
        .width = stored->width,
        .height = stored->height,
        .bitsPerPixel = stored->bitsPerPixel,
        .pages = stored->pages,
        .date = static_cast<FileTime>(stored->date)};
    for (QString* const text : {&item.name, &item.caption, &item.notes, &item.author, &item.keywords}) {
        auto taken = TakeText(bytes);
        if (!taken)
            return {};
        *text = std::move(*taken);
    }
    constexpr int hasNumber = 2, hasPlace = 4; // what stands behind the texts
    if (stored->flags & hasNumber)
        static_cast<void>(Take<int32_t>(bytes));
    if (stored->flags & hasPlace)
        item.place = Take<uint16_t>(bytes).value_or(-1);
    return item;
}

} // namespace

bool CImageDatabaseReader::Open(const QString& path)
{
    // Each program had a signature of its own.
    const auto file = orv::OpenFile(path, QIODevice::ReadOnly);
    uint64_t magic = 0;
    if (!file || (*file)->read(reinterpret_cast<char*>(&magic), sizeof magic) != sizeof magic)
        return false;
    m_file = std::make_unique<orv::CachedRecordFile>(magic);
    if (m_file->Open(path, orv::CachedRecordFile::Access::ReadOnly) != orv::RecordResult::Done)
        return false;
    int32_t treeRecord = 0;
    if (m_file->UserHeader().size() >= qsizetype{sizeof treeRecord})
        std::memcpy(&treeRecord, m_file->UserHeader().constData(), sizeof treeRecord);
    const QByteArray tree = ReadRecord(treeRecord);
    std::string_view bytes(tree.constData(), static_cast<size_t>(tree.size()));
    const auto head = Take<TreeHead>(bytes);
    if (!head || head->count < 1 || static_cast<size_t>(head->count) > bytes.size() / sizeof(StoredFolder))
        return false;
    m_folders.clear();
    for (int i = 0; i < head->count; ++i) {
        const StoredFolder stored = *Take<StoredFolder>(bytes);
        m_folders.push_back({stored.itemRecord, stored.firstChild, stored.next, Decode(stored.name),
            Decode(stored.path), Decode(stored.label), stored.kind, stored.serial});
    }
    m_top = head->top;
    return m_top >= 0 && m_top < head->count;
}

QByteArray CImageDatabaseReader::ReadRecord(int number)
{
    orv::RecordView record;
    if (number < 0 || m_file->ReadRecord(number, record) != orv::RecordResult::Done)
        return {};
    const QByteArray bytes(record.payload.data(), static_cast<qsizetype>(record.payload.size()));
    static_cast<void>(m_file->ReleaseRecord(number));
    return bytes;
}

std::vector<int> CImageDatabaseReader::GetChildren(int folder) const
{
    std::vector<int> children;
    for (int child = GetFolder(folder).firstChild;
         child >= 0 && child < static_cast<int>(m_folders.size()) && children.size() < m_folders.size();
         child = GetFolder(child).next)
        children.push_back(child);
    return children;
}

std::vector<int> CImageDatabaseReader::GetDisks(Kind kind) const
{
    for (const int list : GetChildren(m_top))
        if (GetFolder(list).kind == kind)
            return GetChildren(list);
    return {};
}

std::optional<std::vector<CImageDatabaseReader::Item>> CImageDatabaseReader::ReadItems(int folder)
{
    std::vector<Item> items;
    if (GetFolder(folder).itemRecord < 0)
        return items;
    const QByteArray record = ReadRecord(GetFolder(folder).itemRecord);
    std::string_view bytes(record.constData(), static_cast<size_t>(record.size()));
    const auto head = Take<ItemsHead>(bytes);
    for (int i = 0; head && i < head->count; ++i) {
        uint32_t length = 0;
        if (bytes.size() < sizeof length)
            return {};
        std::memcpy(&length, bytes.data(), sizeof length);
        auto item = length <= bytes.size() ? ParseItem(bytes.substr(0, length)) : std::nullopt;
        if (!item)
            return {};
        items.push_back(std::move(*item));
        bytes.remove_prefix(length);
    }
    return head ? std::optional(std::move(items)) : std::nullopt;
}
