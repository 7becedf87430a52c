#include "Products/Mirell/BatchTools/Metadata/CApplyContext.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataUtility.h"
#include "Common/Metadata/FieldDates.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;
using orv::Str;
using enum SetField::Kind;

namespace {

QStringList SplitWords(const QString& text)
{
    static const QRegularExpression s_separator(u"[,;]"_s);
    return text.split(s_separator, Qt::SkipEmptyParts);
}

bool HasStar(const QString& pattern)
{
    return QString(pattern).remove(u"\\*"_s).contains(u'*');
}

constexpr int MostStars = 5;

} // namespace

QString ExpandNumbers(const QString& pattern, int number)
{
    QString text;
    for (qsizetype i = 0; i < pattern.size(); ++i) {
        if (pattern[i] == u'\\' && pattern.mid(i + 1, 1) == u"#") {
            text += pattern[++i];
        } else if (pattern[i] == u'#') {
            const qsizetype first = i;
            while (i + 1 < pattern.size() && pattern[i + 1] == u'#')
                ++i;
            text += QString::number(number).rightJustified(i - first + 1, u'0');
        } else {
            text += pattern[i];
        }
    }
    return text;
}

CCategoryFinder::CCategoryFinder(CDataManager& dataManager)
    : m_dataManager(dataManager)
{
    if (dataManager.GetDatabase())
        for (const CategoryTree& tree : dataManager.GetCategoryHelper()->GetCategoryTrees())
            for (const CDBCategoryRec& category : tree.categories)
                m_ids.try_emplace(category.NAME.toCaseFolded(), category.CAT_ID);
}

int64_t CCategoryFinder::Obtain(const QString& name)
{
    const std::lock_guard guard(m_lock);
    int64_t& id = m_ids[name.toCaseFolded()];
    if (id == 0) {
        id = ObtainCategory(m_dataManager, name);
        m_hasAdded = m_hasAdded || id != 0;
    }
    return id;
}

CApplyContext::CApplyContext(DirEntryRefCountPtr entry, const CBatchSetMetadata& settings, int number)
    : m_entry(std::move(entry))
    , m_settings(settings)
    , m_number(number)
    , m_values(m_entry)
{
}

const CMetadataFieldDefn& CApplyContext::Definition(METADATA_TAG tag) const
{
    return m_entry->GetDataManager()->GetFieldDefinition(tag);
}

QString CApplyContext::ReadText(METADATA_TAG tag)
{
    QString text;
    Read(tag).FormatForDisplay(text);
    return text;
}

QString CApplyContext::GetRefusal(const CItem& item) const
{
    const METADATA_TAG tag = item.field->tag;
    if (IsInFile(tag))
        return !m_entry->IsFolder() ? QString()
            : IsExifField(tag)      ? Str(4029, "(this format can't hold EXIF data)")
                                    : Str(4030, "(this format can't hold IPTC data)");
    if (!CMetadataUtility::TakesCatalogMetadata(m_entry))
        return Str(4020, "(not in the catalog)");
    const bool isOfFiles = tag == MDSF_DB_RATING || tag == MDSF_DB_CATEGORIES;
    return isOfFiles && m_entry->IsFolder() ? Str(4021, "(not for folders)") : QString();
}

// The placeholders of the pattern, not those of the own text: that may say "<IPTC:City>" and mean it.
QString CApplyContext::Expand(const QString& pattern, const QString& own) const
{
    QString text, piece;
    for (qsizetype i = 0; i < pattern.size(); ++i) {
        if (pattern[i] == u'\\' && pattern.mid(i + 1, 1) == u"*") {
            piece += pattern[++i];
        } else if (pattern[i] == u'*') {
            text += ExpandFieldPlaceholders(piece, *m_entry, m_settings.placeholders) + own;
            piece.clear();
        } else {
            piece += pattern[i];
        }
    }
    return text + ExpandFieldPlaceholders(piece, *m_entry, m_settings.placeholders);
}

QString CApplyContext::GetText(const CItem& item)
{
    const QString pattern = ExpandNumbers(item.text, m_number);
    if (item.source >= 0)
        return ReadText(item.source);
    return Expand(pattern, HasStar(pattern) ? ReadText(item.field->tag) : QString());
}

CApplyContext::Words CApplyContext::GetWords(const CItem& item)
{
    QStringList own;
    const QString pattern = ExpandNumbers(item.text, m_number);
    if (HasStar(pattern))
        Read(item.field->tag).GetStrings(own);

    Words words;
    const bool isList = item.field->kind != Text;
    for (const QString& part : isList ? SplitWords(pattern) : SplitTypedText(item.field->tag, pattern)) {
        const QString wanted = part.trimmed();
        if (wanted == u"*") {
            words.keepsOwn = true;
            words.texts += own;
        } else if (HasStar(wanted)) {
            for (const QString& each : own.isEmpty() ? QStringList{QString()} : own)
                words.texts += Expand(wanted, each);
        } else {
            const QString text = Expand(wanted, {});
            words.texts += isList ? SplitWords(text) : SplitTypedText(item.field->tag, text);
        }
    }
    for (QString& text : words.texts)
        text = text.trimmed();
    words.texts.removeAll(QString());
    words.texts.removeDuplicates();
    return words;
}

// Fields with a list of values understand each other by the places in it, and stars count from 1.
int CApplyContext::GetChoice(const CItem& item)
{
    if (item.source < 0)
        return item.choice;
    const MetadataValue value = Read(item.source);
    int place = CItem::Clear;
    if (MetadataValue::Items chosen; value.GetType() == FieldKind::SingleLookupList) {
        value.GetList(chosen);
        const auto known = Definition(item.source).GetLookupItems();
        for (size_t i = 0; i < known.size() && !chosen.empty(); ++i)
            if (known[i].KEY == chosen.front().KEY)
                place = int(i);
        return place >= 0 && item.field->tag == MDSF_DB_RATING ? std::min(place + 1, MostStars) : place;
    }
    if (!value.GetInteger(place))
        return CItem::Clear;
    if (item.source == MDSF_DB_RATING)
        return place == 0 ? int(CItem::Clear) : place - 1;
    return std::max(place, 0);
}

orv::FileTime CApplyContext::GetDate(const CItem& item)
{
    orv::FileTime time{};
    if (item.source < 0)
        return item.date;
    if (!Read(item.source).GetFileTime(time))
        return orv::FileTime::None;
    const QDateTime shown = GetShownDate(item.source, time); // files count by another clock than cameras
    return orv::ToFileTime(QDateTime(shown.date(), shown.time(), Qt::UTC));
}

QString CApplyContext::GetValueText(const CItem& item)
{
    if (const QString refusal = GetRefusal(item); !refusal.isEmpty())
        return refusal;
    const METADATA_TAG tag = item.field->tag;
    if (const QString own = item.ChangesNothing() || m_settings.onlyEmpty ? ReadText(tag) : QString();
        item.ChangesNothing() || !own.isEmpty())
        return own;
    switch (item.field->kind) {
    case Date: {
        const orv::FileTime date = GetDate(item);
        return date == orv::FileTime::None ? QString() : orv::FormatDateTime(orv::ToQDateTime(date).toUTC());
    }
    case Choice: {
        const int choice = GetChoice(item);
        if (choice < 0)
            return {};
        if (tag == MDSF_DB_RATING)
            return FormatInteger(tag, std::min(choice, MostStars));
        const auto known = Definition(tag).GetLookupItems();
        return known.empty() ? QString() : known[std::min(size_t(choice), known.size() - 1)].VALUE;
    }
    case List:
    case Categories:
        return GetWords(item).texts.join(u", "_s);
    default:
        return GetText(item).simplified();
    }
}

// Nothing: the file says it already, or it can't be told, which is a problem.
std::optional<FieldEdit> CApplyContext::MakeEdit(const CItem& item, QStringList& problems)
{
    const METADATA_TAG tag = item.field->tag;
    const CMetadataFieldDefn& field = Definition(tag);
    const auto cut = [&](QString& text) {
        const int most = item.field->maxLength;
        if (most == 0 || text.size() <= most)
            return;
        text.truncate(text[most - 1].isHighSurrogate() ? most - 1 : most);
        problems
            += Str(4042, "%1the text for “%2” was cut to %3").arg(QString(), item.field->GetDisplayName()).arg(most);
    };
    FieldEdit edit{tag};
    const MetadataValue old = Read(tag);
    switch (item.field->kind) {
    case Date: {
        orv::FileTime has{};
        edit.time = GetDate(item);
        if (edit.time == orv::FileTime::None) {
            problems += Str(260000, "%1: the file has no such date").arg(orv::Str(GetFieldInfo(item.source).text));
            return {};
        }
        return old.GetFileTime(has) && has == *edit.time ? std::nullopt : std::optional(edit);
    }
    case Choice: {
        const int choice = GetChoice(item);
        if (choice >= 0 && tag == MDSF_DB_RATING) {
            edit.text = QString::number(std::min(choice, MostStars));
        } else if (choice >= 0) {
            const auto known = field.GetLookupItems();
            if (known.empty()) {
                problems += Str(59114, "The catalog didn't take the change.");
                return {};
            }
            edit.text = known[std::min(size_t(choice), known.size() - 1)].KEY;
        }
        MetadataValue wanted;
        wanted.SetFromText(&field, edit.text);
        return ToPlainText(old) == ToPlainText(wanted) ? std::nullopt : std::optional(edit);
    }
    case Number: {
        int has = 0;
        static const QRegularExpression s_number(u"^\\s*[+-]?\\d+"_s);
        edit.text = QString::number(s_number.match(GetText(item)).captured().trimmed().toInt());
        return old.GetInteger(has) && QString::number(has) == edit.text ? std::nullopt : std::optional(edit);
    }
    default:
        break;
    }
    if (IsMultiValue(field.GetKind())) {
        QStringList has;
        old.GetStrings(has);
        edit.isWholeList = true;
        edit.added = GetWords(item).texts;
        for (QString& text : edit.added)
            cut(text);
        return has == edit.added ? std::nullopt : std::optional(edit);
    }
    QString has;
    edit.text = GetText(item);
    cut(edit.text);
    old.GetText(has);
    return has == edit.text ? std::nullopt : std::optional(edit);
}

// Keywords and categories become exactly these.
FieldEdit CApplyContext::MakeAssignment(const CItem& item, CCategoryFinder& categories, QStringList& problems)
{
    const METADATA_TAG tag = item.field->tag;
    const std::vector<int64_t> has = m_values.ReadAssigned(tag);
    Words words = GetWords(item);
    std::vector<int64_t> wanted;
    if (words.keepsOwn) { // two of them may have the same name
        QStringList own;
        Read(tag).GetStrings(own);
        for (const QString& text : own)
            words.texts.removeAll(text);
        wanted = has;
    }
    bool areAllThere = true;
    for (const QString& text : words.texts) {
        const int64_t id
            = tag == MDSF_DB_KEYWORDS ? ObtainTypedKeyword(*m_entry->GetDataManager(), text) : categories.Obtain(text);
        areAllThere &= id != 0;
        if (id != 0)
            wanted.push_back(id);
    }
    FieldEdit edit{tag};
    std::ranges::copy_if(
        wanted, std::back_inserter(edit.addedIDs), [&](int64_t id) { return !std::ranges::count(has, id); });
    if (areAllThere)
        std::ranges::copy_if(
            has, std::back_inserter(edit.removedIDs), [&](int64_t id) { return !std::ranges::count(wanted, id); });
    else // a word that the catalog refused must not cost the file those that it has
        problems += Str(59114, "The catalog didn't take the change.");
    return edit;
}

std::vector<PlannedEdit> CApplyContext::Plan(CCategoryFinder& categories, QStringList& problems)
{
    std::vector<PlannedEdit> planned;
    const CCatalogAnswers answers;
    for (const CItem& item : m_settings.items) {
        const METADATA_TAG tag = item.field->tag;
        if (item.ChangesNothing())
            continue;
        if (const QString refusal = GetRefusal(item); !refusal.isEmpty())
            problems += u"%1 %2"_s.arg(item.field->GetDisplayName(), refusal);
        else if (m_settings.onlyEmpty && !ReadText(tag).isEmpty())
            continue;
        else if (IsAssignedField(tag))
            planned.push_back({MakeAssignment(item, categories, problems), {}});
        else if (const auto edit = MakeEdit(item, problems))
            planned.push_back({*edit, ToPlainText(Read(tag))});
    }
    if (!answers.AreComplete()) { // a text that can't be read would be taken for none, and replaced
        problems = {Str(169100, "The catalog can't be read at the moment.")};
        planned.clear();
    }
    return planned;
}
