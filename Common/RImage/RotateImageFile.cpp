#include "Common/RImage/RotateImageFile.h"

#include "Common/Metadata/FileMetadata.h"
#include "Common/MetadataBlocks/MetadataBlocks.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/Geometry.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/Private/CScratchFile.h"

namespace orv {

namespace {

using Turning = IE_PlugIn::Turning;

// By EXIF orientation and quarters clockwise: the orientation of the picture that people then see.
uint16_t TurnedOrientation(uint32_t orientation, int quarters)
{
    constexpr std::array<uint16_t, 4> plain{1, 6, 3, 8}, mirrored{2, 7, 4, 5};
    for (const auto& ring : {plain, mirrored})
        for (size_t i = 0; i < 4; ++i)
            if (ring[i] == orientation)
                return ring[(i + size_t(quarters)) % 4];
    return plain[size_t(quarters)];
}

// What makes stored pixels of an orientation upright.
constexpr std::array<Turning, 9> s_makesUpright{Turning::None, Turning::None, Turning::Mirror, Turning::Around,
    Turning::Flip, Turning::Transpose, Turning::Right, Turning::Transverse, Turning::Left};

// Copies the turned file into place, with its metadata telling the new state.
int Replace(const QString& path, int from, uint16_t orientation, IOriginalsController* originals)
{
    const ByteSource source = SourceOfFile(from);
    std::vector<MetaBlock> blocks;
    (void)ReadMetaBlocks(source, 1U << kExif, blocks);
    if (blocks.empty())
        blocks.push_back({kExif, {}});
    if (orientation == 1) {
        const QByteArray fresh = ExifForNewPixels(
            {reinterpret_cast<const char*>(blocks[0].bytes.data()), qsizetype(blocks[0].bytes.size())});
        blocks[0].bytes.assign(fresh.begin(), fresh.end());
    }
    if (!EditExifBlock(blocks[0].bytes, {{0, 274, 3, 1, {uint8_t(orientation), 0}}}))
        return PlugInDamaged;

    CFileReplacement file(path);
    if (IsReadOnly(path))
        return PlugInCantWrite;
    if (const Result<> opened = file.Open(); !opened)
        return ToPlugInError(opened.error());
    if (originals)
        file.BeforeRename([&] { return originals->KeepOriginal(path); });
    errno = 0;
    if (WriteMetaBlocks(source, SinkOfFile(file.Descriptor()), blocks, 1U << kExif) != MetaResult::Ok)
        return ToPlugInError({"write", errno});
    if (const Result<> done = file.Commit(); !done)
        return ToPlugInError(done.error());
    if (originals)
        originals->OnReplaced(path);
    return PlugInOk;
}

int RotateJpeg(const QString& path, int quarters, IOriginalsController* originals)
{
    FileImageSource source(path);
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(FormatId("JPG"));
    if (!source.Open())
        return PlugInSourceFailed;
    if (!encoder)
        return PlugInNoFormat;
    const auto summary = ReadPictureSummary(path);
    const uint16_t orientation = TurnedOrientation(summary ? uint32_t(summary->orientation) : 1, quarters);
    const CScratchFile scratch(path);
    const int result = encoder->Transform(source.Descriptor(), scratch.Descriptor(), s_makesUpright[orientation]);
    if (result == PlugInUnsupported && quarters != 0)
        return Replace(path, source.Descriptor(), orientation, originals);
    return result == PlugInOk ? Replace(path, scratch.Descriptor(), 1, originals) : result;
}

} // namespace

int RotateImageFile(const QString& path, int degrees, IOriginalsController* originals, const PlugInProgress& progress)
{
    const int quarters = (degrees / 90 % 4 + 4) % 4;
    if (degrees % 90 != 0)
        return PlugInWrongArgument;
    Image image(path);
    if (!image.CanOpen())
        return image.GetLastError();
    if (const auto summary = ReadPictureSummary(path); quarters == 0 && (!summary || summary->orientation <= 1))
        return PlugInOk;
    if (image.GetFormatID() == FormatId("JPG"))
        return RotateJpeg(path, quarters, originals);

    ImageSaver saver;
    saver.SetOriginalsController(originals);
    if (const int result = saver.Open(image.GetFormatID(), path))
        return result;
    for (int number = 0; number < image.GetPageCount(); ++number) {
        if (image.SetCurrentPage(number) != PlugInOk || !image.DecodeForSaving(progress))
            return image.GetLastError();
        PageToSave page = PageToSave::Of(image);
        page.pixels = IP_Rotate90(page.pixels, quarters * 90);
        if (const int result = saver.WritePage(page))
            return result;
        image.ClearPage();
    }
    return saver.Close();
}

} // namespace orv
