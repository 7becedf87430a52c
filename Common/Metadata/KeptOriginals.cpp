#include "Common/Metadata/KeptOriginals.h"

#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/PixelSum.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <algorithm>
#include <mutex>

using namespace Qt::StringLiterals;

namespace {

constexpr uint16_t Moment[] = {ExifTag::DateTimeOriginal, ExifTag::SubSecTimeOriginal};
constexpr uint16_t Exposure[]
    = {ExifTag::Model, ExifTag::ExposureTime, ExifTag::FNumber, ExifTag::IsoSpeedRatings, ExifTag::FocalLength};

ExifMetadata ReadExif(const QString& path)
{
    const auto list = ReadFileMetadata(path, 1U << orv::kExif);
    return list ? (*list)->GetExif() : ExifMetadata();
}

// Check sums of the picture's pixels, as it was saved last. None: it was edited before they were kept, and what may
// stand there of its development is older than the last edit.
QStringList ReadSums(const QString& original)
{
    CMetadataList list;
    AddSidecar(list, original);
    const OrvMetadata own = list.GetOwn();
    const OrvMetadataItem* const last = own.FindItem(PixelSumKey);
    if (!last || last->GetText().isEmpty())
        return {};
    const OrvMetadataItem* const developed = own.FindItem(OwnKey::DevelopSettingsUsed);
    return developed ? QStringList{last->GetText(), developed->GetText()} : QStringList{last->GetText()};
}

// People correct the time of a picture and turn or retouch it elsewhere, also after they have edited it. An original
// that is wrongly taken for another's is lost to its picture: so all that can be known has to speak against it.
bool MayBeOriginalOf(const QString& original, const QString& picture)
{
    const ExifMetadata before = ReadExif(original), now = ReadExif(picture);
    const auto differs = [&](uint16_t tag) {
        const QString one = before.GetText(tag), other = now.GetText(tag);
        return !one.isEmpty() && !other.isEmpty() && one != other;
    };
    if (std::ranges::none_of(Moment, differs) || std::ranges::none_of(Exposure, differs))
        return true;
    const QStringList sums = ReadSums(original);
    const QString sum = sums.isEmpty() ? QString() : GetPixelSum(picture);
    return sum.isEmpty() || sums.contains(sum);
}

bool Move(const QString& from, const QString& to)
{
    if (!orv::FileExists(from))
        return true;
    auto moved = orv::CreateFolders(orv::GetParentPath(to));
    if (moved)
        moved = orv::AddSecondName(from, to);
    if (moved)
        moved = orv::DeleteFile(from);
    if (!moved)
        qWarning("a picture that others renamed is parted from its %s: %s", qUtf8Printable(from),
            moved.error().message.c_str());
    return moved.has_value();
}

bool WereTakenTogether(const QString& one, const QString& other)
{
    const QString taken = ReadExif(one).GetText(Moment[0]);
    return !taken.isEmpty() && taken == ReadExif(other).GetText(Moment[0]);
}

// The original that is surely the picture's: under its own name, under the one that it had, or under any other. That
// happens when it was renamed here without the catalog, and by others later.
QString FindOwnOriginal(const QString& picture, const QString& hadName, bool anyName)
{
    for (const QString& name : {picture, hadName})
        if (const QString original = GetOriginalPathOf(name);
            orv::FileExists(original) && IsSurelyOriginalOf(original, picture))
            return original;
    QStringList folders;
    if (anyName)
        folders << orv::GetParentPath(picture) << orv::GetParentPath(hadName);
    folders.removeDuplicates();
    QString sum;
    for (const QString& folder : folders)
        for (const QString& sidecar :
            orv::ListFolderFiles(orv::PathCombine(folder, GetOriginalsFolderName()), u".xmp"_s)) {
            if (sum.isEmpty())
                sum = GetPixelSum(picture);
            if (sum.isEmpty())
                return {};
            if (!orv::ReadWholeFile(sidecar).value_or(QByteArray()).contains(sum.toLatin1()))
                continue; // there may be thousands
            const QString original = orv::ReplaceFileExtension(sidecar, {});
            const QString namesake = orv::PathCombine(folder, orv::GetFileNamePart(original)); // may be a copy
            if (orv::FileExists(original) && ReadSums(original).contains(sum)
                && !(orv::FileExists(namesake) && IsSurelyOriginalOf(original, namesake)))
                return original;
        }
    return {};
}

bool MoveOriginal(const QString& from, const QString& to)
{
    return Move(from, to) && Move(from + u".xmp"_s, to + u".xmp"_s);
}

// What lies under the name of a picture that isn't its own gets a free one, where its own picture finds it. It may have
// come along from where that one was.
bool PutAside(const QString& picture, const QString& cameFrom)
{
    const QString original = GetOriginalPathOf(picture);
    const auto here = orv::GetFileInfo(orv::GetParentPath(original));
    const auto there = orv::GetFileInfo(orv::GetParentPath(GetOriginalPathOf(cameFrom)));
    const QString& beside = here && there && here->device == there->device ? cameFrom : picture;
    const QString name = orv::PathCombine(orv::GetParentPath(beside), orv::GetFileNamePart(picture));
    const auto isFree = [&](const QString& other) {
        return other != name && !orv::FileExists(GetOriginalPathOf(other))
            && !orv::FileExists(GetOriginalPathOf(other) + u".xmp"_s) && !orv::FileExists(other);
    };
    return MoveOriginal(original, GetOriginalPathOf(orv::MakeUniqueName(name, u'~', isFree)));
}

} // namespace

bool HasOriginalOfAnother(const QString& picture)
{
    const QString original = GetOriginalPathOf(picture);
    return orv::FileExists(original) && orv::FileExists(picture) && !MayBeOriginalOf(original, picture);
}

bool PutStrangeOriginalAside(const QString& picture)
{
    return PutAside(picture, picture);
}

bool IsSurelyOriginalOf(const QString& original, const QString& picture)
{
    const QStringList sums = ReadSums(original);
    return sums.isEmpty() ? WereTakenTogether(original, picture) : sums.contains(GetPixelSum(picture));
}

void FollowPicture(const QString& from, const QString& to, bool wasEdited)
{
    if (GetFormatFlags(orv::GetFileNamePart(to)) == 0)
        return; // "a.jpg~" is what an editor puts aside: all stays with what it writes
    static std::mutex s_lock;
    const std::lock_guard lock(s_lock);
    const QString named = GetOriginalPathOf(from), wanted = GetOriginalPathOf(to);
    const bool isSucceeded = orv::FileExists(from);
    QString original = FindOwnOriginal(to, from, wasEdited);
    if (original.isEmpty() && wasEdited && orv::FileExists(named) && MayBeOriginalOf(named, to)
        && !(isSucceeded && IsSurelyOriginalOf(named, from)))
        original = named; // others have retouched the picture
    const bool isElsewhere = !original.isEmpty() && original != wanted;
    const bool isAnothersThere
        = original.isEmpty() && !wasEdited && orv::FileExists(wanted) && !ReadSums(wanted).isEmpty();
    if ((isElsewhere || isAnothersThere) && !PutAside(to, from))
        return;
    if (isElsewhere && !MoveOriginal(original, wanted))
        return;
    for (const RelatedPath& file : FindRelatedPaths(from, orv::FileExists)) {
        const bool goes = file.relation == Relation::Original ? !orv::FileExists(named) // settings alone
                                                              : !isSucceeded && !file.isShared;
        const QString target = GetRelatedNewPath(file, from, to);
        if (goes && !target.isEmpty() && !orv::FileExists(target) && !Move(file.path, target))
            return;
    }
    static_cast<void>(orv::DeleteEmptyFolder(orv::GetParentPath(named)));
}
