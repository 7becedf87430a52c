#include "Common/Metadata/KeptOriginals.h"

#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/PixelSum.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr uint16_t Moment[] = {36867, 37521};                      // when it was taken, parts of a second
constexpr uint16_t Exposure[] = {272, 33434, 33437, 34855, 37386}; // camera, time, aperture, sensitivity, focal length

ExifMetadata ReadExif(const QString& path)
{
    const auto list = ReadFileMetadata(path, 1U << orv::kExif);
    return list ? (*list)->GetExif() : ExifMetadata();
}

// Check sums of the picture's pixels, as it was saved last. None: it was edited before they were kept.
QStringList ReadSums(const QString& original)
{
    CMetadataList list;
    AddSidecar(list, original);
    const OrvMetadata own = list.GetOwn();
    QStringList sums;
    for (const OwnKey key : {PixelSumKey, OwnKey::DevelopSettingsUsed})
        if (const OrvMetadataItem* const item = own.FindItem(key); item && item->GetText().size() > 1)
            sums << item->GetText();
    return sums;
}

// People correct the time of a picture, also after they have edited it. Then its pixels tell, or how it was exposed.
bool MayBeOriginalOf(const QString& original, const QString& picture)
{
    const ExifMetadata before = ReadExif(original), now = ReadExif(picture);
    const auto differs = [&](uint16_t tag) {
        const QString one = before.GetText(tag), other = now.GetText(tag);
        return !one.isEmpty() && !other.isEmpty() && one != other;
    };
    if (std::ranges::none_of(Moment, differs))
        return true;
    const QStringList sums = ReadSums(original);
    return sums.isEmpty() ? std::ranges::none_of(Exposure, differs) : sums.contains(GetPixelSum(picture));
}

void Move(const QString& from, const QString& to)
{
    if (!orv::FileExists(from))
        return;
    auto moved = orv::CreateFolders(orv::GetParentPath(to));
    if (moved)
        moved = orv::AddSecondName(from, to);
    if (moved)
        moved = orv::DeleteFile(from);
    if (!moved)
        qWarning("a picture that others renamed is parted from its %s: %s", qUtf8Printable(from),
            moved.error().message.c_str());
}

} // namespace

bool HasOriginalOfAnother(const QString& picture)
{
    const QString original = GetOriginalPathOf(picture);
    return orv::FileExists(original) && orv::FileExists(picture) && !MayBeOriginalOf(original, picture);
}

bool PutStrangeOriginalAside(const QString& picture)
{
    const QString original = GetOriginalPathOf(picture), sidecar = original + u".xmp"_s;
    return PutFileAside(original).has_value() && (!orv::FileExists(sidecar) || PutFileAside(sidecar).has_value());
}

bool IsSurelyOriginalOf(const QString& original, const QString& picture)
{
    const QStringList sums = ReadSums(original);
    const QString taken = sums.isEmpty() ? ReadExif(original).GetText(Moment[0]) : QString();
    return sums.isEmpty() ? !taken.isEmpty() && taken == ReadExif(picture).GetText(Moment[0])
                          : sums.contains(GetPixelSum(picture));
}

void FollowPicture(const QString& from, const QString& to)
{
    if (GetFormatFlags(orv::GetFileNamePart(to)) == 0)
        return; // "a.jpg~" is what an editor puts aside
    const QString original = GetOriginalPathOf(from), wanted = GetOriginalPathOf(to);
    const bool isSucceeded = orv::FileExists(from);
    const bool hasOriginal = orv::FileExists(original) && MayBeOriginalOf(original, to);
    if (hasOriginal && orv::FileExists(wanted) && (IsSurelyOriginalOf(wanted, to) || !PutStrangeOriginalAside(to)))
        return; // whoever moved the picture took all along
    for (const RelatedPath& file : FindRelatedPaths(from, orv::FileExists)) {
        const bool goes = file.relation == Relation::Original ? hasOriginal || !orv::FileExists(original)
                                                              : !isSucceeded && !file.isShared;
        const QString target = GetRelatedNewPath(file, from, to);
        if (goes && !target.isEmpty() && !orv::FileExists(target))
            Move(file.path, target);
    }
    static_cast<void>(orv::DeleteEmptyFolder(orv::GetParentPath(original)));
}
