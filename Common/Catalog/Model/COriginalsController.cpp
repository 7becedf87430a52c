#include "Common/Catalog/Model/COriginalsController.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CDevelopedMarks.h"
#include "Common/Catalog/Model/DevelopState.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Model/TrashNotes.h"
#include "Common/Metadata/CRegions.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/KeptOriginals.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

void DeleteOrWarn(const QString& path)
{
    if (const auto deleted = orv::DeleteFile(path); !deleted)
        qWarning("a file that isn't needed any more stays: %s", deleted.error().message.c_str());
}

// What people have said about the picture since it was edited goes along, in all formats that hold it. How the pixels
// lie, the original knows.
orv::Result<> TakeOverTexts(const QString& edited, const QString& restored, const CDevelopedMarks& marks)
{
    constexpr uint16_t said[] = {ExifTag::ImageDescription, ExifTag::Artist, ExifTag::Copyright,
        ExifTag::DateTimeOriginal, ExifTag::DateTimeDigitized, ExifTag::UserComment};
    constexpr uint16_t ofPixels[] = {ExifTag::Orientation, ExifTag::PixelXDimension, ExifTag::PixelYDimension};
    const auto read = ReadFileMetadata(edited);
    if (!read && read.error().code == EIO)
        return {}; // it lies on a bad sector: the original is needed all the more
    if (!read)
        return tl::unexpected(read.error());
    CMetadataList source = **read;
    marks.Move(source);
    const ExifMetadata now = source.GetExif();
    const auto pixels = ReadPictureSummary(restored);
    return RewriteFileMetadata(restored, [&](const CMetadataList& list, const NativeMetadata& native) {
        const ExifMetadata before = list.GetExif();
        ExifMetadata exif;
        for (const ExifMetadataItem& item : now)
            if (const ExifMetadataItem* old = before.FindItem(item.tag);
                (std::ranges::count(said, item.tag) || (item.tag >= GpsTagBase && item.tag < GpsTagBase + 32))
                && (!old || old->bytes != item.bytes))
                exif.Add(item);
        for (const ExifMetadataItem& item : before)
            if (std::ranges::count(ofPixels, item.tag))
                exif.Add(item); // for the packet, which may repeat them
        // Pictures are also saved without their metadata, by us and by others. Then the original keeps its own.
        CMetadataList merged = list;
        const auto takeOver = [&](std::initializer_list<orv::Guid> kinds) {
            if (std::ranges::none_of(kinds, [&](const orv::Guid& kind) { return source.HasKind(kind); }))
                return;
            for (const orv::Guid& kind : kinds) {
                merged.RemoveKind(kind);
                if (auto item = source.FindItem(kind))
                    merged.Add(std::move(item));
            }
        };
        takeOver({MetadataKind::Iptc, MetadataKind::Xmp}); // they say the same, and one tells which of them is newer
        const int stood = now.GetInteger(ExifTag::Orientation, 1); // not upright: turned since, by its mark alone
        if (pixels && source.HasKind(MetadataKind::Xmp) && (stood == 1 || marks.AreElsewhere())) {
            const bool isWide = pixels->width > pixels->height, isUprightWide = isWide == (pixels->orientation < 5);
            TurnForeignRegions(merged, stood, isUprightWide);
            TurnForeignRegions(merged, GetOrientationBack(pixels->orientation), isWide);
        }
        takeOver({MetadataKind::Comment});
        IptcMetadata comesBack; // when something was said about a picture that had lost its texts
        if (before.FindItem(ExifTag::Make) && !now.FindItem(ExifTag::Make)) {
            comesBack = list.GetIptc();
            for (const IptcItem& item : merged.GetIptc())
                comesBack.Remove(item.key);
        }
        return BuildMetadataList(&merged,
            {.exif = exif.IsEmpty() ? nullptr : &exif, .iptc = comesBack.IsEmpty() ? nullptr : &comesBack}, native);
    });
}

void TellChanged(const DirEntryRefCountPtr& entry)
{
    if (const auto& tell = BrowseHost().OnDirEntriesChanged)
        tell(CDirRefTable({entry}));
}

} // namespace

QString COriginalsController::GetOriginalPath(const QString& path)
{
    return GetOriginalPathOf(path);
}

orv::Result<> COriginalsController::PutAside(const QString& typedPath)
{
    const QString path = GetKnownPath(m_dataManager, typedPath);
    const DirEntryRefCountPtr entry = m_dataManager.GetEntryForPath(path);
    entry->Exists(true);
    const TrashNotes notes(entry);
    auto done = notes.Keep();
    if (done)
        done = TrashPicture(path);
    if (!done && orv::FileExists(path)) // its record stays, too
        notes.Forget();
    if (const int64_t assetID = done && !entry->IsLink() ? entry->GetAssetID(LoadMode::Catalog) : 0) {
        if (m_dataManager.GetDatabase()->Insist(CDatabaseRequestManager::DeleteAsset, assetID) != CatalogResult::Done)
            qWarning("a new picture takes over the record of the one that it replaces");
        entry->ForgetRecord();
    }
    return done;
}

bool COriginalsController::HasOriginal(const QString& path)
{
    return orv::FileExists(GetOriginalPath(path)) && !HasOriginalOfAnother(path);
}

bool COriginalsController::FindOriginal(const IDirEntry& entry)
{
    const QString path = entry.GetPath();
    if (HasOriginal(path))
        return true;
    const bool isKnown = entry.GetAssetID(LoadMode::Catalog) != 0; // else its pixels alone tell
    if (!isKnown || entry.IsImageEdited(LoadMode::Catalog) || entry.IsDeveloped(LoadMode::Catalog))
        FollowPicture(path, path);
    return HasOriginal(path);
}

bool COriginalsController::IsOriginalCertain(const QString& path)
{
    const QString original = GetOriginalPath(path);
    if (IsSurelyOriginalOf(original, path))
        return true;
    FollowPicture(path, path); // the right one may have another name
    return IsSurelyOriginalOf(original, path);
}

bool COriginalsController::AnyHasOriginal(const CDirRefTable& entries) const
{
    return std::any_of(entries.begin(), entries.end(),
        [](const DirEntryRefCountPtr& entry) { return entry->CanSave() && HasOriginal(entry->GetPath()); });
}

bool COriginalsController::KeepsOriginals() const
{
    const auto& wanted = BrowseHost().GetSaveOriginals;
    return !wanted || wanted();
}

orv::Result<> COriginalsController::KeepOriginal(const QString& path)
{
    if (!KeepsOriginals())
        return {};
    FindOriginal(*m_dataManager.GetEntryForPath(path)); // else the edited picture would count as one
    const orv::Result<> saved = SaveOriginal(path);
    const auto& ask = BrowseHost().AskToSaveWithoutOriginal;
    if (saved || !ask)
        return saved;
    const auto folder = orv::GetFileInfo(orv::GetParentPath(GetOriginalPath(path)));
    return ask(folder && folder->kind == orv::FileKind::Folder) ? orv::Result<>() : saved;
}

orv::Result<> COriginalsController::SaveOriginal(const QString& path)
{
    if (!orv::FileExists(path))
        return {};
    const QString original = GetOriginalPath(path);
    if (HasOriginal(path)) // else others have worked on it, or another picture has its name: that is kept nowhere
        return IsOriginalCertain(path) ? orv::Result<>() : KeepInTrash(path);
    if (orv::FileExists(original) && !PutStrangeOriginalAside(path))
        return orv::Failure("the original of an earlier picture is in the way", EEXIST);
    if (auto created = orv::CreateFolders(orv::GetParentPath(original)); !created)
        return created;
    if (auto copied = orv::CopyFile(path, original); !copied)
        return copied.error().code == EEXIST ? orv::Result<>() : copied; // another program was first
    return orv::SetReadOnly(original, true);
}

void COriginalsController::OnReplaced(const QString& path)
{
    const DirEntryRefCountPtr entry = m_dataManager.GetEntryForPath(path);
    const bool hasOriginal = KeepsOriginals() ? orv::FileExists(GetOriginalPath(path)) : HasOriginal(path);
    const bool isKnown = !hasOriginal || WritePixelSum(path); // first: it tells whose the original is
    if (!entry->SetImageEdited(true) || !isKnown)
        qWarning("an edited picture couldn't be marked");
    TellChanged(entry);
}

orv::Result<> COriginalsController::RestoreOriginals(const CDirRefTable& entries, const Step& step)
{
    orv::Result<> first;
    for (const DirEntryRefCountPtr& listed : entries) {
        const DirEntryRefCountPtr entry = listed->IsLink() ? listed->GetLinkTarget() : listed;
        if (!entry || !entry->CanSave())
            continue;
        if (step && !step(entry))
            break;
        if (auto restored = RestoreOriginal(entry); !restored && first)
            first = std::move(restored);
    }
    return first;
}

orv::Result<> COriginalsController::RestoreOriginal(const DirEntryRefCountPtr& entry)
{
    FollowOthers(CDirRefTable({entry})); // once it is replaced, nothing tells whose record it has
    const QString path = entry->GetPath(), original = GetOriginalPath(path);
    if (!FindOriginal(*entry))
        return {};
    FollowPicture(path, path); // it may be that of another one, and the right one have another name

    const QString settings = HasDevelopState(path) ? entry->GetDevelopSettings(LoadMode::File) : QString();
    const bool isDevelopedLast = !entry->CanSave(); // a layered file: its settings lie on top of its edits
    std::optional<const CDevelopedMarks> developed;
    if (isDevelopedLast)
        developed.emplace(entry, settings, QString());
    const CDevelopedMarks marks(entry, isDevelopedLast ? QString() : settings, {}, true);

    // Everything that can fail for want of space happens before the edited picture goes. One of the two is there at any
    // moment.
    const QString restored = orv::MakeTemporaryPath(path);
    if (auto copied = orv::CopyFile(original, restored); !copied)
        return copied;
    auto placed = orv::SetReadOnly(restored, false);
    if (placed)
        placed = TakeOverTexts(path, restored, marks);
    if (!placed && placed.error().code < 0) { // a damaged file is restored as it is
        qWarning("%s", placed.error().message.c_str());
        placed = {};
    }
    if (placed)
        placed = orv::CopyRightsAndAttributes(path, restored);
    if (placed) {
        placed = KeepInTrash(path);
        if (!placed && placed.error().code == EIO) // a drive whose files have one name each: it can't be copied
            placed = orv::MoveToTrash(path);
    }
    if (placed)
        placed = orv::RenameFile(restored, path, orv::IfThere::Replace);
    if (!placed) {
        DeleteOrWarn(restored);
        return placed;
    }
    if (developed) {
        if (!entry->SaveDevelopSettings({})) // first: pieces of the picture are kept of the faces that move
            qWarning("a restored picture may still look developed");
        developed->MoveFaces();
    }
    marks.MoveFaces();
    DeleteOrWarn(original);
    EndOriginal(entry);
    return {};
}

orv::Result<> COriginalsController::DiscardOriginal(const DirEntryRefCountPtr& entry)
{
    const QString original = GetOriginalPath(entry->GetPath());
    if (FindOriginal(*entry))
        FollowPicture(entry->GetPath(), entry->GetPath());
    if (HasOriginalOfAnother(entry->GetPath()))
        return {};
    if (orv::FileExists(original))
        if (auto deleted = orv::MoveToTrash(original); !deleted)
            return deleted;
    if (!entry->SetSnapshots({})) // they were states of the original
        qWarning("snapshots of a discarded original stay");
    EndOriginal(entry);
    return {};
}

// The sidecar stays as long as it holds snapshots; the folder goes with its last file.
void COriginalsController::EndOriginal(const DirEntryRefCountPtr& entry)
{
    if (!entry->SaveDevelopSettings({}) || !entry->SetImageEdited(false))
        qWarning("a picture without an original stays marked as worked on");
    const QString original = GetOriginalPath(entry->GetPath()), sidecar = original + u".xmp"_s;
    if (orv::FileExists(sidecar) && !entry->HasSnapshots(LoadMode::File))
        DeleteOrWarn(sidecar);
    if (orv::DeleteEmptyFolder(orv::GetParentPath(original)))
        m_dataManager.RemoveEntry(m_dataManager.GetEntryForPath(orv::GetParentPath(original)), true);
    TellChanged(entry);
}
