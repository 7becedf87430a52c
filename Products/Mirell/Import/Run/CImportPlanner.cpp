#include "Products/Mirell/Import/Run/CImportPlanner.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/NameTemplate.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/PixelSum.h"
#include "Common/Metadata/XmpPacket.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/RImage/RotateImageFile.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"

#include <QTemporaryDir>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

QString StemOf(const QString& path)
{
    return orv::ReplaceFileExtension(path, {});
}

bool IsJpeg(const QString& path)
{
    return orv::PathHasExtension(path, u"jpg"_s) || orv::PathHasExtension(path, u"jpeg"_s);
}

// 255 bytes are the longest name. Extensions, a number for one that is taken and a sidecar's ending come behind it.
QString CutToFit(QString name)
{
    constexpr qsizetype MostBytes = 220;
    while (name.toUtf8().size() > MostBytes)
        name.chop(name.back().isLowSurrogate() ? 2 : 1);
    return name;
}

// Whatever the person has written over it since.
bool HoldsAllOf(const CMetadataList& copy, const CMetadataList& original)
{
    const auto isKept = [&](const CMetadataList::Item& item) {
        constexpr qsizetype LongestText = 65'000; // what is longer holds a depth map or a sound
        const auto there = copy.FindItem(item->Kind());
        if (!there || (item->Bytes().size() > LongestText && there->Bytes().size() < item->Bytes().size()))
            return false;
        if (item->Kind() != MetadataKind::Xmp)
            return true;
        // Phones say there where in the file a film or a depth map begins.
        const auto before = XmpPacket::Parse(item->Bytes()), now = XmpPacket::Parse(there->Bytes());
        return before && now ? now->HasAllOf(*before) : item->Bytes() == there->Bytes();
    };
    const ExifMetadata before = original.GetExif(), now = copy.GetExif();
    const auto isTold = [&](const ExifMetadataItem& item) {
        const ExifMetadataItem* const there = now.FindItem(item.tag);
        return there && (item.tag != ExifTag::MakerNote || there->bytes == item.bytes);
    };
    return std::ranges::all_of(original, isKept) && std::ranges::all_of(before, isTold)
        && now.GetMakerId() == before.GetMakerId(); // who moves such a note breaks what it points to
}

// As the import turns it. Empty when it stands upright already.
QString GetTurnedPixelSum(const QString& original)
{
    const QTemporaryDir folder;
    const QString turned = folder.filePath(u"turned.jpg"_s);
    const int result = orv::TurnImageFile(original, {.target = turned, .existing = orv::ImageSaver::Existing::Fail});
    return result == orv::PlugInOk ? GetPixelSum(turned) : QString();
}

bool JpegHoldsAllOf(const QString& copy, const QString& original)
{
    const QString pixels = IsJpeg(copy) ? GetPixelSum(copy) : QString();
    if (pixels.isEmpty() || (pixels != GetPixelSum(original) && pixels != GetTurnedPixelSum(original)))
        return false;
    const auto before = ReadFileMetadata(original), now = ReadFileMetadata(copy);
    return before && now && HoldsAllOf(**now, **before);
}

bool SidecarHoldsAllOf(const QString& copy, const QString& original)
{
    const auto read
        = [](const QString& path) { return XmpPacket::Parse(orv::ReadWholeFile(path).value_or(QByteArray())); };
    const auto before = read(original), now = read(copy);
    return before && now && now->HasAllOf(*before);
}

} // namespace

QDate GetPictureDay(const ImportItem& item)
{
    const QDate ofFile = orv::ToQDateTime(item.modified).date();
    const orv::FileTime taken = item.entry ? item.entry->GetExifDate(LoadMode::CatalogOrFile) : orv::FileTime::None;
    const QDateTime clock = orv::ToQDateTime(taken).toUTC();
    if (!clock.isValid() || clock.date().year() <= 1800)
        return ofFile;
    // Many cameras write into films what their clock has as if it were world time. Only a copied file is days apart.
    const bool isUnsure = item.kind != ImportItem::Kind::Picture && std::abs(clock.date().daysTo(ofFile)) <= 1;
    return isUnsure ? ofFile : clock.date();
}

std::vector<CImportPlanner::Shot> CImportPlanner::FindShots(const std::vector<ImportItem>& items)
{
    std::vector<Shot> shots;
    QHash<QString, size_t> known;
    for (const ImportItem& item : items) {
        const auto isOfSameFormat
            = [&](const ImportItem* other) { return orv::PathHasExtension(other->path, orv::GetExtension(item.path)); };
        const QString stem = StemOf(item.path);
        const auto found = known.constFind(stem);
        // "a.jpg" and "a.JPG" are two pictures, and on some disks can't have one name.
        if (found != known.constEnd() && std::ranges::none_of(shots[*found], isOfSameFormat)) {
            shots[*found].push_back(&item);
        } else {
            known.insert(stem, shots.size());
            shots.push_back({&item});
        }
    }
    return shots;
}

CImportPlanner::CImportPlanner(
    const CImportSession& session, const CImportLedger& ledger, std::function<void()> finishCopies)
    : m_session(session)
    , m_ledger(ledger)
    , m_finishCopies(std::move(finishCopies))
    , m_hasNumber(QString(session.namePattern).remove(u"\\#"_s).contains(u'#'))
{
}

orv::Result<> CImportPlanner::Begin()
{
    const auto begin = [](Root& root, const QString& path) -> orv::Result<> {
        if (auto made = orv::CreateFolders(path); !made)
            return made;
        const auto real = orv::GetRealPath(path);
        const auto info = orv::GetFileInfo(path);
        if (!real || !info)
            return tl::unexpected(real ? info.error() : real.error());
        root = {*real, *info};
        return {};
    };
    if (auto begun = begin(m_destination, m_session.settings.destination); !begun)
        return begun;
    if (!m_session.settings.keepsBackup)
        return {};
    if (auto begun = begin(m_backup, m_session.settings.backup); !begun)
        return begun;
    return m_backup.folder.IsSameFile(m_destination.folder) ? orv::Failure("one folder for both copies", EEXIST)
                                                            : orv::Result<>();
}

// The folder in which a disk was mounted stays when the disk goes: nobody would look for pictures in there.
orv::Result<> CImportPlanner::CheckFolders() const
{
    const auto isThere = [](const Root& root) {
        const auto info = root.path.isEmpty() ? orv::Result<orv::FileInfo>() : orv::GetFileInfo(root.path);
        return root.path.isEmpty() || (info && info->device == root.folder.device);
    };
    return isThere(m_destination) && isThere(m_backup) ? orv::Result<>() : orv::Failure("the folder is gone", ENODEV);
}

// A shot lies under one day, whatever its files say: a sound that was spoken about a picture stays with it.
void CImportPlanner::BeginShot(const Shot& shot, const ImportItem& lead)
{
    m_sourceContents.clear();
    m_subfolder.clear();
    const ImportSettings& settings = m_session.settings;
    using enum ImportSettings::Subfolders;
    switch (settings.subfolders) {
    case None:
        break;
    case OneName:
        m_subfolder = MakeSafeSubfolder(settings.subfolder);
        break;
    case ImportDay:
    case ImportDayNested:
        m_subfolder = FormatDateFolder(m_today, settings.subfolder);
        break;
    case PictureDay:
    case PictureDayNested:
        m_subfolder = FormatDateFolder(GetPictureDay(lead), settings.subfolder);
        break;
    case AsOnSource:
        m_subfolder = MakeSafeSubfolder(m_session.controller->GetFolderOf(lead));
        break;
    }
    m_isApart = lead.kind == ImportItem::Kind::Picture && std::ranges::all_of(shot, [this](const ImportItem* item) {
        return item->kind != ImportItem::Kind::Picture || IsApart(*item);
    });
}

bool CImportPlanner::IsApart(const ImportItem& item) const
{
    if (item.kind != ImportItem::Kind::Picture)
        return m_isApart;
    const ImportSettings& settings = m_session.settings;
    return (settings.apart == ImportSettings::Apart::Raw && item.isRaw)
        || (settings.apart == ImportSettings::Apart::Jpeg && IsJpeg(item.path));
}

QString CImportPlanner::GetSubfolder(const ImportItem& item) const
{
    const QString apart = IsApart(item) ? MakeSafeSubfolder(m_session.settings.apartFolder) : QString();
    return m_subfolder.isEmpty() || apart.isEmpty() ? m_subfolder + apart : orv::PathCombine(m_subfolder, apart);
}

bool CImportPlanner::IsRenamed(const ImportItem& lead) const
{
    return !m_session.namePattern.isEmpty() && !(m_session.keepsFilmNames && lead.kind != ImportItem::Kind::Picture);
}

QString CImportPlanner::MakeName(const ImportItem& lead, int number) const
{
    QString name = StemOf(orv::GetFileNamePart(lead.path)).replace(u'/', u'-');
    if (IsRenamed(lead)) {
        name = ReplaceBadNameCharacters(ExpandNamePattern(m_session.namePattern, name, number, Numbering::Numbers,
                                            lead.entry.Get(), m_session.placeholders))
                   .trimmed();
        if (name.isEmpty())
            name = u"(%1)"_s.arg(number);
    }
    if (name.startsWith(u'.')) // nobody would see it
        name[0] = u'-';
    return CutToFit(name);
}

// An import that was interrupted goes on with the names that it gave: what is there of the shot may have left the card.
QString CImportPlanner::FindNameOfBefore(const Shot& shot) const
{
    const auto hasBegun = [](const QString& target) {
        const QString stem = StemOf(orv::GetFileNamePart(target)) + u'.';
        orv::CFolderReader reader(orv::GetParentPath(target));
        while (reader.Next())
            if (reader.Name().startsWith(stem))
                return true;
        return false;
    };
    for (const ImportItem* item : shot) {
        const auto before = m_ledger.Find(*item);
        const QString folder = orv::PathCombine(m_destination.path, GetSubfolder(*item));
        if (before && orv::GetParentPath(before->target) == orv::SetTrailingSlash(folder, orv::Slash::Remove)
            && (orv::FileExists(before->target) || (!before->hasArrived && hasBegun(before->target))))
            return StemOf(orv::GetFileNamePart(before->target));
    }
    return {};
}

QString CImportPlanner::GetTarget(const Root& root, const ImportItem& item, const QString& name) const
{
    const QString extension = item.path.mid(StemOf(item.path).size());
    const QString subfolder = GetSubfolder(item);
    return orv::PathCombine(subfolder.isEmpty() ? root.path : orv::PathCombine(root.path, subfolder), name + extension);
}

orv::Result<std::vector<PlannedItem>> CImportPlanner::Plan(const Shot& shot)
{
    if (auto there = CheckFolders(); !there)
        return tl::unexpected(there.error());

    const auto isPicture = [](const ImportItem* item) { return item->kind == ImportItem::Kind::Picture; };
    // A camera file that is too new to be read has no date, and its JPEG tells it for both.
    const auto isDated = [&](const ImportItem* item) {
        return isPicture(item) && item->entry
            && item->entry->GetExifDate(LoadMode::CatalogOrFile) != orv::FileTime::None;
    };
    auto picture = shot.size() > 1 ? std::ranges::find_if(shot, isDated) : shot.end();
    if (picture == shot.end())
        picture = std::ranges::find_if(shot, isPicture);
    const ImportItem& lead = picture == shot.end() ? *shot.front() : **picture;
    BeginShot(shot, lead);

    std::vector<PlannedItem> planned;
    if (const QString before = FindNameOfBefore(shot); !before.isEmpty()) {
        const auto fits = Fits(shot, before, planned);
        if (!fits)
            return tl::unexpected(fits.error());
        if (*fits) {
            ++m_number; // which it has
            return planned;
        }
    }
    QString last;
    for (int n = 2;;) {
        QString name = MakeName(lead, m_number);
        if (m_hasNumber && IsRenamed(lead))
            ++m_number; // one that is taken is passed over: the second card of a day goes on counting
        if (name == last)
            name = u"%1 (%2)"_s.arg(name, QString::number(n++));
        else
            last = name;
        const auto fits = Fits(shot, name, planned);
        if (!fits)
            return tl::unexpected(fits.error());
        if (*fits)
            return planned;
    }
}

orv::Result<bool> CImportPlanner::Fits(const Shot& shot, const QString& name, std::vector<PlannedItem>& planned)
{
    planned.clear();
    QHash<QString, QString> own; // what will lie there of this shot, by the path in small letters
    QSet<QString> taken;         // such paths of what has its plan
    for (const ImportItem* item : shot) {
        const QString target = GetTarget(m_destination, *item, name);
        if (m_onTheirWay.contains(StemOf(target).toLower())) {
            m_finishCopies();
            m_onTheirWay.clear();
        }
        own.insert(target.toLower(), target);
        for (const ImportCompanion& companion : item->companions)
            if (const QString beside = GetRelatedNewPath(companion.relation, item->path, target); !beside.isEmpty())
                own.insert(beside.toLower(), beside);
    }
    for (const ImportItem* item : shot) {
        PlannedItem one{item, {}, {}, IsApart(*item)};
        const QString target = GetTarget(m_destination, *item, name);
        const QString backup = m_backup.path.isEmpty() ? QString() : GetTarget(m_backup, *item, name);
        for (const ImportCompanion& companion : item->companions) {
            const QString beside = GetRelatedNewPath(companion.relation, item->path, target);
            if (beside.isEmpty())
                continue; // it belongs to the picture as it was before
            const QString second
                = backup.isEmpty() ? QString() : GetRelatedNewPath(companion.relation, item->path, backup);
            if (taken.contains(beside.toLower())) { // x.xmp of x.CR2 and x.dng
                one.shared.push_back({companion, beside, second});
                continue;
            }
            taken.insert(beside.toLower());
            const auto fits = AddMove(one, companion, beside, second);
            if (!fits || !*fits)
                return fits;
        }
        const auto fits = AddMove(one, *item, target, backup);
        if (!fits || !*fits)
            return fits;
        const auto isLost
            = [&](const ImportMove& move) { return !move.isThere && WouldGoToCameraFile(move.target, target); };
        if (!one.moves.back().isThere && (MeetsStrangers(*item, target, own) || std::ranges::any_of(one.moves, isLost)))
            return false;
        one.picture = Judge(one.moves.back());
        planned.push_back(std::move(one));
    }
    for (const PlannedItem& each : planned) {
        const QString& target = each.moves.back().target;
        m_onTheirWay.insert(StemOf(target).toLower());
        if (each.item->isRaw)
            NoteCameraFile(target);
    }
    return true;
}

// What another picture left under this name would describe this one: a sidecar, a kept original. And two camera files
// of one name would share the sidecar that either gets later.
bool CImportPlanner::MeetsStrangers(const ImportItem& item, const QString& target, const QHash<QString, QString>& own)
{
    const auto isStrange = [&](const QString& path) { // x.XMP is no x.xmp, unless the disk thinks so
        const QString spelling = own.value(path.toLower());
        return path != spelling && (spelling.isEmpty() || !orv::IsSameFile(path, spelling));
    };
    if (item.isRaw) {
        if (const QString folder = orv::GetParentPath(target); !m_listedFolders.contains(folder)) {
            m_listedFolders.insert(folder); // once: asking for each name that could be takes longer
            orv::CFolderReader reader(folder);
            while (reader.Next())
                if (IsRawFileName(reader.Name()))
                    NoteCameraFile(orv::PathCombine(folder, reader.Name()));
        }
        if (std::ranges::any_of(m_cameraFiles.value(StemOf(target).toLower()), isStrange))
            return true;
    }
    return std::ranges::any_of(FindRelatedPaths(target), isStrange, &RelatedPath::path);
}

void CImportPlanner::NoteCameraFile(const QString& path)
{
    m_cameraFiles[StemOf(path).toLower()] << path;
}

PlannedItem::Picture CImportPlanner::Judge(const ImportMove& move) const
{
    const auto before = m_ledger.Find(move.file);
    const bool isOurs = before && before->target == move.target;
    if (!move.isThere || (isOurs && !before->IsFinished()))
        return PlannedItem::Picture::New;
    return isOurs || orv::IsSameFile(move.file.path, move.target) ? PlannedItem::Picture::Imported
                                                                  : PlannedItem::Picture::Same;
}

orv::Result<bool> CImportPlanner::AddMove(
    PlannedItem& planned, const ImportFile& file, const QString& target, const QString& backup)
{
    const auto place = Look(*planned.item, file, target);
    const auto second = backup.isEmpty() ? orv::Result<Place>(Place::Free) : Look(*planned.item, file, backup);
    if (!place || !second)
        return tl::unexpected(place ? second.error() : place.error());
    if (*place == Place::Taken || *second == Place::Taken || *second == Place::Changed)
        return false;
    const auto contents = m_sourceContents.constFind(file.path);
    planned.moves.push_back({file, target, backup, *place != Place::Free, *second == Place::Same,
        contents == m_sourceContents.constEnd() ? std::nullopt : std::optional(*contents), *place == Place::Changed});
    return true;
}

orv::Result<CImportPlanner::Place> CImportPlanner::Look(
    const ImportItem& item, const ImportFile& file, const QString& path)
{
    if (!orv::FileExists(path))
        return Place::Free;
    if (orv::IsSameFile(path, file.path)) // which would be deleted as its own copy
        return m_session.DeletesOriginal(item) ? Place::Taken : Place::Same;
    if (!m_session.DeletesOriginal(item) && IsOfBefore(item, file, path)) {
        // A camera may use names again, some tell no date, and many files have one size. Another card of the same
        // number may even have a picture of the same date.
        const auto before = m_ledger.Find(file);
        const bool hasItsDate = before->modified == file.modified && file.modified != orv::FileTime::None;
        const bool isAsItCame = before->finalContents == before->contents && before->IsAsWeLeftIt();
        const auto isSame = hasItsDate && isAsItCame && m_session.source.kind != ImportSource::Kind::Device
            ? HasSameStart(file, path)
            : hasItsDate;
        if (!isSame)
            return tl::unexpected(isSame.error());
        if (*isSame)
            return Place::Same;
        const auto contents = HashSource(file);
        if (!contents)
            return tl::unexpected(contents.error());
        return *contents == before->contents ? Place::Same : Place::Taken;
    }
    auto same = IsSameAs(file, path);
    if (same && !*same && m_session.DeletesOriginal(item))
        same = IsMadeOf(file, path);
    if (!same)
        return tl::unexpected(same.error());
    if (*same)
        return Place::Same;
    const auto before = m_ledger.Find(file);
    if (WasBroughtThere(item, file, path)) {
        // What an import wrote into it just before it was killed isn't noted anywhere.
        const bool isAsWeLeftIt = before->IsAsWeLeftIt();
        if ((!isAsWeLeftIt || before->finalContents == orv::ContentHash()) && WasOnlyDescribed(file, path))
            return Place::Same;
        if (!isAsWeLeftIt && before->IsFinished())
            return Place::Changed;
    }
    if (!before || before->target != path)
        return Place::Taken;
    const auto read = HasSameStart(file, path); // a card that was pulled tells nothing
    return read ? orv::Result<Place>(Place::Taken) : tl::unexpected(read.error());
}

// The import itself has changed the file since: it has metadata and stands upright. A person may have changed it, too.
// While the original stays, it is the one that was imported as long as it still shows that: another may have got the
// name of one that was deleted.
bool CImportPlanner::IsOfBefore(const ImportItem& item, const ImportFile& file, const QString& path) const
{
    const auto before = m_ledger.Find(file);
    if (!before || !before->hasArrived || before->target != path)
        return false;
    const auto info = orv::GetFileInfo(path);
    if (!info || info->kind != orv::FileKind::File)
        return false;
    if (before->IsAsWeLeftIt())
        return true;
    if (file.path != item.path)
        return true; // its picture decides
    // Without a date nothing tells; an import that was killed amid its last steps has most likely changed it itself.
    return ShowsTheSame(item, path).value_or(!before->IsFinished());
}

// By an import before, whatever has become of it since.
bool CImportPlanner::WasBroughtThere(const ImportItem& item, const ImportFile& file, const QString& path)
{
    const auto before = m_ledger.Find(file);
    return before && before->hasArrived && before->target == path
        && (file.path != item.path
            || ShowsTheSame(item, path).value_or(!before->IsFinished())) // else its picture decides
        && HashSource(file) == before->contents;
}

// Stars and texts leave the picture in a JPEG as it was, to the last byte, and such a file is as good as its original.
// But others may also have cleaned it of what the camera said. A sidecar has nothing but texts.
bool CImportPlanner::WasOnlyDescribed(const ImportFile& file, const QString& path) const
{
    const auto info = orv::GetFileInfo(path);
    if (m_session.source.kind == ImportSource::Kind::Device || !info || info->isLink)
        return false;
    if (orv::PathHasExtension(path, u"xmp"_s) ? !SidecarHoldsAllOf(path, file.path) : !JpegHoldsAllOf(path, file.path))
        return false;
    orv::CContentHasher seen; // above, perhaps in memory alone
    seen.Add(orv::ReadWholeFile(path).value_or(QByteArray()));
    const auto onDisk = orv::HashFileOnDisk(path, [this] { return !m_session.IsStopRequested(); });
    return onDisk && *onDisk == seen.Get();
}

std::optional<bool> CImportPlanner::ShowsTheSame(const ImportItem& item, const QString& path) const
{
    const auto getSecond = [](const DirEntryRefCountPtr& entry) {
        return orv::ToQDateTime(entry->GetExifDate(LoadMode::File)).toSecsSinceEpoch();
    };
    const bool isDated = item.entry && item.entry->GetExifDate(LoadMode::File) != orv::FileTime::None;
    if ((isDated && getSecond(item.entry) == getSecond(m_session.data.GetEntryForPath(path))) || HasSameEnd(item, path))
        return true;
    return isDated ? std::optional(false) : std::nullopt;
}

// Whoever corrects the date of a picture or writes a text into it leaves its pixels, with which most files end.
bool CImportPlanner::HasSameEnd(const ImportFile& file, const QString& path) const
{
    constexpr qint64 Most = 1 << 20, Least = 64 << 10;
    const auto opened = orv::OpenFile(path);
    const qint64 size = opened ? (*opened)->size() : 0, length = std::min(Most, size / 2);
    if (length < Least || !(*opened)->seek(size - length))
        return false;
    QByteArray end;
    const auto read = m_session.controller->ReadFile(file, [&](QByteArrayView block) -> orv::Result<> {
        end = (end + block.last(std::min(length, block.size())).toByteArray()).right(length);
        return m_session.IsStopRequested() ? orv::Failure("stopped", ECANCELED) : orv::Result<>();
    });
    // White paper and blocks of zeros are alike in many pictures. What can't be packed small is one picture's own.
    return read && end == (*opened)->read(length) && qCompress(end, 1).size() > length / 8;
}

orv::Result<bool> CImportPlanner::HasSameStart(const ImportFile& file, const QString& path) const
{
    const auto opened = orv::OpenFile(path);
    if (!opened)
        return false;
    bool differs = false;
    const auto compared = m_session.controller->ReadFile(file, [&](QByteArrayView block) -> orv::Result<> {
        differs = (*opened)->read(block.size()) != block;
        return orv::Failure("seen enough", ECANCELED);
    });
    if (!compared && compared.error().code != ECANCELED)
        return tl::unexpected(compared.error());
    return !differs;
}

orv::Result<bool> CImportPlanner::IsSameAs(const ImportFile& file, const QString& path)
{
    const auto info = orv::GetFileInfo(path);
    if (!info || info->isLink || info->kind != orv::FileKind::File)
        return false;
    if (info->size != file.size && file.size != 0) // some cameras don't tell it
        return false;

    // Camera files have the same size by the hundred; their first block tells them apart.
    if (const auto start = HasSameStart(file, path); !start || !*start)
        return start;
    const auto source = HashSource(file);
    const auto there = orv::HashFileOnDisk(path, [this] { return !m_session.IsStopRequested(); });
    if (!source || !there)
        return tl::unexpected(source ? there.error() : source.error());
    return *source == *there;
}

// When the original is to be deleted, only its own bytes count, or what the import has made of them: all read anew.
orv::Result<bool> CImportPlanner::IsMadeOf(const ImportFile& file, const QString& path)
{
    const auto before = m_ledger.Find(file);
    const auto info = orv::GetFileInfo(path);
    if (!before || before->target != path || before->finalSize == 0 || !info || info->isLink
        || info->size != before->finalSize)
        return false;
    const auto source = HashSource(file);
    const auto there = orv::HashFileOnDisk(path, [this] { return !m_session.IsStopRequested(); });
    if (!source || !there)
        return tl::unexpected(source ? there.error() : source.error());
    return *source == before->contents && *there == before->finalContents;
}

orv::Result<orv::ContentHash> CImportPlanner::HashSource(const ImportFile& file)
{
    if (const auto known = m_sourceContents.constFind(file.path); known != m_sourceContents.constEnd())
        return *known;
    orv::CContentHasher hasher;
    const auto read = m_session.controller->ReadFile(file, [&](QByteArrayView block) -> orv::Result<> {
        hasher.Add(block);
        return m_session.IsStopRequested() ? orv::Failure("stopped", ECANCELED) : orv::Result<>();
    });
    if (!read)
        return tl::unexpected(read.error());
    return m_sourceContents[file.path] = hasher.Get();
}
