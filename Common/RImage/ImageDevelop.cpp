// The develop settings of an Image: where they come from, and what they make of its size and colours.
#include "Common/Metadata/CRegions.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/Develop/Geometry/CDevelopMove.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Private/DevelopPage.h"
#include "Common/RImage/Private/ImagePage.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"

#include <QTransform>

namespace orv {

namespace {

QString TextOf(const OrvMetadata& values, OwnKey key)
{
    const OrvMetadataItem* item = values.FindItem(key);
    return item ? item->GetText() : QString();
}

void MoveBoxes(CMetadataList& list, QSize before, QSize now, const std::function<QRectF(const QRectF&)>& move,
    const std::function<bool(const QRectF&)>& stays = {}, std::optional<int> page = {})
{
    // Other programs mark the picture as it is stored.
    const int orientation = list.GetExif().GetInteger(ExifTag::Orientation, 1);
    TurnForeignRegions(list, orientation, before.width() > before.height());
    ::MoveRegions(list, before, now, [&](FaceRegion& region) {
        if (page && region.page != *page)
            return true;
        const QRectF old(region.x, region.y, region.width, region.height), place = move(old);
        place.getRect(&region.x, &region.y, &region.width, &region.height);
        return IsInPicture(place) && (!stays || stays(old));
    });
    TurnForeignRegions(list, GetOrientationBack(orientation), now.height() > now.width());
}

} // namespace

void Image::SetDevelopSettings(const QString& settings)
{
    m_developSettings = settings;
    if (!m_pages.empty() && m_source)
        FindDevelopment(*m_pages.front());
}

QString Image::GetDevelopSettings() const
{
    return m_pages.empty() ? m_developSettings : m_pages.front()->developSettings;
}

void Image::FindDevelopment(Page& page) const
{
    if (page.info.flags & ORV_P_PREVIEW_ONLY)
        return;
    page.developSettings = m_developSettings;
    page.developedVariant.clear();
    page.developedSize = {};
    // Pictures that can be saved have the settings in their pixels.
    if (m_source->IsFile() && m_decoder
        && (m_decoder->IsRaw() || !(GetFormatFlags(GetFileNamePart(GetSourceName())) & FormatCanSave))) {
        // DNG files may hold them inside. What a sidecar says is newer.
        std::shared_ptr<CMetadataList> list;
        if (m_info.code == FormatId("DNG"))
            list = ReadFileMetadata(GetSourceName(), 1U << kXmp).value_or(nullptr);
        if (!list)
            AddSidecar(*(list = std::make_shared<CMetadataList>()), GetSourceName());
        const OrvMetadata own = list->GetOwn();
        const QString stored = TextOf(own, OwnKey::DevelopSettings), used = TextOf(own, OwnKey::DevelopSettingsUsed);
        if (m_developSettings.isNull())
            page.developSettings = stored;
        if (!stored.isEmpty() && page.developSettings == stored
            && (used == u"1" || used.compare(u"true", Qt::CaseInsensitive) == 0))
            page.developedVariant = FindDevelopedPathOf(GetSourceName());
    }
    if (!page.developSettings.isEmpty())
        page.developedSize
            = GetDevelopedPageSize(page.info, page.isTurned ? page.info.orientation : 1, page.developSettings);
}

std::shared_ptr<const RAWRenderSettings> Image::GetRAWRenderParams() const
{
    const Page* page = FindPage(-1);
    return page ? page->raw : nullptr;
}

void MoveRegions(CMetadataList& list, const CDevelopMove& move, const std::function<bool(const QRectF&)>& stays)
{
    if (move.IsNone() && !stays)
        return;
    MoveBoxes(
        list, move.GetSizeBefore(), move.GetSize(), [&](const QRectF& box) { return move.Map(box); }, stays);
}

std::shared_ptr<const CMetadataList> MoveRegions(const std::shared_ptr<const CMetadataList>& list, QSize before,
    QSize now, const QTransform& points, const std::function<bool(const QRectF&)>& stays, std::optional<int> page)
{
    if (!list || (points.isIdentity() && before == now && !stays))
        return list;
    const auto move = [&](const QPointF& point) { return points.map(point); };
    auto moved = std::make_shared<CMetadataList>(*list);
    MoveBoxes(
        *moved, before, now, [&](const QRectF& box) { return MoveBox(box, before, now, move); }, stays, page);
    return moved;
}

QSize GetUndevelopedSize(const Image& image)
{
    const std::shared_ptr<Image> again = image.OpenAgain();
    again->SetDevelopSettings(QStringLiteral(""));
    return {again->GetNativeWidth(), again->GetNativeHeight()};
}

std::shared_ptr<const CMetadataList> GetMetadataOfPixels(Image& image)
{
    const auto list = image.GetMetadataList();
    const DevelopGeometry none = ReadDevelopGeometry({}), geometry = ReadDevelopGeometry(image.GetDevelopSettings());
    if (geometry == none) // mostly: the file isn't opened again for it
        return list;
    auto moved = std::make_shared<CMetadataList>(*list);
    MoveRegions(*moved, {none, geometry, GetUndevelopedSize(image)});
    return moved;
}

QByteArray GetDevelopColorProfile(QStringView settings)
{
    CDevelopParams params(CDevelopParams::Defaults::Raw);
    if (!settings.isEmpty())
        DeserializeDevelopParams(settings, params);
    const CDevelopColorProfileParams& chosen = params.ColorProfile;
    if (!chosen.Active || !IsKnownColorProfileName(chosen.ProfileName)
        || chosen.ProfileName == QStringView(StandardProfileName))
        return {};
    return ReadWholeFile(GetColorProfilePath(chosen.ProfileName)).value_or(QByteArray());
}

Result<DevelopSource> LoadDevelopSource(Image& image, const DecodeProgress& progress)
{
    if (image.CanOpen() && image.GetPageInfoFlags() & ORV_P_PREVIEW_ONLY)
        return Failure(Str(147000,
                           "“%1” can't be developed: only its preview can be read. The file is damaged, or its camera "
                           "needs a newer LibRaw or a conversion to DNG.")
                           .arg(ToDisplayName(GetFileNamePart(image.GetSourceName())))
                           .toStdString(),
            PlugInUnsupported);
    DecodeParams params;
    params.rawForDevelop = params.deepOutput = params.keepAlpha = true;
    params.progress = progress;
    if (!image.Decode(params))
        return Failure(image.GetErrorText().toStdString(), image.GetLastError());
    return DevelopSource{
        image.GetDisplayDIB(), image.GetRAWRenderParams(), image.IsRAW() ? QByteArray() : image.GetColorProfile()};
}

} // namespace orv
