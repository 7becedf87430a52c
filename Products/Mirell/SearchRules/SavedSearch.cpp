#include "Products/Mirell/SearchRules/SavedSearch.h"

#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/SearchRules/CStoredBytes.h"

#include <algorithm>

// A file begins with "SRCH", a version and the number of its parts; each part is its kind, its length and that many
// bytes. All numbers are little-endian, texts are UTF-16. What a reader doesn't know it leaves out.
namespace {

constexpr char s_magic[] = "SRCH";
constexpr uint32_t s_version = 0x00020000;
constexpr uint32_t s_noScan = 0x80000000; // of the basic options: the folders aren't looked through first
constexpr qint64 s_largestFile = 1 << 20;

enum class Part : int32_t {
    Options = 1,
    FileMask = 2,
    Words = 3,
    Categories = 4,
    Folders = 5,
    Rule = 6,
    ItemsOfRule = 7
};
enum class ValueKind : int32_t { None = 0, Text = 1, Date = 2, Rational = 3, Integer = 4, Double = 5, Item = 6 };

const QString s_extension = QStringLiteral(".search");

QString PathOf(const QString& name)
{
    return orv::PathCombine(orv::CGlobalOptions::GetSavedSearchesFolder(), name + s_extension);
}

// Each text ends with a zero, the list with one more.
void WriteTexts(CStoredBytes& out, const QStringList& texts)
{
    for (const QString& text : texts) {
        for (const QChar letter : text)
            out << letter.unicode();
        out << uint16_t(0);
    }
    out << uint16_t(0);
}

QByteArray ToBytes(const QStringList& texts)
{
    QByteArray bytes;
    CStoredBytes out(&bytes);
    WriteTexts(out, texts);
    return bytes;
}

QStringList ReadTexts(const QByteArray& bytes)
{
    QStringList texts;
    QString text;
    CStoredBytes in(bytes);
    for (uint16_t letter = 0; !in.atEnd();) {
        in >> letter;
        if (letter != 0) {
            text += QChar(letter);
            continue;
        }
        if (text.isEmpty())
            break;
        texts.append(std::exchange(text, {}));
    }
    return texts;
}

ValueKind KindOf(const CSearchProperty& rule)
{
    switch (rule.GetKind()) {
    case CSearchProperty::Kind::Text:
        return ValueKind::Text;
    case CSearchProperty::Kind::Date:
        return ValueKind::Date;
    case CSearchProperty::Kind::Rational:
        return ValueKind::Rational;
    case CSearchProperty::Kind::Integer:
        return ValueKind::Integer;
    case CSearchProperty::Kind::Double:
        return ValueKind::Double;
    case CSearchProperty::Kind::List:
        return ValueKind::Item;
    default:
        return ValueKind::None;
    }
}

QByteArray ToBytes(const CSearchProperty& rule)
{
    QByteArray bytes;
    CStoredBytes out(&bytes);
    using enum typQueryPhraseOper;
    const size_t count = rule.oper == Between || rule.oper == InLast ? 2 : 1;
    const ValueKind kind = KindOf(rule);
    // A "no" is stored as "is not".
    const auto oper = kind == ValueKind::None && !rule.yes ? NotEqual : rule.oper;
    out << static_cast<qint64>(rule.GetField()) << static_cast<int32_t>(oper) << static_cast<int32_t>(kind);
    switch (kind) {
    case ValueKind::Text:
        WriteTexts(out, {rule.text});
        break;
    case ValueKind::Date:
        for (size_t i = 0; i < count; ++i)
            out.WriteDate(rule.dates[rule.oper == AtMost ? 1 : i]);
        break;
    case ValueKind::Rational:
        for (size_t i = 0; i < count; ++i)
            out << rule.rationals[i].numerator << rule.rationals[i].denominator;
        break;
    case ValueKind::Integer:
        for (size_t i = 0; i < count; ++i)
            out << static_cast<uint32_t>(static_cast<int32_t>(rule.numbers[i]));
        break;
    case ValueKind::Double:
        for (size_t i = 0; i < count; ++i)
            out << rule.numbers[i];
        break;
    case ValueKind::Item:
        for (const int64_t item : rule.chosen)
            out << static_cast<qint64>(item);
        break;
    case ValueKind::None:
        break;
    }
    return bytes;
}

std::optional<CSearchProperty> ToRule(const QByteArray& bytes)
{
    CStoredBytes in(bytes);
    qint64 field = 0;
    int32_t oper = 0, kind = 0;
    in >> field >> oper >> kind;
    if (in.status() != QDataStream::Ok || field < 0 || field >= MetadataTagCount)
        return {};
    CSearchProperty rule(static_cast<METADATA_TAG>(field));
    if (rule.GetKind() == CSearchProperty::Kind::None || KindOf(rule) != static_cast<ValueKind>(kind))
        return {};
    using enum typQueryPhraseOper;
    rule.yes = oper != static_cast<int>(NotEqual);
    const auto operators = rule.GetOperators();
    if (const auto known = std::find(operators.begin(), operators.end(), static_cast<typQueryPhraseOper>(oper));
        known != operators.end())
        rule.oper = *known;

    const auto values = bytes.mid(16);
    if (KindOf(rule) == ValueKind::Text) {
        rule.text = ReadTexts(values).join(u' ');
        return rule;
    }
    for (size_t i = 0; !in.atEnd() && in.status() == QDataStream::Ok; ++i) {
        const size_t place = std::min<size_t>(i, 1);
        uint32_t number = 0;
        qint64 item = 0;
        switch (KindOf(rule)) {
        case ValueKind::Date:
            rule.dates[rule.oper == AtMost ? 1 : place] = in.ReadDate();
            break;
        case ValueKind::Rational:
            in >> rule.rationals[place].numerator >> rule.rationals[place].denominator;
            break;
        case ValueKind::Integer:
            in >> number;
            rule.numbers[place] = static_cast<int32_t>(number);
            break;
        case ValueKind::Double:
            in >> rule.numbers[place];
            break;
        case ValueKind::Item:
            in >> item;
            rule.chosen.push_back(item);
            break;
        default:
            return rule;
        }
    }
    return in.status() == QDataStream::Ok ? std::optional(rule) : std::nullopt;
}

QStringList GetItems(const CSearchProperty& rule, const CMetadataHandler& fields)
{
    QStringList texts;
    for (const int64_t id : rule.chosen)
        if (const auto item = fields.GetFieldDefinition(rule.GetField()).FindLookupItemByID(id))
            texts << item->VALUE;
    return texts + rule.unknown;
}

// One that this catalog doesn't have finds nothing.
void ChooseItems(CSearchProperty& rule, const QStringList& texts, CMetadataHandler& fields)
{
    rule.chosen.clear();
    for (const QString& text : texts) {
        const auto item = fields.FindLookupItem(rule.GetField(), text);
        rule.chosen.push_back(item ? item->LLITEM_ID : -1);
        if (!item)
            rule.unknown << text;
    }
}

using Parts = std::vector<std::pair<Part, QByteArray>>;

orv::Result<Parts> ReadParts(const QString& name)
{
    const orv::Result<QByteArray> file = orv::ReadWholeFile(PathOf(name), s_largestFile);
    if (!file)
        return tl::unexpected(file.error());
    CStoredBytes in(*file);
    QByteArray magic(4, '\0');
    uint32_t version = 0;
    int32_t count = 0;
    in.readRawData(magic.data(), 4);
    in >> version >> count;
    if (magic != s_magic || count <= 0 || in.status() != QDataStream::Ok)
        return orv::Failure("no saved search");

    Parts parts;
    for (int32_t i = 0; i < count; ++i) {
        int32_t kind = 0, length = 0;
        in >> kind >> length;
        if (in.status() != QDataStream::Ok || length < 0)
            return orv::Failure("the saved search ends too early");
        if (length > in.device()->bytesAvailable()) // half a word or rule would find other pictures
            return i + 1 == count ? orv::Result<Parts>(parts) : orv::Failure("the saved search ends too early");
        QByteArray part(length, '\0');
        in.readRawData(part.data(), static_cast<int>(part.size()));
        parts.emplace_back(static_cast<Part>(kind), part);
    }
    return parts;
}

orv::Result<> WriteParts(const QString& name, const Parts& parts)
{
    QByteArray file;
    CStoredBytes out(&file);
    out.writeRawData(s_magic, 4);
    out << s_version << static_cast<int32_t>(parts.size());
    for (const auto& [part, bytes] : parts) {
        out << static_cast<int32_t>(part) << static_cast<int32_t>(bytes.size());
        out.writeRawData(bytes.data(), static_cast<int>(bytes.size()));
    }

    if (auto made = orv::CreateFolders(orv::CGlobalOptions::GetSavedSearchesFolder()); !made)
        return made;
    orv::CFileReplacement target(PathOf(name));
    if (auto opened = target.Open(); !opened)
        return opened;
    if (auto written = target.Write(file); !written)
        return written;
    return target.Commit();
}

} // namespace

orv::Result<SavedSearch> LoadSavedSearch(const QString& name, CMetadataHandler* fields)
{
    const orv::Result<Parts> parts = ReadParts(name);
    if (!parts)
        return tl::unexpected(parts.error());
    SavedSearch search;
    bool isRuleKnown = false; // the last one
    for (const auto& [kind, part] : *parts)
        switch (kind) {
        case Part::Options: {
            uint32_t basicOptions = 0;
            int32_t type = 0;
            CStoredBytes(part) >> search.textOptions >> type >> basicOptions;
            search.isLimited = type != 0;
            search.withSubcategories = basicOptions & 1;
            search.withSubfolders = basicOptions & 2;
            search.catalogOnly = basicOptions & s_noScan;
            break;
        }
        case Part::FileMask:
            search.fileMask = ReadTexts(part).value(0);
            break;
        case Part::Words:
            search.words = ReadTexts(part);
            break;
        case Part::Categories:
            search.categories = ReadTexts(part);
            break;
        case Part::Folders:
            search.folders = ReadTexts(part);
            search.hasLostFolders = search.folders.isEmpty(); // without any there is no such part
            break;
        case Part::Rule:
            if (auto rule = ToRule(part); (isRuleKnown = rule.has_value()))
                search.rules.push_back(std::move(*rule));
            break;
        case Part::ItemsOfRule:
            if (isRuleKnown && fields)
                ChooseItems(search.rules.back(), ReadTexts(part), *fields);
            break;
        }
    return search;
}

orv::Result<> SaveSavedSearch(const QString& name, const SavedSearch& search, const CMetadataHandler* fields)
{
    Parts parts;
    QByteArray options;
    CStoredBytes(&options) << search.textOptions << static_cast<int32_t>(search.isLimited)
                           << ((search.catalogOnly ? s_noScan : 0U) | (search.withSubcategories ? 1U : 0U)
                                  | (search.withSubfolders ? 2U : 0U));
    parts.emplace_back(Part::Options, options);
    const auto addTexts = [&](Part part, QStringList texts) {
        texts.removeAll(QString());
        if (texts.isEmpty())
            return;
        parts.emplace_back(part, ToBytes(texts));
    };
    addTexts(Part::FileMask, {search.fileMask});
    addTexts(Part::Words, search.words);
    addTexts(Part::Categories, search.categories);
    addTexts(Part::Folders, search.folders);
    for (const CSearchProperty& rule : search.rules)
        if (rule.CanBeAsked()) {
            parts.emplace_back(Part::Rule, ToBytes(rule));
            if (fields)
                addTexts(Part::ItemsOfRule, GetItems(rule, *fields));
        }
    return WriteParts(name, parts);
}

// Calls it with the folders of each; it answers whether it has changed them.
static orv::Result<> ChangeFoldersOfSavedSearches(const std::function<bool(QStringList& folders)>& change)
{
    orv::Result<> done;
    for (const QString& name : EnumSavedSearches()) {
        orv::Result<Parts> parts = ReadParts(name);
        if (!parts)
            continue;
        bool hasChanged = false;
        for (auto& [kind, part] : *parts)
            if (QStringList folders = kind == Part::Folders ? ReadTexts(part) : QStringList(); change(folders)) {
                part = ToBytes(folders);
                hasChanged = true;
            }
        if (hasChanged)
            if (auto written = WriteParts(name, *parts); !written)
                done = written;
    }
    return done;
}

orv::Result<> FollowMoveInSavedSearches(const QString& from, const QString& to)
{
    return ChangeFoldersOfSavedSearches([&](QStringList& folders) {
        bool hasMoved = false;
        for (QString& folder : folders)
            if (orv::IsBelowFolder(folder, from) && !orv::FileExists(folder)) { // a part of it may have stayed
                folder = to + folder.mid(from.size());
                hasMoved = true;
            }
        return hasMoved;
    });
}

orv::Result<> ForgetInSavedSearches(const std::function<bool(const QString& path)>& goes)
{
    return ChangeFoldersOfSavedSearches([&](QStringList& folders) { return folders.removeIf(goes) > 0; });
}

QStringList EnumSavedSearches()
{
    QStringList names;
    for (const QString& path : orv::ListFolderFiles(orv::CGlobalOptions::GetSavedSearchesFolder(), s_extension))
        if (!orv::IsFolder(path))
            names.append(orv::GetFileNamePart(path).chopped(s_extension.size()));
    std::sort(
        names.begin(), names.end(), [](const auto& a, const auto& b) { return orv::CompareNamesLogically(a, b) < 0; });
    return names;
}

bool SavedSearchExists(const QString& name)
{
    return orv::FileExists(PathOf(name));
}

orv::Result<> RenameSavedSearch(const QString& name, const QString& newName)
{
    return name == newName ? orv::Result<>() : orv::RenameFile(PathOf(name), PathOf(newName), orv::IfThere::Replace);
}

orv::Result<> DeleteSavedSearch(const QString& name)
{
    return orv::DeleteFile(PathOf(name));
}
