#include "Common/Catalog/Model/DevelopState.h"

#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/KeptOriginals.h"
#include "Common/Metadata/PixelSum.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/PImage/Develop/Settings/DevelopSettingsText.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

constexpr QLatin1StringView Opening("<snapshot>"), Closing("</snapshot>");

bool CanSave(const QString& path)
{
    return (GetFormatFlags(orv::GetFileNamePart(path)) & (FormatCanSave | FormatRaw)) == FormatCanSave;
}

QStringList TextsOf(const OrvMetadata& values, OwnKey key)
{
    const OrvMetadataItem* const item = values.FindItem(key);
    return item ? item->texts : QStringList();
}

bool IsEmpty(const OrvMetadata& values)
{
    return std::all_of(values.begin(), values.end(), [](const OrvMetadataItem& item) { return item.texts.isEmpty(); });
}

bool IsSet(const OrvMetadata& values, OwnKey key)
{
    const QString text = TextsOf(values, key).value(0);
    return text.toInt() != 0 || text.compare(u"true"_s, Qt::CaseInsensitive) == 0;
}

// Of a picture that has just been saved: until its sum is written, its pixels could be those of a stranger.
orv::Result<> WriteBesideOriginal(const QString& path, const OrvMetadata& values)
{
    const QString original = COriginalsController::GetOriginalPath(path);
    OrvMetadata all = values;
    if (!orv::FileExists(SidecarPathFor(original))) {
        if (IsEmpty(values))
            return {};
        if (orv::FileExists(original) && !values.FindItem(OwnKey::Edited))
            all.Set(OwnKey::Edited, 1); // which an original without a sidecar says by being there
    }
    if (auto made = orv::CreateFolders(orv::GetParentPath(original)); !made)
        return made;
    return WriteSidecar(original, {.own = &all});
}

OrvMetadata ReadBesideOriginal(const QString& path)
{
    CMetadataList list;
    if (HasDevelopState(path))
        AddSidecar(list, COriginalsController::GetOriginalPath(path));
    return list.GetOwn();
}

constexpr int PartsOfMove = 10; // the picture's sum comes first

QTransform ToMove(const QStringList& parts)
{
    const auto at = [&parts](int index) { return parts[index].toDouble(); };
    return {at(1), at(2), at(3), at(4), at(5), at(6), at(7), at(8), at(9)};
}

} // namespace

bool HasDevelopState(const QString& picture)
{
    return orv::FileExists(SidecarPathFor(COriginalsController::GetOriginalPath(picture)))
        && !HasOriginalOfAnother(picture);
}

void ReadDevelopState(const QString& path, const OrvMetadata& own, CDBAssetRec& record)
{
    using namespace AssetField;
    OrvMetadata ofOriginal;
    bool isOfOriginal = !CanSave(path) && !IsRawFileName(path);
    if (isOfOriginal) { // what a WebP file says inside is how it was once made
        CMetadataList list;
        AddSidecar(list, path);
        ofOriginal = list.GetOwn();
    }
    if (const QString original = COriginalsController::GetOriginalPath(path);
        CanSave(path) && orv::FileExists(orv::GetParentPath(original)) && !HasOriginalOfAnother(path)) {
        isOfOriginal = orv::FileExists(SidecarPathFor(original));
        if (isOfOriginal) {
            CMetadataList list;
            AddSidecar(list, original);
            ofOriginal = list.GetOwn();
        }
        if (orv::FileExists(original)) {
            record.IMGEDITED = ToTriState(!isOfOriginal || IsSet(ofOriginal, OwnKey::Edited));
            record.LoadedFields |= IMGEDITED;
        }
    }
    const OrvMetadata& values = isOfOriginal ? ofOriginal : own;
    record.RPP = TextsOf(values, OwnKey::DevelopSettings).value(0);
    record.RPPUSED = ToTriState(IsSet(values, OwnKey::DevelopSettingsUsed));
    record.DEVELOPED = ToTriState(!record.RPP.isEmpty());
    record.SNAPSHOTS = BuildSnapshotsText(TextsOf(values, OwnKey::Snapshots));
    record.LoadedFields |= RPP | RPPUSED | DEVELOPED | SNAPSHOTS;
}

orv::Result<> WriteDevelopState(const QString& path, const OrvMetadata& values)
{
    if (orv::PathHasExtension(path, u"xmp"_s))
        return tl::unexpected(orv::Error{"a sidecar isn't developed", EINVAL});
    if (!CanSave(path))
        return WriteSidecar(path, {.own = &values});

    if (HasOriginalOfAnother(path)) {
        if (IsEmpty(values))
            return {};
        if (!PutStrangeOriginalAside(path))
            return orv::Failure("the original of an earlier picture is in the way", EEXIST);
    }
    return WriteBesideOriginal(path, values);
}

orv::Result<> WriteEditedMark(const QString& path, bool edited)
{
    if (!CanSave(path) || !HasDevelopState(path))
        return {};
    OrvMetadata values;
    values.Set(OwnKey::Edited, edited ? QStringList{u"1"_s} : QStringList());
    return WriteDevelopState(path, values);
}

// It stands where a camera file says that its developed variant shows the settings.
QString GetDevelopedSum(const QString& path)
{
    const QString text = TextsOf(ReadBesideOriginal(path), OwnKey::DevelopSettingsUsed).value(0);
    return text.size() > 1 ? text : QString();
}

orv::Result<> WritePixelSum(const QString& path)
{
    OrvMetadata values;
    values.Set(PixelSumKey, GetPixelSum(path));
    return WriteBesideOriginal(path, values);
}

orv::Result<> WriteDevelopedSum(const QString& path, const QString& sum)
{
    OrvMetadata values;
    values.Set(OwnKey::DevelopSettingsUsed, sum.isEmpty() ? QStringList() : QStringList{sum});
    if (!sum.isEmpty())
        values.Set(PixelSumKey, GetPixelSum(path)); // the other one goes with the settings
    return WriteBesideOriginal(path, values);
}

bool HasOriginalPixels(const QString& path)
{
    const QString original = COriginalsController::GetOriginalPath(path), sum = GetPixelSum(path);
    const auto now = ReadPictureSummary(path), before = ReadPictureSummary(original);
    return !sum.isEmpty() && sum == GetPixelSum(original) && now && before && now->orientation == before->orientation;
}

std::optional<QTransform> GetEditedMove(const QString& path)
{
    const OrvMetadata values = ReadBesideOriginal(path);
    const QStringList parts = TextsOf(values, EditedMoveKey).value(0).split(u' ');
    if (parts.size() < PartsOfMove || parts[0] != GetPixelSum(path))
        return TextsOf(values, OwnKey::DevelopSettings).isEmpty() && HasOriginalPixels(path)
            ? std::optional(QTransform())
            : std::nullopt;
    return ToMove(parts);
}

std::optional<LastEdit> GetLastEdit(const QString& path)
{
    const OrvMetadata values = ReadBesideOriginal(path);
    const QString sum = TextsOf(values, PixelSumKey).value(0),
                  settings = TextsOf(values, OwnKey::DevelopSettings).value(0);
    if (!sum.isEmpty() && sum == TextsOf(values, OwnKey::DevelopSettingsUsed).value(0)) // we have only developed it
        return LastEdit{{}, orv::DevelopSettingsText(settings).GetCroppedSize()};
    const QStringList parts = TextsOf(values, EditedMoveKey).value(0).split(u' ');
    if (parts.size() < PartsOfMove + 2 || parts[0] != sum)
        return {};
    return LastEdit{ToMove(parts), {parts[PartsOfMove].toInt(), parts[PartsOfMove + 1].toInt()}};
}

orv::Result<> WriteEditedMove(const QString& path, const QTransform& move)
{
    QStringList parts{GetPixelSum(path)};
    for (const double value :
        {move.m11(), move.m12(), move.m13(), move.m21(), move.m22(), move.m23(), move.m31(), move.m32(), move.m33()})
        parts << QString::number(value, 'g', 12);
    const QSize size = orv::GetUndevelopedSize(*orv::OpenImageShared(path));
    parts << QString::number(size.width()) << QString::number(size.height());
    OrvMetadata values;
    values.Set(EditedMoveKey, parts.join(u' '));
    return WriteBesideOriginal(path, values);
}

QString BuildSnapshotsText(const QStringList& snapshots)
{
    QString text;
    for (const QString& snapshot : snapshots)
        text += Opening + snapshot + Closing;
    return text;
}

QStringList SplitSnapshots(const QString& text)
{
    QStringList snapshots;
    qsizetype start = 0;
    int depth = 0;
    for (qsizetype at = text.indexOf(u'<'); at >= 0; at = text.indexOf(u'<', at + 1)) {
        const QStringView rest = QStringView(text).mid(at);
        if (rest.startsWith(Opening) && depth++ == 0)
            start = at + Opening.size();
        else if (rest.startsWith(Closing) && depth > 0 && --depth == 0)
            snapshots << text.mid(start, at - start);
    }
    return snapshots;
}
