#include "Products/Mirell/Edit/EditSource.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/Metadata/CRegions.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Develop/Geometry/CDevelopMove.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/LayeredFile.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace orv;

namespace {

constexpr int LayerIsDamaged = 1; // beside the PlugInErrors; the message is the layer's name

double NumberOf(const ExifMetadata& exif, uint16_t tag, double otherwise = 0)
{
    double value = 0;
    const ExifMetadataItem* item = exif.FindItem(tag);
    return item && item->GetDouble(value) && std::isfinite(value) && value > 0 ? value : otherwise;
}

QSizeF GetResolution(const ExifMetadata& exif, const CDIB& pixels)
{
    constexpr int Centimetres = 3;
    const QSizeF stated = QSizeF(NumberOf(exif, ExifTag::XResolution), NumberOf(exif, ExifTag::YResolution))
        * (exif.GetInteger(ExifTag::ResolutionUnit) == Centimetres ? 2.54 : 1);
    const QSizeF own = QSizeF(pixels.GetHeader().xPelsPerMeter, pixels.GetHeader().yPelsPerMeter) * 0.0254;
    return !stated.isEmpty() ? stated : !own.isEmpty() ? QSizeF(own.toSize()) : QSizeF();
}

// A caption or a rating may have changed since the texts were saved.
void FillInFields(DocumentState& document, const IDirEntry& entry)
{
    for (CEMLayer& layer : document.layers)
        if (layer.IsTextLayer()) {
            const auto text = layer.GetProperties().text->Clone();
            const CCatalogAnswers answers;
            text->RefreshInlineFields([&](const QString& tag) { return ExpandFieldPlaceholders(tag, entry); });
            if (answers.AreComplete()) // else what they said then is better than nothing
                layer.SetTextLayerSettings(text);
        }
}

// With `layers`, a layered file gives its document too.
Result<LoadedPicture> Load(const IDirEntry& entry, int page, const QString* layers, const Progress& progress)
{
    LoadedPicture loaded;
    EditSource& source = loaded.source;
    // Before the pixels: what is written meanwhile then counts as a change.
    if (const auto file = GetFileInfo(entry.GetPath()))
        source.file = std::make_shared<CKnownFile>(*file);
    source.drives = NoteDrives(entry.GetPath());
    const std::shared_ptr<Image> image = entry.GetImage();
    if (!image || !image->CanOpen())
        return Failure("no decoder opens the file", image ? image->GetLastError() : PlugInNoFormat);
    if (image->SetCurrentPage(page) != PlugInOk && image->SetCurrentPage(0) != PlugInOk)
        return Failure("the file has no page", image->GetLastError());
    source.page = image->GetCurrentPage();
    source.format = image->GetFormatID();
    source.isAnimation = image->GetPageCount() > 1 && image->IsAnimated();

    if (layers && source.IsLayered()) {
        auto file = LoadLayeredFile(entry.GetPath(), *layers, progress);
        if (!file && file.error().code == PlugInDamaged)
            if (const QString layer = FindDamagedLayerOfFile(entry.GetPath()); !layer.isEmpty())
                return Failure(layer.toStdString(), LayerIsDamaged);
        if (!file)
            return tl::unexpected(file.error());
        loaded.document = std::move(file->document);
        loaded.pixels = IP_ConvertToAlphaFormat(file->flattened);
    } else if (image->DecodeForSaving(progress)) {
        loaded.document.pixelFormat = image->GetDisplayDIB()->GetPixelFormat();
        loaded.pixels = IP_ConvertToAlphaFormat(image->GetDisplayDIB());
    } else {
        return Failure("the picture can't be decoded", image->GetLastError());
    }
    if (!loaded.pixels)
        return Failure("no memory for the picture", PlugInNoMemory);

    source.metadata = GetMetadataOfPixels(*image);
    source.profile = image->GetColorProfile();
    source.camera = GetShootingInfo(image->GetExifMetadata());
    if (MetadataValue lens; // many cameras tell it by a number of their own
        source.camera && source.camera->lensModel.isEmpty() && entry.GetMetadata(MDSF_EXIF_LENSMODEL, lens))
        lens.FormatForDisplay(source.camera->lensModel);
    source.pixelsPerInch = GetResolution(image->GetExifMetadata(), *loaded.pixels);
    return loaded;
}

} // namespace

std::optional<CameraSettings> GetShootingInfo(const ExifMetadata& exif)
{
    const CameraSettings none;
    const CameraSettings found{NumberOf(exif, ExifTag::FocalLength),
        NumberOf(exif, ExifTag::SubjectDistance, none.focalDistance), NumberOf(exif, ExifTag::ApertureValue),
        NumberOf(exif, ExifTag::FNumber), float(NumberOf(exif, ExifTag::ExposureTime)),
        exif.GetInteger(ExifTag::IsoSpeedRatings), exif.GetText(ExifTag::LensModel), exif.GetText(ExifTag::Make),
        exif.GetText(ExifTag::Model)};
    return found == none ? std::nullopt : std::optional(found);
}

bool EditSource::IsLayered() const
{
    return format == FormatId("ORVC");
}

std::shared_ptr<const CMetadataList> EditSource::GetRegained(QSize now) const
{
    if (!metadata || (saved.isIdentity() && savedSize == size))
        return {};
    const auto wasCutOff = [&](const QRectF& place) {
        return !IsInPicture(MoveBox(place, size, savedSize, [&](const QPointF& point) { return saved.map(point); }));
    };
    CMetadataList upright = *MoveRegions(metadata, size, now, moved, wasCutOff); // as we have written the file
    TurnForeignRegions(upright, upright.GetExif().GetInteger(ExifTag::Orientation, 1), now.width() > now.height());
    return std::make_shared<const CMetadataList>(upright);
}

bool IsEditable(const IDirEntry& entry)
{
    return entry.IsImage() && !entry.IsMedia() && !entry.IsDocumentFormat() && !entry.IsOnUnmountedVolume()
        && entry.GetCapabilities().isFileSystem;
}

DirEntryRefCountPtr FollowLink(const DirEntryRefCountPtr& entry)
{
    const DirEntryRefCountPtr target = entry && entry->IsLink() ? entry->GetLinkTarget() : DirEntryRefCountPtr();
    return target ? target : entry;
}

Result<LoadedPicture> LoadDocument(
    const IDirEntry& entry, int page, const QString& archiveFolder, const Progress& progress)
{
    Result<LoadedPicture> loaded = Load(entry, page, &archiveFolder, progress);
    if (loaded && loaded->source.IsLayered())
        FillInFields(loaded->document, entry);
    if (!loaded || loaded->source.IsLayered())
        return loaded;
    CEMMultiLayerManager document;
    document.SetPixelFormat(loaded->document.pixelFormat);
    document.SetCameraSettings(loaded->source.camera);
    if (document.InsertLayer(loaded->pixels, -1, {.cameraSettings = loaded->source.camera}) != 0)
        return Failure("no memory for the layer", PlugInNoMemory);
    document.SetLayerName(0, entry.GetDisplayName());
    loaded->document = document.GetState();
    return loaded;
}

Result<LoadedPicture> LoadLayer(const IDirEntry& entry, const QByteArray& profile, const Progress& progress)
{
    Result<LoadedPicture> loaded = Load(entry, 0, nullptr, progress);
    if (!loaded)
        return loaded;
    if (const auto colours = CColorTransform::Make({loaded->source.profile, profile}, loaded->pixels->GetPixelFormat()))
        loaded->pixels = colours->Convert(loaded->pixels);
    if (!loaded->pixels)
        return Failure("no memory for the colours", PlugInNoMemory);
    return loaded;
}

QStringList FoldersFor(const QString& picture)
{
    return {GetParentPath(picture), GetKnownFolder(KnownFolder::Pictures), GetKnownFolder(KnownFolder::Home)};
}

CRunDrives NoteDrives(const QString& picture)
{
    CRunDrives drives;
    for (const QString& folder : FoldersFor(picture))
        if (IsBelowFolder(picture, folder)) // another one's server may not answer
            drives.Note(folder);
    return drives;
}

QString ProposePath(const QString& picture, const CRunDrives& drives)
{
    if (FileExists(picture) || (IsFolder(GetParentPath(picture)) && !drives.HasLost(GetParentPath(picture))))
        return picture;
    for (const QString& folder : FoldersFor(picture))
        if (IsFolder(folder) && !drives.HasLost(folder))
            return MakeUniqueFileName(PathCombine(folder, GetFileNamePart(picture)));
    return picture;
}

QSize GetPixelsPerMetre(const DocumentState& document)
{
    const auto lowest = std::ranges::find_if(document.layers, &CEMLayer::IsImageLayer);
    const CDIBPtr pixels = lowest == document.layers.end() ? CDIBPtr() : lowest->GetImage();
    return pixels ? QSize(pixels->GetHeader().xPelsPerMeter, pixels->GetHeader().yPelsPerMeter) : QSize();
}

QString DescribeLoadFailure(const QString& name, const Error& error)
{
    const QString why = error.code == LayerIsDamaged
        ? Str(218000, "The settings of its layer “%1” are damaged. View still shows the picture as it was saved.")
              .arg(QString::fromStdString(error.message).left(100))
        : error.code == PlugInUnsupported
        ? Str(129040, "It holds something that this version of the program doesn't know.")
        : Str(TextOfPlugInError(error.code));
    return Str(129041, "“%1” can't be opened for editing.").arg(name) + u' ' + why;
}
