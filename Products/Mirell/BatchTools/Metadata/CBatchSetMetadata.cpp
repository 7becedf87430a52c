#include "Products/Mirell/BatchTools/Metadata/CBatchSetMetadata.h"

#include "Common/Metadata/MetadataValue.h"
#include "Common/Utils/QtValues.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <bit>

using namespace Qt::StringLiterals;
using orv::FileTime;

namespace {

const QString Unchanged = u"*"_s;

// Dates in metadata have no time zone: they are what the clock on the wall showed.
FileTime GetWallClock()
{
    const QDateTime now = QDateTime::currentDateTime();
    return orv::ToFileTime(
        QDateTime(now.date(), QTime(now.time().hour(), now.time().minute(), now.time().second()), Qt::UTC));
}

// Settings keep a place in the list, and behind the values that every catalog has "leave it" and "clear it". Values
// that were added to a catalog follow these two.
int GetValueCount(const SetField& field)
{
    constexpr int Stars = 6;
    return field.tag == MDSF_DB_RATING ? Stars : int(CMetadataFieldDefn::GetBuiltIn(field.tag).GetLookupItems().size());
}

int ToStoredChoice(const SetField& field, int choice)
{
    const int count = GetValueCount(field);
    return choice == CBatchSetMetadata::CItem::LeaveAsIs ? count
        : choice == CBatchSetMetadata::CItem::Clear      ? count + 1
                                                         : choice + (choice < count ? 0 : 2);
}

int FromStoredChoice(const SetField& field, int stored)
{
    const int count = GetValueCount(field);
    return stored < 0 || stored == count ? CBatchSetMetadata::CItem::LeaveAsIs
        : stored == count + 1            ? CBatchSetMetadata::CItem::Clear
                                         : stored - (stored < count ? 0 : 2);
}

int FindValue(const SetField& field, const QString& text)
{
    if (text.isEmpty())
        return CBatchSetMetadata::CItem::Clear;
    const auto values = CMetadataFieldDefn::GetBuiltIn(field.tag).GetLookupItems();
    const auto found = std::ranges::find_if(
        values, [&](const auto& value) { return value.VALUE.compare(text, Qt::CaseInsensitive) == 0; });
    return found == values.end() ? int(CBatchSetMetadata::CItem::LeaveAsIs) : int(found - values.begin());
}

QStringList GetTexts(const orv::RegKey& key, const QString& name)
{
    QStringList texts;
    return key.GetMultiString(name, texts) == orv::RegResult::Done ? texts : QStringList();
}

} // namespace

CBatchSetMetadata::CItem::CItem(const SetField& wanted, FileTime now)
    : field(&wanted)
    , text(Unchanged)
    , date(now)
    , m_now(now)
{
}

bool CBatchSetMetadata::CItem::ChangesNothing() const
{
    if (source >= 0)
        return false;
    return field->kind == SetField::Kind::Choice ? choice == LeaveAsIs
        : field->kind == SetField::Kind::Date    ? !isDated
                                                 : text == Unchanged;
}

void CBatchSetMetadata::CItem::Reset()
{
    source = -1;
    text = Unchanged;
    choice = LeaveAsIs;
    isDated = false;
    date = m_now;
}

void CBatchSetMetadata::CItem::NoteUse()
{
    if (!IsText() || text == Unchanged || text.isEmpty() || recent.contains(text))
        return;
    recent.prepend(text);
    recent = recent.mid(0, MostRecentTexts);
}

void CBatchSetMetadata::CItem::Load(const orv::RegKey& key)
{
    const QString name = QString::fromLatin1(field->name);
    orv::RegKey own;
    own.OpenSubKey(key, name);
    source = int(own.GetDWORD(u"FieldValue"_s, uint32_t(-1)));
    if (source < 0 || source >= MetadataTagCount || !field->TakesFrom(GetFieldInfo(source)))
        source = -1;
    if (IsText())
        text = (field->kind == SetField::Kind::Number ? own : key).GetString(name, Unchanged);
    if (field->kind == SetField::Kind::Choice) {
        constexpr uint32_t NoNumber = ~0U;
        const uint32_t stored = key.GetDWORD(name, NoNumber);
        const auto text = key.GetString(name); // metadata presets have the value itself
        choice = stored == NoNumber && text ? FindValue(*field, *text) : FromStoredChoice(*field, int(stored));
    }
    if (field->kind == SetField::Kind::Date) {
        isDated = own.GetDWORD(u"Enabled"_s, 0) != 0;
        const auto stored = own.QueryValue(u"Value"_s);
        date = stored && stored->size() == sizeof(FileTime) ? FileTime(own.GetQWORD(u"Value"_s)) : m_now;
    }
}

void CBatchSetMetadata::CItem::Save(const orv::RegKey& key) const
{
    const QString name = QString::fromLatin1(field->name);
    orv::RegKey own;
    own.OpenSubKey(key, name);
    switch (field->kind) {
    case SetField::Kind::Choice:
        key.SetDWORD(name, uint32_t(ToStoredChoice(*field, choice)));
        break;
    case SetField::Kind::Date: {
        const auto bytes = std::bit_cast<std::array<char, sizeof(FileTime)>>(date);
        own.SetDWORD(u"Enabled"_s, isDated);
        own.SetBinary(u"Value"_s, QByteArrayView(bytes));
        break;
    }
    case SetField::Kind::Number:
        own.SetString(name, text);
        break;
    default:
        key.SetString(name, text);
        return;
    }
    own.SetDWORD(u"FieldValue"_s, uint32_t(source));
}

CBatchSetMetadata::CBatchSetMetadata(const QString& keyPath)
    : m_keyPath(keyPath + u"\\BatchSetMetadata"_s)
{
    const FileTime now = GetWallClock();
    const orv::RegKey recent = Key(u"RecentlyUsed"_s), stored = Key(u"StoredText"_s);
    for (const SetField& field : GetSetFields()) {
        CItem& item = items.emplace_back(field, now);
        if (item.IsText()) {
            item.recent = GetTexts(recent, QString::fromLatin1(field.name));
            item.stored = GetTexts(stored, QString::fromLatin1(field.name));
        }
    }
    if (const orv::RegKey root(orv::RegRoot::User, m_keyPath); !root.GetString(u"Version"_s))
        root.SetString(u"Version"_s, u"1.0"_s);
    Load(u"LastUsed"_s);
}

CBatchSetMetadata::CItem& CBatchSetMetadata::Find(METADATA_TAG tag)
{
    return *std::ranges::find(items, tag, [](const CItem& item) { return item.field->tag; });
}

void CBatchSetMetadata::ResetAll()
{
    for (CItem& item : items)
        item.Reset();
    onlyEmpty = isKept = false;
    startNumber = 1;
}

orv::RegKey CBatchSetMetadata::Key(const QString& name) const
{
    return {orv::RegRoot::User, m_keyPath + u'\\' + name};
}

void CBatchSetMetadata::Load(const QString& name)
{
    const orv::RegKey key = Key(name);
    for (CItem& item : items)
        item.Load(key);
    onlyEmpty = key.GetDWORD(u"BatchSetMetadataOnlyEmpty"_s, 0) != 0;
    hidesLog = key.GetDWORD(u"BatchSetMetadataAutoClose"_s, 0) != 0;
    isKept = key.GetDWORD(u"BatchSetMetadataSaveAsDefault"_s, 0) != 0;
    startNumber = std::max(0, int(key.GetDWORD(u"BatchSetMetadataStartAtNumbers"_s, 1)));
}

QString CBatchSetMetadata::GetText() const
{
    QJsonObject all{{u"onlyEmpty"_s, onlyEmpty}, {u"startNumber"_s, startNumber}, {u"isKept"_s, isKept}};
    for (const CItem& item : items)
        if (!item.ChangesNothing())
            all[QLatin1StringView(item.field->name)] = QJsonArray{item.source,
                item.IsText()                                    ? QJsonValue(item.text)
                    : item.field->kind == SetField::Kind::Choice ? QJsonValue(item.choice)
                    : item.isDated                               ? QJsonValue(FormatIsoDate(item.date))
                                                                 : QJsonValue()};
    return QString::fromUtf8(QJsonDocument(all).toJson(QJsonDocument::Compact));
}

bool CBatchSetMetadata::SetText(const QString& text)
{
    const QJsonDocument document = QJsonDocument::fromJson(text.toUtf8());
    if (!text.isEmpty() && !document.isObject())
        return false;
    ResetAll();
    const QJsonObject all = document.object();
    onlyEmpty = all[u"onlyEmpty"_s].toBool();
    isKept = all[u"isKept"_s].toBool();
    startNumber = all[u"startNumber"_s].toInt(1);
    for (CItem& item : items) {
        const QJsonArray values = all[QLatin1StringView(item.field->name)].toArray();
        if (values.size() != 2)
            continue;
        item.source = values[0].toInt(-1);
        if (item.IsText())
            item.text = values[1].toString();
        else if (item.field->kind == SetField::Kind::Choice)
            item.choice = values[1].toInt(CItem::LeaveAsIs);
        else if (item.isDated = values[1].isString(); item.isDated)
            item.date = ParseMetadataDate(values[1].toString());
    }
    return true;
}

bool CBatchSetMetadata::SaveTemplate(const QString& name) const
{
    if (name.trimmed().isEmpty() || name.contains(u'\\')) // that would be two
        return false;
    orv::CRegistryTransaction together;
    const orv::RegKey key = Key(u"Templates\\"_s + name);
    for (const CItem& item : items)
        item.Save(key);
    key.SetDWORD(u"BatchSetMetadataOnlyEmpty"_s, onlyEmpty);
    key.SetDWORD(u"BatchSetMetadataAutoClose"_s, hidesLog);
    key.SetDWORD(u"BatchSetMetadataStartAtNumbers"_s, uint32_t(startNumber));
    key.SetDWORD(u"BatchSetMetadataSaveAsDefault"_s, isKept);
    return together.Commit() == orv::RegResult::Done;
}

void CBatchSetMetadata::RememberLog(bool isHidden) const
{
    Key(u"LastUsed"_s).SetDWORD(u"BatchSetMetadataAutoClose"_s, isHidden);
}

void CBatchSetMetadata::SaveLastUsed(bool wasUsed)
{
    const orv::CRegistryTransaction together;
    const orv::RegKey last = Key(u"LastUsed"_s);
    if (wasUsed && isKept) {
        for (const CItem& item : items)
            item.Save(last);
        last.SetDWORD(u"BatchSetMetadataOnlyEmpty"_s, onlyEmpty);
        last.SetDWORD(u"BatchSetMetadataStartAtNumbers"_s, uint32_t(startNumber));
    }
    last.SetDWORD(u"BatchSetMetadataSaveAsDefault"_s, isKept);

    const orv::RegKey recent = Key(u"RecentlyUsed"_s), stored = Key(u"StoredText"_s);
    for (CItem& item : items) {
        if (!item.IsText())
            continue;
        if (wasUsed)
            item.NoteUse();
        recent.SetMultiString(QString::fromLatin1(item.field->name), item.recent);
        stored.SetMultiString(QString::fromLatin1(item.field->name), item.stored);
    }
}

QStringList CBatchSetMetadata::GetTemplateNames() const
{
    return Key(u"Templates"_s).EnumSubKeys();
}

void CBatchSetMetadata::LoadTemplate(const QString& name)
{
    Load(u"Templates\\"_s + name);
}

bool CBatchSetMetadata::DeleteTemplate(const QString& name) const
{
    const orv::RegResult result = orv::DeleteRegistryTree({orv::RegRoot::User, m_keyPath + u"\\Templates"_s}, name);
    return result == orv::RegResult::Done || result == orv::RegResult::NotFound;
}

int CBatchSetMetadata::GetLastPage() const
{
    return int(orv::RegKey(orv::RegRoot::User, m_keyPath).GetDWORD(u"LastTab"_s, 0));
}

void CBatchSetMetadata::SetLastPage(int page) const
{
    orv::RegKey(orv::RegRoot::User, m_keyPath).SetDWORD(u"LastTab"_s, uint32_t(page));
}
