#include "Products/Mirell/Properties/FieldEdit.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Model/AssetFields.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Metadata/CFieldChanges.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileOperations/ExplainWriteError.h"
#include "Products/Mirell/Properties/COwnTexts.h"
#include "Products/Mirell/Properties/MergedValues.h"
#include "Products/Mirell/Shell/TellRefusal.h"

#include <QJsonArray>
#include <QJsonObject>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

QStringList ChangeList(QStringList texts, const FieldEdit& edit)
{
    for (const QString& text : edit.removed)
        texts.removeAll(text);
    for (const QString& text : edit.added)
        if (!texts.contains(text))
            texts += text;
    return texts;
}

// Texts that the catalog doesn't know yet get their place in the field's list.
MetadataValue MakeList(const CMetadataFieldDefn& field, const QStringList& texts, CMetadataHandler* handler)
{
    MetadataValue value;
    value.SetStrings(&field, texts);
    MetadataValue::Items items;
    if (!handler || !value.GetList(items))
        return value;
    for (CDBLookupListItemRec& item : items)
        if (const auto known = item.LLITEM_ID ? std::nullopt : handler->ObtainLookupItem(field.GetTag(), item.VALUE))
            item = *known;
    value.SetList(&field, items);
    return value;
}

bool HoldsSeveral(METADATA_TAG tag)
{
    return tag == MDSF_IPTC_BYLINE || tag == MDSF_EXIF_ARTIST || tag == MDSF_IPTC_SUBJECTCODE
        || tag == MDSF_IPTC_SCENECODE;
}

// What a person typed, as one picture gets it.
class CTypedText {
public:
    CTypedText(const FieldEdit& edit, const IDirEntry& entry, int index)
        : m_edit(edit)
        , m_entry(entry)
    {
        m_style.counter = static_cast<uint32_t>(index);
    }

    [[nodiscard]] bool NeedsOwn() const { return m_edit.keepsOwnText && m_edit.text.contains(u'*'); }

    // Only what was typed is looked through for placeholders, not the value that stands in the place of "*".
    [[nodiscard]] QString Get(QString typed, const QString& own = {}) const
    {
        return NeedsOwn() ? SplitAtStars(std::move(typed)).join(own) : Expand(typed);
    }

    // "* Smith; Carl" goes around each text that the picture has, and beside them.
    [[nodiscard]] QStringList AddTo(QStringList own) const
    {
        if (own.isEmpty())
            own.emplace_back();
        QStringList texts;
        for (const QString& part : SplitTypedText(m_edit.tag, m_edit.text))
            for (const QString& each : own)
                texts += SplitTypedText(m_edit.tag, Get(part, each));
        texts.removeDuplicates();
        return texts;
    }

private:
    [[nodiscard]] QStringList SplitAtStars(QString typed) const
    {
        constexpr QChar RealStar = u'\uE000';
        QStringList parts = typed.replace(u"\\*"_s, RealStar).split(u'*');
        for (QString& part : parts)
            part = Expand(part).replace(RealStar, u'*');
        return parts;
    }

    [[nodiscard]] QString Expand(const QString& text) const
    {
        return m_edit.hasPlaceholders && text.contains(u'<') ? ExpandFieldPlaceholders(text, m_entry, m_style) : text;
    }

    const FieldEdit& m_edit;
    const IDirEntry& m_entry;
    PlaceholderStyle m_style;
};

MetadataValue MakeValue(const IDirEntry& entry, const FieldEdit& edit, int index)
{
    CDataManager& dataManager = *entry.GetDataManager();
    const CMetadataFieldDefn& field = dataManager.GetFieldDefinition(edit.tag);
    MetadataValue value;
    if (edit.time) {
        value.SetFileTime(&field, *edit.time);
        return value;
    }
    // What is changed is what the file has now: another program may have been there since the catalog looked.
    const auto readOld = [&] {
        MetadataValue old;
        if (IsCatalogField(edit.tag))
            entry.GetMetadata(edit.tag, old);
        else
            old = ReadFromFile(entry, edit.tag);
        return old;
    };
    // Of two fields that say the same, a file may have only one.
    const auto readTexts = [&] {
        QStringList texts;
        if ((!readOld().GetStrings(texts) || texts.join(QString()).isEmpty()) && GetPairedField(edit.tag) >= 0)
            ReadFromFile(entry, GetPairedField(edit.tag)).GetStrings(texts);
        return HoldsSeveral(edit.tag) ? SplitTypedText(edit.tag, texts.join(u"; "_s)) : texts;
    };
    const bool isMulti = IsMultiValue(field.GetKind());
    const CTypedText typed(edit, entry, index);
    QStringList texts;
    if (typed.NeedsOwn()) {
        static COwnTexts s_ownTexts;
        const QStringList own = s_ownTexts.Find(edit, entry.GetPath(), readTexts());
        texts = typed.AddTo(own);
        s_ownTexts.Keep(edit.tag, entry.GetPath(), own, texts);
    } else if (!isMulti || !edit.text.isEmpty()) {
        texts = SplitTypedText(edit.tag, typed.Get(edit.text));
    } else if (!edit.separator.isNull()) {
        readOld().GetStrings(texts);
        for (QString& text : texts)
            text.replace(u',', edit.separator).replace(u';', edit.separator);
        texts.removeDuplicates();
    } else {
        FieldEdit expanded = edit;
        for (QString& text : expanded.added)
            text = typed.Get(text);
        if (!edit.isWholeList)
            readOld().GetStrings(texts);
        texts = ChangeList(texts, expanded);
    }
    if (isMulti)
        return MakeList(field, texts, dataManager.GetMetadataHandler());
    if (texts.isEmpty())
        value.SetEmpty(&field);
    else
        value.SetFromText(&field, texts.join(u"; "_s));
    return value;
}

// Only a person's own text stays. With it the camera's goes, too: where there is no caption others show that one, and a
// name that was removed would still be in the file.
bool SaysSomethingElse(const IDirEntry& entry, const FieldEdit& edit)
{
    if (!edit.isOfPair || edit.time || !edit.text.isEmpty() || !edit.added.isEmpty()
        || GetFieldInfo(edit.tag).source == FieldSource::Exif)
        return false;
    const auto read = [&entry](METADATA_TAG tag) { // "Anna; Bert" are the same two as "Anna" and "Bert"
        QStringList texts;
        ReadFromFile(entry, tag).GetStrings(texts);
        return texts.join(u',').replace(u';', u',').simplified().remove(u' ');
    };
    const QString text = read(edit.tag);
    return !text.isEmpty() && text != read(GetPairedField(edit.tag));
}

orv::Result<> Protect(IDirEntry& entry, bool readOnly)
{
    if (!entry.IsFolder() && entry.IsReadOnly() != readOnly && !entry.SetReadOnly(readOnly))
        return orv::Failure(Str(59122, "Only the file's owner can change this.").toStdString(), EPERM);
    return {};
}

// What the file's format has no place for stays in the catalog alone.
void UpdateCatalog(IDirEntry& entry, const std::vector<MetadataValue>& values)
{
    MetadataValue read;
    if (!values.empty())
        entry.GetMetadata(values.front().GetTag(), read, LoadMode::FileAndStore);
    for (const MetadataValue& value : values)
        if (!entry.GetMetadata(value.GetTag(), read, LoadMode::Loaded) || !read.Equals(value))
            entry.SetMetadata(value.GetTag(), value, StoreMode::Record);
}

// Texts that the catalog refuses leave the record again: they would be shown, and go there with the next change.
class CRecordChange {
public:
    CRecordChange(IDirEntry& entry, const std::vector<MetadataValue>& values)
        : m_entry(entry)
    {
        for (const MetadataValue& value : values)
            m_fields |= GetFieldInfo(value.GetTag()).assetBit;
        if (const CDBAssetRec* const record = entry.LockRecord()) {
            CopyAssetFields(*record, m_before, m_fields);
            m_before.LoadedFields = record->LoadedFields;
            m_before.ChangedFields = record->ChangedFields;
            entry.UnlockRecord();
        }
        for (const MetadataValue& value : values)
            entry.SetMetadata(value.GetTag(), value, StoreMode::Record);
    }

    void TakeBack() const
    {
        if (CDBAssetRec* const record = m_entry.LockRecord()) {
            CopyAssetFields(m_before, *record, m_fields);
            record->LoadedFields = (record->LoadedFields & ~m_fields) | (m_before.LoadedFields & m_fields);
            record->ChangedFields = (record->ChangedFields & ~m_fields) | (m_before.ChangedFields & m_fields);
            m_entry.UnlockRecord();
        }
    }

private:
    const IDirEntry& m_entry;
    AssetField::Mask m_fields = AssetField::ORVDBUPOFF | AssetField::ORVDBLMT; // that something waits for the file
    CDBAssetRec m_before;
};

QJsonArray ToJson(const std::vector<int64_t>& ids)
{
    QJsonArray array;
    for (const int64_t id : ids)
        array << QString::number(id);
    return array;
}

std::vector<int64_t> ToIDs(const QJsonValue& json)
{
    std::vector<int64_t> ids;
    for (const QJsonValue id : json.toArray())
        ids.push_back(id.toString().toLongLong());
    return ids;
}

} // namespace

QJsonObject ToJson(const FieldEdit& edit)
{
    QJsonObject json{{u"tag"_s, edit.tag}};
    const auto add = [&json](const QString& name, const QJsonValue& value) { // there may be 100,000 of them
        if (value.toBool() || !value.toString().isEmpty() || !value.toArray().isEmpty())
            json[name] = value;
    };
    add(u"text"_s, edit.text);
    add(u"own"_s, edit.keepsOwnText);
    add(u"written"_s, edit.written);
    add(u"placeholders"_s, edit.hasPlaceholders);
    add(u"time"_s, edit.time ? QString::number(static_cast<int64_t>(*edit.time)) : QString());
    add(u"added"_s, QJsonArray::fromStringList(edit.added));
    add(u"removed"_s, QJsonArray::fromStringList(edit.removed));
    add(u"whole"_s, edit.isWholeList);
    add(u"addedIDs"_s, ToJson(edit.addedIDs));
    add(u"removedIDs"_s, ToJson(edit.removedIDs));
    add(u"separator"_s, edit.separator.isNull() ? QString() : QString(edit.separator));
    add(u"pair"_s, edit.isOfPair);
    return json;
}

FieldEdit ToFieldEdit(const QJsonObject& json)
{
    FieldEdit edit{.tag = json[u"tag"].toInt(-1), .text = json[u"text"].toString()};
    edit.keepsOwnText = json[u"own"].toBool();
    edit.written = json[u"written"].toString();
    edit.hasPlaceholders = json[u"placeholders"].toBool();
    if (const QString time = json[u"time"].toString(); !time.isEmpty())
        edit.time = orv::FileTime(time.toLongLong());
    edit.added = json[u"added"].toVariant().toStringList();
    edit.removed = json[u"removed"].toVariant().toStringList();
    edit.isWholeList = json[u"whole"].toBool();
    edit.addedIDs = ToIDs(json[u"addedIDs"]);
    edit.removedIDs = ToIDs(json[u"removedIDs"]);
    if (const QString separator = json[u"separator"].toString(); !separator.isEmpty())
        edit.separator = separator[0];
    edit.isOfPair = json[u"pair"].toBool();
    return edit;
}

QString ToPlainText(const MetadataValue& value)
{
    if (orv::FileTime time{}; value.GetFileTime(time))
        return FormatIsoDate(time);
    if (int number = 0; value.GetInteger(number))
        return number == 0 ? QString() : QString::number(number); // no stars
    QStringList texts;
    value.GetStrings(texts);
    return texts.join(u'\n');
}

QStringList SplitTypedText(METADATA_TAG tag, const QString& text)
{
    QStringList values;
    for (const QString& part : HoldsSeveral(tag) ? text.split(u';') : QStringList{text})
        if (const QString value = part.trimmed(); !value.isEmpty() && !values.contains(value))
            values += value;
    return values;
}

METADATA_TAG GetPairedField(METADATA_TAG tag)
{
    constexpr std::pair<METADATA_TAG, METADATA_TAG> pairs[] = {
        {MDSF_EXIF_IMAGEDESCRIPTION, MDSF_IPTC_CAPTIONABSTRACT},
        {MDSF_EXIF_COPYRIGHT, MDSF_IPTC_COPYRIGHTNOTICE},
        {MDSF_EXIF_ARTIST, MDSF_IPTC_BYLINE},
        {MDSF_EXIF_DATETIMEORIGINAL, MDSF_IPTC_DATETIMECREATED},
    };
    for (const auto& [exif, iptc] : pairs)
        if (tag == exif || tag == iptc)
            return tag == exif ? iptc : exif;
    return -1;
}

void AddPairedFields(std::vector<FieldEdit>& edits)
{
    for (size_t i = 0, count = edits.size(); i < count; ++i) {
        const METADATA_TAG paired = GetPairedField(edits[i].tag);
        if (paired < 0 || edits[i].standsAlone || std::ranges::find(edits, paired, &FieldEdit::tag) != edits.end())
            continue;
        FieldEdit edit = edits[i];
        edit.tag = paired;
        edit.isOfPair = true;
        if (edit.text.isEmpty()) // one text says what a list does: two creators
            edit.text = edit.added.join(u"; "_s);
        edits.push_back(std::move(edit));
    }
}

orv::Result<> ApplyEdits(const DirEntryRefCountPtr& entry, const std::vector<FieldEdit>& edits, int index,
    const std::function<bool(const FieldEdit&)>& isLeft)
{
    const DirEntryRefCountPtr target = entry->IsLink() ? entry->GetLinkTarget() : entry;
    if (!target)
        return orv::Failure(Str(59103, "The file isn't there any more.").toStdString(), ENOENT);
    const CPictureTurn turn(target); // from here on it stays where it is
    if (edits.size() == 1 && edits[0].tag == MDSF_FILE_READONLY)
        return Protect(*target, edits[0].text.toInt() > 0);

    FollowOthers(CDirRefTable({target}));               // once it is written, nothing tells whose record it has
    bool isFileUntold = false, isCatalogUntold = false; // what "*" or a placeholder stands for can't be read
    CFieldChanges changes;
    std::vector<MetadataValue> ofFile, ofCatalog;
    for (const FieldEdit& edit : edits) {
        if (IsAssignedField(edit.tag) || SaysSomethingElse(*target, edit) || (isLeft && isLeft(edit)))
            continue;
        const CCatalogAnswers answers;
        MetadataValue value = MakeValue(*target, edit, index);
        if (!answers.AreComplete())
            (IsCatalogField(edit.tag) ? isCatalogUntold : isFileUntold) = true;
        else if (IsCatalogField(edit.tag))
            ofCatalog.push_back(std::move(value));
        else if (changes.Add(value))
            ofFile.push_back(std::move(value));
    }
    if (isCatalogUntold)
        ofCatalog.clear(); // all are tried again together
    orv::Result<> written;
    if (isFileUntold) {
        written = orv::Failure(Str(169100, "The catalog can't be read at the moment.").toStdString(), EBUSY);
    } else if (!changes.IsEmpty()) {
        written = target->IsReadOnly() ? orv::Result<>(orv::Failure({}, EACCES))
                                       : WriteFieldChanges(target->GetPath(), changes);
        if (written)
            UpdateCatalog(*target, ofFile);
        else
            written.error().message = ExplainWriteError(written.error()).toStdString();
    }
    const CRecordChange change(*target, ofCatalog);
    const bool isCommitted = (ofCatalog.empty() && !(written && !ofFile.empty())) || target->CommitRecord(true);
    if (isCatalogUntold || (!ofCatalog.empty() && !isCommitted)) {
        if (!isCommitted)
            change.TakeBack();
        if (written)
            return orv::Failure(ExplainRefusal(*target).toStdString(), NotInCatalog);
        written.error().code = WrittenNowhere;
    }
    return written;
}

bool ApplyAssignments(
    const CDirRefTable& entries, const FieldEdit& edit, CDataManager& dataManager, const std::vector<int>& numbers)
{
    if (!dataManager.GetDatabase())
        return false;
    const bool isOwn = edit.hasPlaceholders
        && std::ranges::any_of(edit.added, [](const QString& text) { return text.contains(u'>'); });
    if (isOwn && entries.GetCount() > 1) {
        bool allDone = true;
        for (int i = 0; i < entries.GetCount(); ++i)
            allDone &= ApplyAssignments(
                CDirRefTable({entries[i]}), edit, dataManager, {numbers.empty() ? i : numbers[static_cast<size_t>(i)]});
        return allDone;
    }
    CDBIDVector added(edit.addedIDs), removed(edit.removedIDs);
    bool done = true;
    if (edit.tag == MDSF_DB_KEYWORDS) {
        CKeywordHelper& keywords = *dataManager.GetKeywordHelper();
        const int number = numbers.empty() ? 0 : numbers[0];
        for (const QString& text : edit.added)
            if (const int64_t id = ObtainTypedKeyword(dataManager, CTypedText(edit, *entries[0], number).Get(text)))
                added.Add(id);
            else
                done = false;
        if (!added.IsEmpty())
            done &= keywords.AssignKeywords(added, entries);
        const CCatalogAnswers answers;
        if (edit.isWholeList && done) // else the old ones would go, and none come
            for (const auto& [id, status] : keywords.GetEntryKeywords(entries))
                if (!added.Contains(id))
                    removed.Add(id);
        for (const QString& text : edit.removed) // those that were typed just before
            if (const int64_t id = ObtainTypedKeyword(dataManager, CTypedText(edit, *entries[0], number).Get(text)))
                removed.Add(id);
        done &= answers.AreComplete(); // else some would stay
        for (const int64_t id : removed)
            if (!added.Contains(id)) // the same one, written in another way: "dog" and "Dog<Pets"
                done &= keywords.RemoveKeyword(id, entries);
        return done;
    }
    const auto change = [&](auto& helper) {
        for (const int64_t id : added)
            done &= helper.AssignEntries(id, entries);
        for (const int64_t id : removed)
            done &= helper.RemoveEntries(id, entries);
    };
    edit.tag == MDSF_DB_CATEGORIES ? change(*dataManager.GetCategoryHelper())
                                   : change(*dataManager.GetCollectionHelper());
    return done;
}
