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
#include <map>
#include <mutex>

using namespace Qt::StringLiterals;

namespace {

constexpr uint16_t Moment[] = {36867, 37521};                      // when it was taken, parts of a second
constexpr uint16_t Exposure[] = {272, 33434, 33437, 34855, 37386}; // camera, time, aperture, sensitivity, focal length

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

bool MoveOriginal(const QString& from, const QString& to)
{
    const QString original = GetOriginalPathOf(from), wanted = GetOriginalPathOf(to);
    return Move(original, wanted) && Move(original + u".xmp"_s, wanted + u".xmp"_s);
}

bool WereTakenTogether(const QString& one, const QString& other)
{
    const QString taken = ReadExif(one).GetText(Moment[0]);
    return !taken.isEmpty() && taken == ReadExif(other).GetText(Moment[0]);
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
    return sums.isEmpty() ? WereTakenTogether(original, picture) : sums.contains(GetPixelSum(picture));
}

void FollowPicture(const QString& from, const QString& to)
{
    // Pictures whose names no picture has, with the names that they had. "a.jpg~" is what an editor puts aside: the
    // original stays with what it writes. But who exchanges the names of two pictures needs such a name, too.
    static std::mutex s_lock;
    static std::map<QString, QString> s_waiting;
    const std::lock_guard lock(s_lock);
    const auto waited = s_waiting.extract(from);
    const QString had = waited && !orv::FileExists(GetOriginalPathOf(from)) ? waited.mapped() : from;
    if (GetFormatFlags(orv::GetFileNamePart(to)) == 0) {
        s_waiting[to] = had;
        return;
    }
    const QString original = GetOriginalPathOf(had), wanted = GetOriginalPathOf(to);
    const bool isSucceeded = orv::FileExists(had);
    if (had != from && isSucceeded && WereTakenTogether(original, had))
        return;
    const auto cameAlong = [&] { // with the picture that has the old name now
        return isSucceeded && IsSurelyOriginalOf(original, had) && !IsSurelyOriginalOf(original, to);
    };
    const bool hasOriginal = orv::FileExists(original) && MayBeOriginalOf(original, to) && !cameAlong();
    if (had != to && hasOriginal) {
        const auto owner = std::ranges::find(s_waiting, to, [](const auto& one) { return one.second; });
        if (orv::FileExists(wanted)) {
            if (IsSurelyOriginalOf(wanted, to))
                return; // whoever moved the picture took all along
            if (!(owner != s_waiting.end() ? MoveOriginal(to, owner->first) : PutStrangeOriginalAside(to)))
                return;
        }
        if (owner != s_waiting.end())
            owner->second = owner->first; // what comes to the old name now isn't its own
    }
    for (const RelatedPath& file : FindRelatedPaths(had, orv::FileExists)) {
        const bool goes = file.relation == Relation::Original ? hasOriginal || !orv::FileExists(original)
                                                              : !isSucceeded && !file.isShared;
        const QString target = GetRelatedNewPath(file, had, to);
        if (goes && !target.isEmpty() && !orv::FileExists(target) && !Move(file.path, target))
            return; // an original and what is known of it stay together
    }
    static_cast<void>(orv::DeleteEmptyFolder(orv::GetParentPath(original)));
}
