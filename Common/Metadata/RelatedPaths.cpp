#include "Common/Metadata/RelatedPaths.h"

#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/KeptOriginals.h"
#include "Common/Metadata/PixelSum.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Metadata/XmpPacket.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Trash.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

using IsThere = std::function<bool(const QString& path)>;

const QStringList s_withCameraThumbnail{u"crw"_s, u"avi"_s, u"mov"_s, u"mp4"_s};

bool IsSidecar(const QString& path)
{
    return orv::PathHasExtension(path, u"xmp"_s);
}

// What was spoken about a picture.
bool IsNote(const QString& path)
{
    return orv::PathHasExtension(path, u"wav"_s);
}

// Cameras write their extensions in capitals, programs in small letters.
QString FindEitherCase(const QString& path, const IsThere& isThere)
{
    if (isThere(path))
        return path;
    const QString capitals = orv::ReplaceFileExtension(path, orv::GetExtension(path).toUpper());
    return isThere(capitals) ? capitals : QString();
}

// "x.CR2.xmp" names its picture, "x.xmp" doesn't.
bool NamesItsPicture(const QString& related)
{
    return GetFormatFlags(orv::GetFileNamePart(orv::ReplaceFileExtension(related, {}))) != 0;
}

// Asks for each name that could be: reading the folder for each picture would take far longer.
QStringList FindNamesakes(const QString& related, const QStringList& extensions, const IsThere& isThere)
{
    QStringList pictures;
    for (const QString& extension : extensions)
        for (const QString& each : {extension, extension.toUpper(), extension[0].toUpper() + extension.mid(1)})
            if (const QString path = orv::ReplaceFileExtension(related, each); isThere(path))
                pictures << path;
    return pictures;
}

const QStringList& GetCameraExtensions()
{
    static const QStringList s_extensions = GetExtensionsWith(FormatRaw);
    return s_extensions;
}

bool IsThereOnDisk(const QString& path)
{
    return orv::FileExists(path);
}

// "x.xmp" is of the camera files of that name, also of one that lies elsewhere if it says so. Only where there is none
// it is of the other pictures and films: some programs put one beside each.
bool IsOfCameraFile(const QString& sidecar, const IsThere& isThere)
{
    constexpr qint64 MostBytes = 4 << 20;
    if (!isThere(sidecar) || !FindNamesakes(sidecar, GetCameraExtensions(), isThere).isEmpty())
        return true;
    const auto packet = XmpPacket::Parse(orv::ReadWholeFile(sidecar, MostBytes).value_or(QByteArray()));
    const QString format = packet ? packet->GetText(XmpPacket::Photoshop, "SidecarForExtension") : QString();
    const uint16_t flags = GetFormatFlags(u"x."_s + format);
    return !format.isEmpty() && (flags == 0 || flags & FormatRaw); // there are more cameras than we know
}

// Of the pictures that a file without their extension may belong to.
const QStringList& GetOwnersExtensions(const QString& related)
{
    static const QStringList s_pictures = GetExtensionsWith(FormatImage),
                             s_all = s_pictures + GetExtensionsWith(FormatVideo);
    if (IsNote(related))
        return s_pictures;
    if (!IsSidecar(related))
        return s_withCameraThumbnail;
    return IsOfCameraFile(related, IsThereOnDisk) ? GetCameraExtensions() : s_all;
}

} // namespace

std::vector<RelatedPath> FindRelatedPaths(const QString& picture)
{
    std::vector<RelatedPath> found = FindRelatedPaths(picture, IsThereOnDisk);
    const auto isOriginal = [](const RelatedPath& file) { return file.relation == Relation::Original; };
    if (std::ranges::any_of(found, isOriginal) && HasOriginalOfAnother(picture))
        std::erase_if(found, isOriginal);
    return found;
}

std::vector<RelatedPath> FindRelatedPaths(const QString& picture, const IsThere& isThere)
{
    std::vector<RelatedPath> found;
    if (IsSidecar(picture))
        return found;
    const auto add = [&](const QString& path, Relation relation, bool mayBeShared = false) {
        if (const QString there = FindEitherCase(path, isThere); !there.isEmpty())
            found.push_back({there, relation, mayBeShared && BelongsToAnotherPicture(there, picture)});
    };
    if (s_withCameraThumbnail.contains(orv::GetExtension(picture), Qt::CaseInsensitive))
        add(orv::ReplaceFileExtension(picture, u"thm"_s), Relation::Beside, true);
    const uint16_t flags = GetFormatFlags(orv::GetFileNamePart(picture));
    if (flags & FormatRaw)
        add(SidecarPathFor(picture), Relation::Beside, true);
    if (flags & FormatImage)
        add(orv::ReplaceFileExtension(picture, u"wav"_s), Relation::Beside, true);
    add(picture + u".xmp"_s, Relation::Beside); // of a RAW file as some other programs name it
    if (flags & (FormatImage | FormatVideo) && !(flags & FormatRaw))
        if (const QString sidecar = FindEitherCase(orv::ReplaceFileExtension(picture, u"xmp"_s), isThere);
            !sidecar.isEmpty() && !IsOfCameraFile(sidecar, isThere))
            add(sidecar, Relation::Beside, true);

    add(GetOriginalPathOf(picture), Relation::Original);
    add(GetOriginalPathOf(picture) + u".xmp"_s, Relation::Original);
    add(GetDevelopedPathOf(picture), Relation::Developed);
    return found;
}

QString GetRelatedNewPath(const RelatedPath& related, const QString& picture, const QString& newPicture)
{
    const QString extension = orv::GetExtension(related.path);
    switch (related.relation) {
    case Relation::Original:
        return GetOriginalPathOf(newPicture) + (IsSidecar(related.path) ? u'.' + extension : QString());
    case Relation::Developed:
        return GetDevelopedPathOf(newPicture);
    case Relation::Beside:
        break;
    }
    if (IsSidecar(related.path)) {
        const bool isLong = orv::ReplaceFileExtension(related.path, {}) == picture
            || (IsRawFileName(picture) && !IsRawFileName(newPicture));
        return isLong ? newPicture + u'.' + extension : orv::ReplaceFileExtension(newPicture, extension);
    }
    const bool goesAlong = IsNote(related.path) || orv::PathHasExtension(newPicture, orv::GetExtension(picture));
    return goesAlong ? orv::ReplaceFileExtension(newPicture, extension) : QString();
}

QString FindDevelopedPathOf(const QString& picture)
{
    const QString path = GetDevelopedPathOf(picture);
    const auto developed = orv::GetFileInfo(path), own = orv::GetFileInfo(picture);
    if (!developed)
        return {};
    // What was synchronised, restored or copied over the picture has an old date.
    const orv::FileTime since
        = own ? std::max({own->modified, own->created, orv::GetChangedTime(picture)}) : orv::FileTime::None;
    if (IsRawFileName(picture) || since <= developed->modified)
        return path;
    const orv::FileTime outdated{uint64_t(since) - 1}; // it was looked into, and shows other pixels than these
    if (developed->modified == outdated)
        return {};
    // Stars, captions and a new name make a picture newer, too, and some have a date in the future.
    const auto list = ReadFileMetadata(path, 1U << orv::kXmp);
    const OrvMetadata values = list ? (*list)->GetOwn() : OrvMetadata();
    const OrvMetadataItem* const shown = values.FindItem(ShownPixelSumKey);
    if (!shown || shown->GetText().isEmpty())
        return own->modified <= developed->modified ? path : QString();
    const QString sum = GetPixelSum(picture);
    const bool isShown = sum == shown->GetText();
    if (!sum.isEmpty())
        static_cast<void>(orv::SetModifiedTime(path, isShown ? since : outdated)); // the next look needs no sum
    return isShown ? path : QString();
}

QStringList FindPicturesOf(const QString& related)
{
    if (IsSidecar(related) && NamesItsPicture(related)) {
        const QString picture = orv::ReplaceFileExtension(related, {});
        return orv::FileExists(picture) ? QStringList{picture} : QStringList();
    }
    return IsSidecar(related) || IsNote(related) || orv::PathHasExtension(related, u"thm"_s)
        ? FindNamesakes(related, GetOwnersExtensions(related), IsThereOnDisk)
        : QStringList();
}

bool BelongsToAnotherPicture(const QString& related, const QString& picture)
{
    return std::ranges::any_of(FindPicturesOf(related), [&](const QString& other) {
        return other != picture
            && !(other.compare(picture, Qt::CaseInsensitive) == 0 && orv::IsSameFile(other, picture));
    });
}

bool WouldGoToCameraFile(const QString& sidecar, const QString& coming)
{
    return IsSidecar(sidecar) && std::ranges::any_of(FindPicturesOf(sidecar), [&](const QString& there) {
        return IsRawFileName(there) != IsRawFileName(coming);
    });
}

QStringList FindSidecarsTakenOverBy(const QString& coming)
{
    QStringList sidecars;
    if (IsRawFileName(coming))
        for (const RelatedPath& there : FindRelatedPaths(coming))
            if (WouldGoToCameraFile(there.path, coming))
                sidecars << there.path;
    return sidecars;
}

orv::Result<> TrashPicture(const QString& picture)
{
    const auto info = orv::GetFileInfo(picture);
    const std::vector<RelatedPath> related
        = info && info->isLink ? std::vector<RelatedPath>() : FindRelatedPaths(picture);
    if (auto trashed = orv::MoveToTrash(picture); !trashed)
        return trashed;
    for (const RelatedPath& file : related)
        if (!file.isShared)
            if (auto trashed = orv::MoveToTrash(file.path); !trashed)
                return trashed;
    return {};
}

orv::Result<QString> RenameAside(const QString& path)
{
    const auto info = orv::GetFileInfo(path);
    const std::vector<RelatedPath> related = info && info->isLink ? std::vector<RelatedPath>() : FindRelatedPaths(path);
    const QString other = orv::MakeUniqueFileName(path, u'_', orv::Taken::ByPrefix);
    if (auto renamed = orv::RenameFile(path, other); !renamed)
        return tl::unexpected(renamed.error());
    for (const RelatedPath& file : related)
        if (const QString target = GetRelatedNewPath(file, path, other); !file.isShared && !target.isEmpty())
            if (auto renamed = orv::RenameFile(file.path, target); !renamed)
                return tl::unexpected(renamed.error());
    return other;
}

orv::Result<> PutFileAside(const QString& path)
{
    auto aside = TrashPicture(path);
    if (aside || aside.error().code != ENOTSUP)
        return aside;
    const orv::Result<QString> renamed = RenameAside(path);
    return renamed ? orv::Result<>() : tl::unexpected(renamed.error());
}

orv::Result<> KeepInTrash(const QString& path)
{
    const QString file = orv::GetRealPath(path).value_or(path);
    auto kept = orv::AddToTrash(file, path);
    return !kept && kept.error().code == ENOTSUP ? orv::AddSecondName(file, orv::MakeUniqueFileName(path)) : kept;
}
