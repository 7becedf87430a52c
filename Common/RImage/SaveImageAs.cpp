#include "Common/RImage/SaveImageAs.h"

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"

namespace orv {

namespace {

// For pictures whose colours were turned into the usual ones.
std::shared_ptr<CMetadataList> NameUsualColours(const std::shared_ptr<CMetadataList>& metadata)
{
    if (!metadata->HasKind(MetadataKind::Exif))
        return metadata;
    ExifMetadata exif;
    exif.Add(ExifMetadataItem::Short(40961, 1)); // colour space: sRGB
    exif.Add(ExifMetadataItem(InteropTagBase + 1));
    const auto changed = BuildMetadataList(metadata.get(), {.exif = &exif});
    return changed ? changed : metadata;
}

} // namespace

int SaveImageAs(const SaveAsParams& params)
{
    Image image(params.source);
    if (!image.CanOpen())
        return image.GetLastError();
    int index = 0;
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(params.format, &index);
    if (!encoder)
        return PlugInNoFormat;
    const PlugInFormat& format = encoder->GetFormats()[size_t(index)];
    const bool holdsProfile = params.keepProfile && format.blobs & 1U << ORV_BLOB_ICC;
    const QByteArray profile = image.GetColorProfile();

    auto metadata = std::make_shared<CMetadataList>();
    if (params.keepMetadata)
        metadata->Add(*image.GetMetadataList());
    metadata->RemoveKind(MetadataKind::ColorProfile);
    if (holdsProfile && !profile.isEmpty())
        metadata->Add(std::make_shared<CMetadataItem>(MetadataKind::ColorProfile, profile));
    else if (!profile.isEmpty())
        metadata = NameUsualColours(metadata);

    ImageSaver saver;
    saver.SetMetadata(metadata);
    saver.SetOptions(params.options);
    saver.SetOriginalsController(params.originals);
    saver.SetProgress(
        [&](int done, int total) { return !params.progress || params.progress(total + done, 2 * total); });
    if (const int result = saver.Open(params.format, params.target))
        return result;

    DecodeParams decode;
    decode.keepAlpha = decode.deepOutput = true;
    decode.progress = [&](int done, int total) { return !params.progress || params.progress(done, 2 * total); };
    const int pages = format.flags & ORV_F_MULTIPAGE ? image.GetPageCount() : 1;
    for (int page = 0; page < pages; ++page) {
        if (image.SetCurrentPage(page) != PlugInOk || !image.Decode(decode))
            return image.GetLastError();
        const CDIBPtr pixels = image.GetDisplayDIB();
        if (const int result
            = saver.WritePage(holdsProfile ? pixels : ConvertToUsualColours(pixels, profile), -1, image.GetPageDelay()))
            return result;
        image.ClearPage();
    }
    return saver.Close();
}

} // namespace orv
