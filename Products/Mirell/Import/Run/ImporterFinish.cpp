// What an import does with pictures that are safe at their new place.
#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CMetadataUtility.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Metadata/FieldValues.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/RImage/RotateImageFile.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Import/Run/CImporter.h"
#include "Products/Mirell/Properties/MergedValues.h"
#include "Products/Mirell/Properties/PresetEdits.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using orv::Str;
using Picture = PlannedItem::Picture;

namespace {

// Others would have to be written anew, and lose by it.
bool TurnsWithoutLoss(const QString& path)
{
    static const QStringList s_extensions{u"jpg"_s, u"jpeg"_s, u"jpe"_s, u"jfif"_s, u"png"_s, u"tif"_s, u"tiff"_s};
    return s_extensions.contains(orv::GetExtension(path), Qt::CaseInsensitive);
}

orv::FileTime ToClockTime(const QDateTime& local)
{
    return orv::ToFileTime(QDateTime(local.date(), local.time(), Qt::UTC));
}

bool IsOnShare(const QString& path)
{
    const auto volume = orv::FindVolume(path);
    return !volume || !volume->source.startsWith(u"/dev/"_s);
}

using Texts = QHash<METADATA_TAG, QString>;

// What a picture says in the fields that are to change.
enum class Where { CatalogOnly, FileToo };
Texts ReadTexts(const IDirEntry& entry, const std::vector<FieldEdit>& edits, Where where)
{
    Texts texts;
    const auto wanted = [&](METADATA_TAG tag) {
        const bool isWanted = std::ranges::find(edits, tag, &FieldEdit::tag) != edits.end();
        return isWanted ? &entry.GetDataManager()->GetFieldDefinition(tag) : nullptr;
    };
    if (where == Where::FileToo)
        if (const auto list = ReadFileMetadata(entry.GetPath()))
            for (const MetadataValue& value : ReadFieldValues((*list)->Split(), **list, wanted))
                texts[value.GetTag()] = ToPlainText(value);
    for (const FieldEdit& edit : edits)
        if (MetadataValue value; IsCatalogField(edit.tag) && entry.GetMetadata(edit.tag, value))
            texts[edit.tag] = ToPlainText(value);
    return texts;
}

} // namespace

void CImporter::Travelling::CopyItsRecord()
{
    if (hasRecord || plan.picture == Picture::Imported || !entry->Exists(true))
        return;
    heard = CMetadataUtility::ReadLastWords(*plan.item->entry);
    const RecordCopy copied = CopyRecord(*plan.item->entry, entry);
    hasRecord = copied == RecordCopy::Done;
    lacksWords = copied == RecordCopy::Refused;
}

// People also speak about originals while the copies arrive, and after an earlier import.
void CImporter::Travelling::CopyLastWords()
{
    using enum CMetadataUtility::LastWords;
    if (lacksWords || !entry->Exists(true))
        return;
    const auto copied = CMetadataUtility::CopyLastWords(plan.item->entry, entry, heard);
    hasRecord |= copied == Copied;
    lacksWords = copied == Refused;
    if (const auto& tellAllWindows = BrowseHost().OnDirEntriesChanged; tellAllWindows && copied == Copied)
        tellAllWindows(CDirRefTable({entry}));
}

void CImporter::Travelling::NoteOwnWork()
{
    const auto info = orv::GetFileInfo(entry->GetPath());
    left = info ? std::optional(*info) : std::nullopt;
}

void CImporter::Travelling::LookForOthersWork()
{
    const auto info = orv::GetFileInfo(entry->GetPath());
    if (info && left && (info->size != left->size || info->modified != left->modified))
        isOurWork = false;
}

// People rate pictures on the card, too. At once: of a file that has been turned or described since, nobody knows that
// it is the same picture.
void CImporter::TakeRecordAlong(Travelling& item)
{
    // Others may have taken a picture away that had the name, and it was gone when this one came.
    if (item.plan.picture == Picture::New && item.entry->GetAssetID(LoadMode::Catalog) != 0)
        SetApartFromOthers(CDirRefTable({item.entry}), Others::WereGone);
    item.CopyItsRecord();
}

void CImporter::Finish(std::vector<Item> items)
{
    CDataManager& data = m_session.data;
    // Who looks through the new folder renames and deletes what has just come there.
    const auto isThere = [](const IDirEntry& entry) { return entry.Exists(true); };
    CDirRefTable arrived;
    CScanParam scan;
    for (const Item& item : items) {
        item->CopyItsRecord(); // somebody may have rated the original only now
        if (m_session.settings.turnsUpright && !item->lacksWords && item->plan.picture == Picture::New)
            TurnUpright(*item);
        const DirEntryRefCountPtr entry = data.GetEntryForPath(item->entry->GetPath());
        arrived.Add(entry);
        scan.refresh |= item->hasRecord; // it may have been turned since
    }
    scan.makeThumbnails = false; // takes longer than copying; those that are looked at are made then
    scan.dbDateMode = m_session.settings.catalogDate == ImportSettings::CatalogDate::Taken;
    if (data.GetDatabase() && !CBrowseAndScanManager::ScanEntries(data, arrived, scan))
        qWarning("not all imported pictures are in the catalog yet; the next look at their folder adds them");

    for (int i = 0; const Item& item : items) {
        const DirEntryRefCountPtr& entry = arrived[i++];
        if (TakeLastWords(*item)) // else the next import goes on with it
            Finish(*item, entry);
        m_session.AddImported(entry, item->plan.isApart ? QString() : orv::GetParentPath(entry->GetPath()),
            item->plan.picture != Picture::New);
        m_session.AddFileDone();
    }
    if (const auto& tellAllWindows = BrowseHost().OnDirEntriesAdded)
        tellAllWindows(arrived.Filter(isThere));
    ForgetOriginals(items);
}

bool CImporter::TakeLastWords(Travelling& item)
{
    item.CopyLastWords();
    if (item.lacksWords)
        m_session.AddProblem(item.plan.item->path, Str(263007, "The catalog didn't take its rating and keywords."),
            Str(263012, "Imported, but not everything was written"));
    return !item.lacksWords;
}

void CImporter::Finish(Travelling& item, const DirEntryRefCountPtr& entry)
{
    if (item.plan.picture != Picture::Imported)
        Describe(item, entry, m_described++);
    if (item.plan.picture == Picture::New && entry->Exists(true) && !SetDate(item, entry))
        m_session.AddProblem(entry->GetPath(), Str(59114, "The catalog didn't take the change."),
            Str(263012, "Imported, but not everything was written"));
    item.LookForOthersWork();
    for (const ImportMove& move : item.plan.moves)
        if (const auto noted = m_ledger.Find(move.file); noted && noted->target == move.target)
            m_ledger.NoteFinished(move.file, item.isOurWork);
    const bool deletes = m_session.DeletesOriginal(*item.plan.item);
    if (deletes)
        DeleteOriginals(item);
    // An original that would have gone if nobody had stopped it or pulled the drive is offered again, and goes with
    // the next import.
    const bool isLeft = deletes && (m_session.IsStopRequested() || item.wasPulled);
    if (!isLeft && !m_history.Add(*item.plan.item))
        qWarning("the catalog didn't note an import");
}

void CImporter::TurnUpright(Travelling& item)
{
    if (item.plan.item->kind != ImportItem::Kind::Picture || item.plan.item->isRaw
        || !TurnsWithoutLoss(item.plan.item->path))
        return;
    // Who types a text about the picture now would hear that another program has changed it.
    const CPictureTurn turn(item.entry);
    const QString path = item.entry->GetPath();
    item.LookForOthersWork();
    // What can't be turned keeps its mark, and is shown upright all the same.
    const auto before = orv::GetFileInfo(path);
    if (const int result = orv::TurnImageFile(path, {}); result != orv::PlugInOk)
        qInfo("%s stays as the camera stored it (%d)", qUtf8Printable(path), result);
    const auto after = orv::GetFileInfo(path);
    if (!before || !after || (before->modified == after->modified && before->size == after->size))
        return;
    if (item.plan.item->modified != orv::FileTime::None) // some cameras don't tell it
        static_cast<void>(orv::SetModifiedTime(path, item.plan.item->modified));
    item.NoteOwnWork();
    m_ledger.NoteTurned(item.plan.moves.back().file, item.isOurWork);
}

void CImporter::Describe(Travelling& item, const DirEntryRefCountPtr& entry, int number)
{
    if (m_metadata == ImportMetadata())
        return;
    const QString outcome = Str(263012, "Imported, but not everything was written");
    if (!entry->Exists(true)) // another program may have renamed it, and it has no record under this name
        return m_session.AddProblem(entry->GetPath(), Str(59103, "The file isn't there any more."), outcome);
    const CDirRefTable one({entry});
    QStringList problems;
    std::vector<FieldEdit> edits = MakeWholePresetEdits(m_metadata.fields, m_session.data);
    for (FieldEdit& edit : edits)
        if (edit.tag == MDSF_DB_KEYWORDS || edit.tag == MDSF_IPTC_KEYWORDS)
            edit.isWholeList = false; // the picture keeps those that it came with
    // What people have typed since it came stays. It may have come with an import that was killed.
    const IDirEntry& original = *item.plan.item->entry;
    std::optional<Texts> now, before;
    const auto isTyped = [&](const FieldEdit& edit) {
        if (!now) {
            item.LookForOthersWork();
            const bool isAsItCame = item.isOurWork && !item.plan.moves.back().isThere
                && ReadSidecar(entry->GetPath()) == ReadSidecar(original.GetPath());
            now = ReadTexts(*entry, edits, isAsItCame ? Where::CatalogOnly : Where::FileToo);
        }
        const auto isNew = [&](METADATA_TAG tag) {
            const QString text = now->value(tag);
            if (!text.isEmpty() && !before)
                before = ReadTexts(original, edits, Where::FileToo);
            return !text.isEmpty() && text != before->value(tag);
        };
        const bool isAdded = edit.text.contains(u'*') || (IsListOfWords(edit.tag) && !edit.isWholeList);
        return !edit.time && !isAdded && (isNew(edit.tag) || isNew(GetPairedField(edit.tag)));
    };
    if (const auto written = edits.empty() ? orv::Result<>() : ApplyEdits(entry, edits, number, isTyped); !written)
        problems << QString::fromStdString(written.error().message);
    if (now) // else nothing was written
        item.NoteOwnWork();

    bool isAssigned = true;
    for (const FieldEdit& edit : edits)
        if (edit.tag == MDSF_DB_KEYWORDS)
            isAssigned = ApplyAssignments(one, edit, m_session.data, {number}) && isAssigned;
    for (const auto& category : m_metadata.categories)
        isAssigned = m_session.data.GetDatabase() && category.id != 0
            && m_session.data.GetCategoryHelper()->AssignEntries(category.id, one) && isAssigned;
    if (m_metadata.isTagged)
        isAssigned = entry->SetTagged(true) && isAssigned;
    if (!isAssigned)
        problems << Str(59114, "The catalog didn't take the change.");
    if (!problems.isEmpty())
        m_session.AddProblem(entry->GetPath(), problems.join(u' '), outcome);
}

bool CImporter::SetDate(const Travelling& item, const DirEntryRefCountPtr& entry) const
{
    using enum ImportSettings::CatalogDate;
    const ImportSettings& settings = m_session.settings;
    const orv::FileTime ofFile = ToClockTime(orv::ToQDateTime(item.plan.item->modified));
    const orv::FileTime now = entry->GetCatalogDate(LoadMode::CatalogAgain);
    const bool isTyped = now != orv::FileTime::None && !SameTimeInMilliseconds(now, ofFile)
        && !SameTimeInMilliseconds(now, entry->GetExifDate(LoadMode::Catalog)); // these come by themselves
    return isTyped || settings.catalogDate == Taken || !CMetadataUtility::TakesCatalogMetadata(entry)
        || entry->SetCatalogDate(settings.catalogDate == OfFile ? ofFile : ParseMetadataDate(settings.fixedDate));
}

// An import has made it, here and not on another disk that was mounted at this place.
bool CImporter::IsOurs(const ImportMove& move) const
{
    const auto noted = m_ledger.Find(move.file);
    return noted && noted->target == move.target && !noted->volume.isEmpty() && noted->volume == m_volume;
}

// What the new folder had already may be the original, reached through a share or a pool of disks. Any folder with
// pictures of a camera counts as a card. Two disks of this computer have no file in common.
bool CImporter::MayBeItsOwnCopy(const ImportMove& move) const
{
    return move.isThere && !IsOurs(move) && m_session.source.kind != ImportSource::Kind::Device
        && (IsOnShare(move.file.path) || IsOnShare(move.target));
}

// The picture first: a program that is killed now leaves a sidecar there, never a picture without one.
void CImporter::DeleteOriginals(Travelling& item)
{
    if (m_session.IsStopRequested()) // perhaps because of this
        return m_session.AddProblem(item.plan.item->path, Str(263014, "You stopped the import before it was deleted."),
            Str(263013, "Imported, the original stays"));
    const ImportFile& picture = item.plan.moves.back().file;
    if (const auto there = m_ledger.Find(picture); there && there->contents == orv::CContentHasher().Get())
        return m_session.AddProblem(
            picture.path, Str(263015, "An empty file came."), Str(263013, "Imported, the original stays"));
    if (std::ranges::any_of(item.plan.moves, &ImportMove::wasChanged)
        || (!item.isOurWork && !m_planner.WasOnlyDescribed(picture, item.entry->GetPath())))
        return m_session.AddProblem(picture.path,
            Str(263018, "Its copy has been changed since. This may be the only original."),
            Str(263013, "Imported, the original stays"));
    if (std::ranges::any_of(item.plan.moves, [this](const ImportMove& move) { return MayBeItsOwnCopy(move); }))
        return m_session.AddProblem(picture.path,
            Str(263016, "The new folder had it already. That may be the same file, reached in another way."),
            Str(263013, "Imported, the original stays"));
    QSet<QString> needed; // by pictures that stay. Without a camera file its sidecar would be its JPEG's
    const auto look = [&](const ImportFile& file) {
        if (BelongsToAnotherPicture(file.path, item.plan.item->path))
            needed.insert(file.path);
    };
    for (size_t i = 0; i + 1 < item.plan.moves.size(); ++i)
        look(item.plan.moves[i].file);
    for (const ImportMove& move : item.plan.shared)
        look(move.file);
    const auto isGone = [this](const ImportMove& move) { // deleted, or its disk was pulled
        const auto noted = m_ledger.Find(move.file);
        return !orv::FileExists(move.target) || (!move.backup.isEmpty() && !orv::FileExists(move.backup))
            || (noted && noted->target == move.target && !noted->IsFinished());
    };
    const auto wouldBeLost = [&](const ImportMove& move) { return !needed.contains(move.file.path) && isGone(move); };
    if (std::ranges::any_of(item.plan.moves, isGone) || std::ranges::any_of(item.plan.shared, wouldBeLost))
        return m_session.AddProblem(picture.path, Str(263017, "The new file isn't where the import put it any more."),
            Str(263013, "Imported, the original stays"));
    for (size_t i = item.plan.moves.size(); i-- > 0;) {
        const ImportFile& file = item.plan.moves[i].file;
        const bool isBeside = i + 1 < item.plan.moves.size();
        if (needed.contains(file.path) || (isBeside && isGone(item.plan.moves[i])))
            continue;
        if (const auto deleted = m_session.controller->DeleteFile(file); !deleted) {
            // One that is write-protected would refuse again and again.
            item.wasPulled = deleted.error().code == EIO || !m_session.controller->IsThere(file);
            m_session.AddProblem(
                file.path, ExplainImportError(deleted.error()), Str(263013, "Imported, the original stays"));
            return;
        }
        m_ledger.Forget(file);
        if (!isBeside)
            item.isOriginalGone = !item.plan.item->entry->Exists(true);
    }
    for (const ImportMove& move : item.plan.shared) // the last of its pictures takes it along
        if (const auto there = m_ledger.Find(move.file); there && there->hasArrived && !needed.contains(move.file.path)
            && !isGone(move) && m_session.controller->DeleteFile(move.file))
            m_ledger.Forget(move.file);
}

// People rate what they see: first the windows let go of it.
void CImporter::ForgetOriginals(const std::vector<Item>& items)
{
    CDirRefTable gone;
    for (const Item& item : items)
        if (item->isOriginalGone)
            gone.Add(item->plan.item->entry);
    if (const auto faceWork = m_session.data.GetFaceWork(); faceWork && !gone.IsEmpty())
        faceWork->OnFilesChanged(gone, {});
    if (const auto& tellAllWindows = BrowseHost().OnDirEntriesDeleted; tellAllWindows && !gone.IsEmpty())
        tellAllWindows(gone);
    for (const Item& item : items) {
        if (!item->isOriginalGone && !item->lacksWords)
            m_finished.push_back(item);
        if (item->isOriginalGone && TakeLastWords(*item) && item->hasRecord)
            m_session.data.RemoveEntry(item->plan.item->entry, true);
    }
}
