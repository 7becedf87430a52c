#include "Products/Mirell/MergePictures/MergeFiles.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/MemoryProbe.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Vision/MultiImageProcessing.h"

using namespace orv;

namespace {

constexpr int PicturesForWork = 6; // so much more memory does merging take

tl::unexpected<Error> Refuse(const QString& why)
{
    return Failure(why.toStdString());
}

std::shared_ptr<const CMetadataList> DescribeMerge(Image& first)
{
    auto list = std::make_shared<CMetadataList>();
    list->Add(*GetMetadataOfPixels(first));
    list->RemoveKind(MetadataKind::Audio); // what was spoken about one of them
    list->RemoveKind(MetadataKind::ColorProfile);
    if (const QByteArray profile = first.GetColorProfile(); !profile.isEmpty())
        list->Add(std::make_shared<CMetadataItem>(MetadataKind::ColorProfile, profile));
    return list;
}

} // namespace

Result<PicturesToMerge> LoadPicturesToMerge(const CDirRefTable& files, const Progress& progress)
{
    constexpr int Fine = 1000;
    PicturesToMerge loaded;
    QByteArray colours;
    for (int index = 0; const DirEntryRefCountPtr& file : files) {
        const auto goesOn = [&](int done, int total) {
            return !progress
                || progress(
                    index * Fine + (total > 0 ? int(int64_t(done) * Fine / total) : 0), files.GetCount() * Fine);
        };
        const std::shared_ptr<Image> image = file->GetImage();
        if (!image || !image->Decode({.progress = goesOn})) {
            const int error = image ? image->GetLastError() : int(PlugInSourceFailed);
            return !goesOn(0, 1) || error == PlugInCancelled
                ? Refuse({})
                : Refuse(Str(221042, "“%1” can't be opened.").arg(file->GetDisplayName()) + u' '
                    + Str(TextOfPlugInError(error)));
        }
        CDIBPtr picture = image->GetDisplayDIB();
        if (loaded.pictures.empty()) {
            colours = image->GetColorProfile();
            loaded.metadata = DescribeMerge(*image);
            loaded.format = image->GetFormatID();
            loaded.orientation = image->GetRemainingOrientation();
            const auto bytes = uint64_t(picture->GetWidth()) * uint64_t(picture->GetHeight()) * 4;
            if (!ProbeMemoryAvailability(bytes, files.GetCount() + PicturesForWork))
                return Refuse(Str(146057, "There isn't enough memory for these pictures. Close"));
        } else if (picture->GetSize() != loaded.pictures.front()->GetSize()) {
            return Refuse(Str(32980, "The pictures have different sizes. Select"));
        } else if (const auto transform
            = CColorTransform::Make({image->GetColorProfile(), colours}, picture->GetPixelFormat())) {
            picture = transform->Convert(picture);
        }
        if (!picture)
            return Refuse(Str(146057, "There isn't enough memory for these pictures. Close"));
        loaded.pictures.push_back(picture);
        ++index;
    }
    return loaded;
}

Result<MergedPicture> MergePictures(std::vector<CDIBPtr> pictures, BlendMethod method, const Progress& progress)
{
    using namespace MultiImageProcessing;
    // Aligning is the longer half.
    const auto half = [&](int which) {
        return
            [&progress, which](int done, int total) { return !progress || progress(which * total + done, 2 * total); };
    };
    const bool isHDR = method == BlendMethod::HDR;
    const auto aligned = AlignImages(std::move(pictures), isHDR ? AlignMethod::Exposure : AlignMethod::Homography,
        isHDR ? AlignEdges::Cropped : AlignEdges::Transparent, half(0));
    if (!aligned)
        return tl::unexpected(aligned.error());
    const auto blended = BlendImages(aligned->images, method, half(1));
    if (!blended)
        return tl::unexpected(blended.error());
    const CDIBPtr merged = IP_ConvertPixelFormat(*blended, FormatBGR24); // the first picture covers all of it
    if (!merged)
        return Refuse(Str(146057, "There isn't enough memory for these pictures. Close"));
    return MergedPicture{merged, aligned->doubtful};
}
