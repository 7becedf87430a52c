#include "Common/Catalog/Model/TrashNotes.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/CVirtualFolder.h"
#include "Common/Catalog/Model/AssetFields.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Records/WaitingName.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCryptographicHash>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;

namespace {

constexpr int s_keptDays = 365;
constexpr AssetField::Mask s_notedFields
    = OwnAssetFields | AssetField::ORVDBUPOFF | AssetField::HASORVDBSC | AssetField::FACEEBDPD;
constexpr std::pair<QLatin1StringView, QString CDBAssetRec::*> s_texts[] = {{"label"_L1, &CDBAssetRec::LABEL},
    {"caption"_L1, &CDBAssetRec::CAPTION}, {"author"_L1, &CDBAssetRec::AUTHOR}, {"notes"_L1, &CDBAssetRec::NOTES}};
constexpr std::pair<QLatin1StringView, TriState CDBAssetRec::*> s_flags[] = {{"tagged"_L1, &CDBAssetRec::TAGGED},
    {"waitsForEmbedding"_L1, &CDBAssetRec::ORVDBUPOFF}, {"hasWhatTheFileSaid"_L1, &CDBAssetRec::HASORVDBSC}};

QString GetFolder(const QString& catalogPath)
{
    return orv::PathCombine(catalogPath, u"Trashed"_s);
}

QString GetNotePath(const IDirEntry& file, const QByteArray& identity)
{
    return orv::PathCombine(GetFolder(file.GetDataManager()->GetCatalogPath()),
        QString::fromLatin1(QCryptographicHash::hash(identity, QCryptographicHash::Sha1).toHex()) + u".json"_s);
}

// Others may have put another picture there.
QByteArray GetIdentity(const IDirEntry& file, const QByteArray& place)
{
    CDBAssetRec facts;
    PutFileFacts(file, facts);
    return QByteArray::number(facts.SIZE) + ' '
        + QByteArray::number(static_cast<quint64>(Milliseconds(facts.FTMODIFIED))) + ' ' + place;
}

// The whole path, as for the system's disk still, and once for drives.
QByteArray GetPlainPlace(const IDirEntry& file)
{
    return QByteArray::fromStdString(orv::ToFileBytes(file.GetPath()));
}

// A drive may be mounted elsewhere when its trash gives the picture back, and its copy may have the same files.
QByteArray GetPlace(const IDirEntry& file)
{
    // Without links, as the catalog knows the folder.
    const QString path = orv::PathCombine(orv::WithoutLinks(orv::GetParentPath(file.GetPath())), file.GetName());
    const QString mountPoint = orv::FindMountPoint(path);
    const DirEntryRefCountPtr parent = file.GetParent();
    const auto folder = parent ? parent->GetFolder() : nullptr;
    const int64_t volume
        = folder && path.startsWith(mountPoint + u'/') ? folder->GetFolderRecord(*parent, false).FOLD_RT_ID : 0;
    return volume == 0
        ? GetPlainPlace(file)
        : QByteArray::number(qint64{volume}) + QByteArray::fromStdString(orv::ToFileBytes(path.mid(mountPoint.size())));
}

QJsonObject ReadNote(const QString& path)
{
    return QJsonDocument::fromJson(orv::ReadWholeFile(path).value_or(QByteArray())).object();
}

// The picture is back, and the catalog hasn't taken it yet: people may change its file meanwhile, but hardly the moment
// in which it was taken.
bool IsNoteOf(const QJsonObject& note, const IDirEntry& file)
{
    const auto taken = static_cast<FileTime>(note["taken"_L1].toInteger());
    if (note.isEmpty() || IsFileTimeEmpty(taken))
        return !note.isEmpty();
    const auto now = ReadPictureSummary(file.GetPath());
    return !now || IsFileTimeEmpty(now->dateTaken) || SameTimeInMilliseconds(now->dateTaken, taken);
}

// Others may bring it back under another name or to another folder. Where the disk doesn't tell when a file was born,
// its name has to do.
QString GetLinkPath(const IDirEntry& file)
{
    const FileTime born = static_cast<const CDirEntry&>(file).GetLastFileInfo().value_or(orv::FileInfo()).created;
    return GetNotePath(file,
        GetIdentity(file,
            IsFileTimeEmpty(born) ? QByteArray::fromStdString(orv::ToFileBytes(file.GetName()))
                                  : QByteArray::number(static_cast<quint64>(born))));
}

// Half a note counts as none: it would keep its picture out of the catalog.
QString FindNote(const IDirEntry& file)
{
    const QByteArray place = GetPlace(file);
    for (const QByteArray& identity : {GetIdentity(file, place), GetIdentity(file, GetPlainPlace(file))})
        if (const QString path = GetNotePath(file, identity); !ReadNote(path).isEmpty())
            return path;
    if (const QString waiting = GetNotePath(file, place); IsNoteOf(ReadNote(waiting), file))
        return waiting;
    const QString linked = orv::PathCombine(
        GetFolder(file.GetDataManager()->GetCatalogPath()), ReadNote(GetLinkPath(file))["note"_L1].toString());
    return ReadNote(linked).isEmpty() ? QString() : linked;
}

QJsonArray ToIDs(const std::map<int64_t, LinkStatus>& links)
{
    QJsonArray ids;
    for (const auto& [id, status] : links)
        ids.append(qint64{id});
    return ids;
}

// Those that people named or drew; a search finds the others again. Nothing when the catalog doesn't answer.
std::optional<QJsonArray> ReadFaces(const CDatabaseAccess& database, int64_t assetID)
{
    std::vector<CDBFaceRec> faces;
    const auto read = [&](CAssetDatabase* catalog) { // anew with each attempt
        faces.clear();
        return Request::GetAssetFaceList(catalog, assetID, faces);
    };
    if (database.Insist(read) != CatalogResult::Done)
        return {};
    QJsonArray own;
    for (const CDBFaceRec& face : faces) {
        if (!face.ISMANUAL && face.DESC_ID == 0) // its descriptor was lost, and its name with that
            continue;
        QString name;
        FaceAssignment state = FaceAssignment::NotAutomatic;
        double distance = 0;
        const CatalogResult asked = face.ISMANUAL
            ? database.Insist(Request::FindPersonNameByManualFaceID, face.FACE_ID, name)
            : database.Insist(Request::FindPersonNameByDescriptorID, face.DESC_ID, name, state, distance);
        if (asked != CatalogResult::Done)
            return {};
        const CDBFaceBox& box = face.display;
        if (face.ISMANUAL || state == FaceAssignment::ByUser)
            own.append(QJsonObject{{u"name"_s, name}, {u"page"_s, face.PAGE_NUM},
                {u"box"_s, QJsonArray{box.x, box.y, box.width, box.height}}});
    }
    return own;
}

// Somebody may get another name before the picture comes back.
QJsonObject ReadPersons(const CDatabaseAccess& database, const QJsonArray& faces)
{
    QJsonObject persons;
    for (const QJsonValue& face : faces) {
        const QString name = face["name"_L1].toString();
        if (PersonID id;
            !name.isEmpty() && database.Insist(Request::GetPersonIDByName, name, id) == CatalogResult::Done)
            persons[name] = qint64{id.value};
    }
    return persons;
}

// All as drawn ones: the next search joins them with what it finds there.
bool AddFaces(const CDatabaseAccess& database, const QJsonArray& faces, const QJsonObject& persons, int64_t assetID)
{
    std::vector<CDBPersonRec> present;
    if (!persons.isEmpty() && database.Insist(Request::GetPersonList, present) != CatalogResult::Done)
        return false;
    std::vector<CDBManualFaceRec> drawn;
    for (const QJsonValue& face : faces) {
        const QJsonArray box = face["box"_L1].toArray();
        CDBPersonRec person{.NAME = face["name"_L1].toString()};
        const PersonID noted{persons[person.NAME].toInteger()};
        if (std::ranges::find(present, noted, &CDBPersonRec::PERSON_ID) != present.end())
            person.PERSON_ID = noted;
        else if (!person.NAME.isEmpty()
            && database.Insist(Request::GetPersonIDByName, person.NAME, person.PERSON_ID) != CatalogResult::Done
            && database.Insist(Request::AddPerson, person) != CatalogResult::Done)
            return false;
        CDBManualFaceRec& record = drawn.emplace_back();
        record.ASSET_ID = assetID;
        record.PAGE_NUM = face["page"_L1].toInt();
        record.display = {box[0].toDouble(), box[1].toDouble(), box[2].toDouble(), box[3].toDouble()};
        record.ISMANUAL = true;
        record.personID = person.PERSON_ID;
    }
    std::vector<CDBDetectedFaceRec> found;
    CDBIDVector unused;
    return drawn.empty()
        || database.Insist(Request::ReplaceFacesForAsset, assetID, drawn, found, unused) == CatalogResult::Done;
}

// The catalog doesn't know those that were deleted meanwhile.
bool Assign(const CDatabaseAccess& database, const QJsonObject& note, const CDBIDVector& asset)
{
    const auto assign = [&](QLatin1StringView owners, const auto& add) {
        for (const QJsonValue& id : note[owners].toArray())
            if (const CatalogResult added = add(id.toInteger());
                added != CatalogResult::Done && added != CatalogResult::NoSuchRecord)
                return false;
        return true;
    };
    return assign("keywords"_L1,
               [&](int64_t id) { return database.Insist(Request::AddAssetsToKeywords, CDBIDVector{id}, asset); })
        && assign("categories"_L1, [&](int64_t id) { return database.Insist(Request::AddAssetsToCategory, id, asset); })
        && assign(
            "collections"_L1, [&](int64_t id) { return database.Insist(Request::AddAssetsToCollection, id, asset); });
}

// What a picture is in has other numbers in other catalogs, but the same names.
constexpr struct {
    QLatin1StringView numbers;
    METADATA_TAG tag;
    int64_t (*obtain)(CDataManager&, const QString& path);
} s_owners[] = {{"keywords"_L1, MDSF_DB_KEYWORDS, ObtainKeyword}, {"categories"_L1, MDSF_DB_CATEGORIES, ObtainCategory},
    {"collections"_L1, MDSF_DB_COLLECTIONS, ObtainCollection}};

// Tells a catalog from others, also when it was moved or restored: the age of its first record, which stays.
qint64 GetBirth(const CDatabaseAccess& database)
{
    CDBLookupListItemRec first;
    static_cast<void>(database.Insist(Request::GetLookupListItemInfo, 1, first)); // else the names tell
    return static_cast<qint64>(first.TS);
}

void AddNames(CDataManager& dataManager, QJsonObject& note)
{
    QJsonObject names;
    for (const auto& [numbers, tag, obtain] : s_owners) {
        MetadataValue::Assignments assigned;
        for (const QJsonValue& id : note[numbers].toArray())
            assigned.push_back({id.toInteger()});
        QStringList paths;
        if (MetadataValue value; !assigned.empty()
            && value.SetKeywordList(&dataManager.GetFieldDefinition(tag), std::move(assigned), &dataManager)
            && (tag == MDSF_DB_KEYWORDS ? value.GetKeywordPaths(paths) : value.GetStrings(paths))) {
            paths.removeAll(QString()); // somebody has just deleted it
            names[numbers] = QJsonArray::fromStringList(paths);
        }
    }
    note["names"_L1] = names;
    note["catalog"_L1] = GetBirth(*dataManager.GetDatabase());
}

// False when this catalog refuses what is missing of it.
bool FindByNames(CDataManager& dataManager, QJsonObject& note)
{
    note.remove("persons"_L1); // their names stand beside the faces
    for (const auto& [numbers, tag, obtain] : s_owners) {
        QJsonArray ids;
        for (const QJsonValue& path : note["names"_L1][numbers].toArray())
            ids.append(qint64{obtain(dataManager, path.toString())});
        if (ids.contains(0))
            return false;
        note[numbers] = ids;
    }
    return true;
}

void DeleteOldNotes(const QString& folder)
{
    const FileTime oldest = AddDaysToFileTime(GetCurrentFileTime(), -s_keptDays);
    for (orv::CFolderReader reader(folder); reader.Next();)
        if (const auto info = reader.Info(); info && info->modified < oldest)
            static_cast<void>(orv::DeleteFile(orv::PathCombine(folder, reader.Name()))); // else the next time
}

} // namespace

TrashNotes::TrashNotes(const DirEntryRefCountPtr& entry)
    : m_dataManager(*entry->GetDataManager())
{
    if (!m_dataManager.GetDatabase() || entry->IsLink())
        return;
    const CCatalogAnswers answers;
    if (!entry->IsFolder()) {
        Add(entry);
    } else if (const int64_t folderID = entry->GetCatalogFolderID(false)) {
        CDBSearchCriteria below{
            .masks = u""_s, .folderIDs = {folderID}, .resultFields = AssetField::NAME | AssetField::FolderPath};
        below.flags = SearchFlag::WithSubfolders | SearchFlag::SkipFolders;
        CollectionClass<CDBAssetRec> records;
        m_isComplete
            = m_dataManager.GetDatabase()->Insist(Request::GetAssetList, below, records) == CatalogResult::Done;
        CRecordEntries entries(m_dataManager);
        for (const CDBAssetRec& record : records)
            if (const DirEntryRefCountPtr file = entries.GetEntry(record))
                Add(file);
    } else {
        m_isComplete = answers.AreComplete() || entry->IsExcluded();
    }
}

void TrashNotes::Add(const DirEntryRefCountPtr& file)
{
    const CCatalogAnswers answers;
    const int64_t assetID = file->GetAssetID(LoadMode::Catalog);
    CDBAssetRec record;
    if (assetID == 0) {
        m_isComplete = m_isComplete && answers.AreComplete();
        return;
    }
    const CDatabaseAccess& database = *m_dataManager.GetDatabase();
    const CatalogResult read
        = database.Insist(Request::GetAssetInfo, assetID, s_notedFields | AssetField::EXIFDATE, CDBIDVector(), record);
    m_isComplete = m_isComplete && (read == CatalogResult::Done || read == CatalogResult::NotFound);
    if (read != CatalogResult::Done)
        return;
    const auto faces = record.FACEEBDPD == TriState::Yes ? ReadFaces(database, assetID) : QJsonArray();
    m_isComplete = m_isComplete && faces;
    const bool holdsWork = HoldsWork(record) || (faces && !faces->isEmpty());
    const bool hasSidecar = !ReadSidecar(file->GetPath()).isEmpty();
    if (!faces || (!holdsWork && !hasSidecar) || !file->Exists(true))
        return;
    const auto readLinks = [&](const auto& request) {
        std::map<int64_t, LinkStatus> links;
        m_isComplete = database.Insist(request, CDBIDVector{assetID}, links) == CatalogResult::Done && m_isComplete;
        return ToIDs(links);
    };
    QJsonObject note{{u"rating"_s, record.RATING}, {u"date"_s, static_cast<qint64>(record.ORVDATE)},
        {u"taken"_s, static_cast<qint64>(record.EXIFDATE)}, {u"keywords"_s, readLinks(Request::GetKeywordStatusList)},
        {u"categories"_s, readLinks(Request::GetCategoryStatusList)},
        {u"collections"_s, readLinks(Request::GetCollectionStatusList)}, {u"faces"_s, *faces},
        {u"persons"_s, ReadPersons(database, *faces)}};
    for (const auto& [name, text] : s_texts)
        note[name] = record.*text;
    for (const auto& [name, flag] : s_flags)
        note[name] = record.*flag == TriState::Yes;
    const bool hasWords = record.RATING != 0
        || std::ranges::any_of(s_texts, [&](const auto& text) { return !(record.*text.second).isEmpty(); })
        || std::ranges::any_of(s_owners, [&](const auto& owner) { return !note[owner.numbers].toArray().isEmpty(); });
    note["isInSidecar"_L1] = hasSidecar && hasWords; // others are there for develop settings alone
    const QString path = GetNotePath(*file, GetIdentity(*file, GetPlace(*file)));
    (holdsWork ? m_notes : m_ofSidecars)[path] = QJsonDocument(note).toJson(QJsonDocument::Compact);
    m_links[GetLinkPath(*file)]
        = QJsonDocument(QJsonObject{{u"note"_s, orv::GetFileNamePart(path)}}).toJson(QJsonDocument::Compact);
}

static auto NotKept(int code = -1)
{
    const bool isFull = code == ENOSPC || code == EDQUOT; // else it's no reason that a person could mend
    return orv::Failure(orv::Str(215010, "Its rating and keywords can't be kept").toStdString(), isFull ? code : -1);
}

orv::Result<QByteArray> TrashNotes::GetOnly() const
{
    if (!m_isComplete)
        return orv::Failure(orv::Str(215011, "Its rating and keywords would be lost").toStdString());
    return m_notes.empty() ? QByteArray() : m_notes.begin()->second;
}

orv::Result<QByteArray> TrashNotes::GetForAnyCatalog() const
{
    const auto only = GetOnly();
    if (!only || only->isEmpty())
        return only;
    QJsonObject note = QJsonDocument::fromJson(*only).object();
    AddNames(m_dataManager, note);
    return QJsonDocument(note).toJson(QJsonDocument::Compact);
}

// Nobody waits for the disk: thousands may be deleted at once.
static orv::Result<> Write(const QString& path, const QByteArray& note)
{
    const auto file = orv::OpenFile(path, QIODevice::WriteOnly | QIODevice::Truncate);
    if (!file)
        return NotKept(file.error().code);
    return (*file)->write(note) == note.size() && (*file)->flush() ? orv::Result<>() : NotKept(ENOSPC);
}

orv::Result<> TrashNotes::Keep() const
{
    if (!m_isComplete)
        return NotKept();
    if (m_notes.empty() && m_ofSidecars.empty())
        return {};
    const bool mustBeKept = !m_notes.empty(); // else the sidecars have it, too
    const QString folder = GetFolder(m_dataManager.GetCatalogPath());
    static std::once_flag tidied;
    std::call_once(tidied, DeleteOldNotes, folder);
    if (const auto made = orv::CreateFolders(folder); !made && mustBeKept)
        return NotKept(made.error().code);
    for (const auto* const files : {&m_notes, &m_links, &m_ofSidecars})
        for (const auto& [path, text] : *files)
            if (auto written = Write(path, text); !written && mustBeKept)
                return written;
    return {};
}

void TrashNotes::Forget() const
{
    for (const auto* const files : {&m_notes, &m_links, &m_ofSidecars})
        for (const auto& [path, text] : *files)
            static_cast<void>(orv::DeleteFile(path));
}

bool TrashNotes::AreKeptFor(const IDirEntry& file)
{
    return !FindNote(file).isEmpty();
}

QString TrashNotes::FindFor(const IDirEntry& file)
{
    return FindNote(file);
}

void TrashNotes::Follow(const QString& note, const IDirEntry& moved)
{
    static_cast<void>(orv::RenameFile(note, GetNotePath(moved, GetPlace(moved)), orv::IfThere::Replace));
}

TrashNotes::Restored TrashNotes::Restore(const DirEntryRefCountPtr& file)
{
    const QString path = FindNote(*file);
    const Restored restored
        = path.isEmpty() ? Restored::Nothing : Restore(file, orv::ReadWholeFile(path).value_or(QByteArray()));
    if (restored == Restored::Done)
        static_cast<void>(orv::DeleteFile(path)); // a file with a record never asks for it
    else if (restored == Restored::Refused)
        static_cast<void>(orv::RenameFile(path, GetNotePath(*file, GetPlace(*file)))); // found there as it is, too
    return restored;
}

TrashNotes::Restored TrashNotes::Restore(const DirEntryRefCountPtr& file, const QByteArray& bytes)
{
    QJsonObject note = QJsonDocument::fromJson(bytes).object();
    if (note.isEmpty())
        return Restored::Nothing;
    CDataManager& dataManager = *file->GetDataManager();
    CDatabaseAccess& database = *dataManager.GetDatabase();
    if (note.contains("catalog"_L1) && note["catalog"_L1].toInteger() != GetBirth(database)
        && !FindByNames(dataManager, note))
        return Restored::Refused;

    std::vector<CDBAssetRec> records(1);
    CDBAssetRec& record = records[0];
    record.NAME = file->GetName();
    record.FILE_TP_ID = file->GetFileTypeID();
    record.RATING = note["rating"_L1].toInt();
    record.ORVDATE = static_cast<FileTime>(note["date"_L1].toInteger());
    for (const auto& [name, text] : s_texts)
        record.*text = note[name].toString();
    for (const auto& [name, flag] : s_flags)
        record.*flag = ToTriState(note[name].toBool());
    if (record.HASORVDBSC == TriState::No) // no scan had come yet
        record.HASORVDBSC = TriState::Unset;
    if (note["isInSidecar"_L1].toBool() && ReadSidecar(file->GetPath()).isEmpty()) // it may never come back
        record.ORVDBUPOFF = TriState::Yes;
    const QJsonArray faces = note["faces"_L1].toArray();
    record.FACEEBDPD = ToTriState(!faces.isEmpty());
    record.ChangedFields |= s_notedFields;
    record.LoadedFields |= s_notedFields;

    const auto add = [&] {
        int32_t missing = 0;
        record.FOLDER_ID = file->GetFolderID(true);
        return database.Insist(Request::UpdateAssets, records, true, false, missing);
    };
    CatalogResult added = add();
    if (added == CatalogResult::NoSuchRecord) { // another program has taken its folder out of the catalog
        file->GetParent()->GetFolder()->ForgetRecord();
        added = add();
    }
    const CDBIDVector asset{record.ASSET_ID};
    CDBAssetRec facts; // last: a scan looks again at a picture whose record doesn't have them
    PutFileFacts(*file, facts);
    const bool isWhole = added == CatalogResult::Done && Assign(database, note, asset)
        && AddFaces(database, faces, note["persons"_L1].toObject(), record.ASSET_ID)
        && database.ChangeAssets(asset, facts);
    if (!isWhole && record.ASSET_ID != 0) // where this fails, too, the next attempt completes it
        static_cast<void>(database.Insist(Request::DeleteAsset, record.ASSET_ID));

    file->ForgetRecord();
    if (!isWhole)
        return Restored::Refused;
    CDirRefTable({file}).LoadRecords(dataManager, s_notedFields | AssetField::Memberships | AssetField::HasText);
    if (const auto faceWork = faces.isEmpty() ? nullptr : dataManager.GetFaceWork())
        faceWork->MakeThumbnails(file);
    return Restored::Done;
}

orv::Result<> TrashNotes::CopyAll(const QString& catalog, const QString& copy, FileTime time)
{
    const QString from = GetFolder(catalog), to = GetFolder(copy);
    if (!orv::IsFolder(from))
        return {};
    orv::Result<> done = orv::CreateFolders(to);
    for (orv::CFolderReader reader(from); done && reader.Next();) {
        const QString path = orv::PathCombine(from, reader.Name()), target = orv::PathCombine(to, reader.Name());
        if (const auto info = reader.Info(); info && info->modified < time) {
            done = orv::CopyNewFile(path, target);
            continue;
        }
        QJsonObject note = ReadNote(path);
        for (const auto name : {"keywords"_L1, "categories"_L1, "collections"_L1, "persons"_L1})
            note.remove(name);
        if (!note.isEmpty())
            done = Write(target, QJsonDocument(note).toJson(QJsonDocument::Compact));
    }
    return done ? orv::SyncDisk(to) : done;
}
