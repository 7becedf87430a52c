#include "Common/Metadata/IptcMetadata.h"

#include "Common/Metadata/MetadataValue.h"
#include "Common/Metadata/Private/Text.h"
#include "Common/Utils/QtValues.h"

using namespace Qt::StringLiterals;

namespace {

constexpr uint32_t CharacterSet = IptcKey(1, 90);
constexpr uint32_t RecordVersion = IptcKey(2, 0);
constexpr int XmpOnlyRecord = 99;

struct Dataset {
    uint32_t key = 0;
    QByteArray whole; // with its header of 5 bytes
    QByteArray value;
};

// A dataset: 0x1C, record, dataset, size, value. Sizes above 32767 have another form that nobody writes.
std::vector<Dataset> ListDatasets(const QByteArray& bytes)
{
    std::vector<Dataset> datasets;
    const auto byte = [&bytes](qsizetype at) { return static_cast<uint8_t>(bytes[at]); };
    for (qsizetype at = 0; at + 5 <= bytes.size() && byte(at) == 0x1C;) {
        const int size = byte(at + 3) << 8 | byte(at + 4);
        if (size > 32767 || at + 5 + size > bytes.size())
            break;
        datasets.push_back({IptcKey(byte(at + 1), byte(at + 2)), bytes.mid(at, 5 + size), bytes.mid(at + 5, size)});
        at += 5 + size;
    }
    return datasets;
}

int RecordOf(uint32_t key)
{
    return static_cast<int>(key & 0xFFFF);
}

// The order in files: by record, then by dataset.
uint32_t FileOrder(uint32_t key)
{
    return key << 16 | key >> 16;
}

Dataset MakeDataset(uint32_t key, QByteArray value)
{
    // Cut at a letter, not within one.
    constexpr qsizetype MaxSize = 32767;
    if (value.size() > MaxSize) {
        qsizetype end = MaxSize;
        while (end > 0 && (value[end] & 0xC0) == 0x80)
            --end;
        value.truncate(end);
    }
    QByteArray whole;
    whole += '\x1C';
    whole += static_cast<char>(RecordOf(key));
    whole += static_cast<char>(key >> 16);
    whole += static_cast<char>(value.size() >> 8);
    whole += static_cast<char>(value.size());
    whole += value;
    return {key, whole, value};
}

} // namespace

IptcMetadata IptcMetadata::Parse(const QByteArray& datasets)
{
    IptcMetadata metadata;
    for (const Dataset& dataset : ListDatasets(datasets)) {
        if (RecordOf(dataset.key) != 2 || dataset.key == RecordVersion)
            continue;
        const QString text = orv::CutAtZero(orv::ReadForeignText(dataset.value));
        if (text.isEmpty())
            continue;
        if (const IptcItem* known = metadata.FindItem(dataset.key))
            const_cast<IptcItem*>(known)->texts += text;
        else
            metadata.Add({dataset.key, {text}});
    }
    return metadata;
}

QByteArray IptcMetadata::MergeInto(const QByteArray& old) const
{
    std::vector<Dataset> datasets = ListDatasets(old);
    const bool wasUtf8 = std::any_of(datasets.begin(), datasets.end(),
        [](const Dataset& one) { return one.key == CharacterSet && one.value == "\x1B%G"; });
    std::erase_if(datasets, [this](const Dataset& one) { return FindItem(one.key); });
    const auto toUtf8 = [](const Dataset& one) {
        return RecordOf(one.key) == 2 && one.key != RecordVersion ? orv::ReadForeignText(one.value).toUtf8()
                                                                  : one.value;
    };
    // Nobody can be sure of an encoding that isn't named. All texts of a file have the same, so they are turned into
    // UTF-8 only when a new text needs it.
    const auto isPlain = [](const IptcItem& item) {
        return std::ranges::all_of(item.texts,
            [](const QString& text) { return std::ranges::all_of(text, [](QChar c) { return c < QChar(0x80); }); });
    };
    const bool staysForeign = !wasUtf8 && std::ranges::all_of(m_items, isPlain)
        && std::ranges::any_of(datasets, [&](const Dataset& one) { return toUtf8(one) != one.value; });
    if (!staysForeign) {
        std::erase_if(datasets, [](const Dataset& one) { return one.key == CharacterSet; });
        for (Dataset& dataset : datasets)
            if (const QByteArray text = toUtf8(dataset); !wasUtf8 && text != dataset.value)
                dataset = MakeDataset(dataset.key, text);
    }

    for (const IptcItem& item : m_items)
        if (RecordOf(item.key) != XmpOnlyRecord)
            for (const QString& text : item.texts)
                if (!text.isEmpty())
                    datasets.push_back(MakeDataset(item.key, text.toUtf8()));
    if (datasets.empty())
        return {};
    if (!staysForeign)
        datasets.push_back(MakeDataset(CharacterSet, "\x1B%G"));
    std::stable_sort(datasets.begin(), datasets.end(),
        [](const Dataset& a, const Dataset& b) { return FileOrder(a.key) < FileOrder(b.key); });

    QByteArray merged;
    for (const Dataset& dataset : datasets)
        merged += dataset.whole;
    return merged;
}

const IptcItem* IptcMetadata::FindItem(uint32_t key) const
{
    const auto found
        = std::find_if(m_items.begin(), m_items.end(), [key](const IptcItem& item) { return item.key == key; });
    return found == m_items.end() ? nullptr : &*found;
}

void IptcMetadata::Add(IptcItem item)
{
    Remove(item.key);
    const auto place
        = std::find_if(m_items.begin(), m_items.end(), [&item](const IptcItem& one) { return one.key > item.key; });
    m_items.insert(place, std::move(item));
}

void IptcMetadata::Remove(uint32_t key)
{
    std::erase_if(m_items, [key](const IptcItem& item) { return item.key == key; });
}

orv::FileTime IptcMetadata::GetDate(uint32_t dateKey, uint32_t timeKey) const
{
    const IptcItem* date = FindItem(dateKey);
    const IptcItem* time = FindItem(timeKey);
    QString text = date ? date->GetText() : QString(); // "20240131"
    if (text.size() < 8)
        return orv::FileTime::None;
    if (!text.contains(u'-') && !text.contains(u':'))
        text = text.left(4) + u'-' + text.mid(4, 2) + u'-' + text.mid(6, 2);
    if (const QString clock = time ? time->GetText() : QString(); clock.size() >= 6) // "130509+0100"
        text += u' ' + clock.left(2) + u':' + clock.mid(2, 2) + u':' + clock.mid(4, 2);
    return ParseMetadataDate(text);
}

void IptcMetadata::SetDate(uint32_t dateKey, uint32_t timeKey, orv::FileTime date)
{
    const QDateTime value = orv::ToQDateTime(date).toUTC();
    Add({dateKey, value.isValid() ? QStringList{value.toString(u"yyyyMMdd"_s)} : QStringList()});
    Add({timeKey, value.isValid() ? QStringList{value.toString(u"HHmmss"_s) + u"+0000"_s} : QStringList()});
}
