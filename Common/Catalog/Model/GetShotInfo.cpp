#include "Common/Catalog/Model/GetShotInfo.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/RImage/Image.h"

using namespace Qt::StringLiterals;

namespace {

QString ShortMakerName(const QString& maker)
{
    for (const QLatin1StringView name :
        {"Canon"_L1, "Casio"_L1, "CONTAX"_L1, "DJI"_L1, "EPSON"_L1, "FujiFilm"_L1, "GoZez"_L1, "Imacon"_L1, "Kodak"_L1,
            "KMZ"_L1, "Leaf"_L1, "Leica"_L1, "Minolta"_L1, "Nikon"_L1, "Mamiya"_L1, "Olympus"_L1, "Panasonic"_L1,
            "Pentax"_L1, "Phase One"_L1, "Ricoh"_L1, "Samsung"_L1, "Sinar"_L1, "Sony"_L1})
        if (maker.contains(name, Qt::CaseInsensitive))
            return name;
    return maker;
}

QString FileKindOf(orv::Image& image)
{
    using orv::FormatId;
    if (!image.CanOpen())
        return u"Unknown"_s;
    const uint32_t format = image.GetFormatID();
    return format == FormatId("DNG")                             ? u"DNG"_s
        : image.IsRAW()                                          ? u"RAW"_s
        : format == FormatId("JPG") || format == FormatId("JP2") ? u"JPEG"_s
        : format == FormatId("TIFF")                             ? u"TIFF"_s
                                                                 : u"Other"_s;
}

} // namespace

ShotInfo GetShotInfo(const IDirEntry& entry)
{
    orv::Image image(entry.GetPath());
    const ExifMetadata& exif = image.GetExifMetadata();
    const auto number = [&](uint16_t tag) {
        double value = 0;
        const ExifMetadataItem* item = exif.FindItem(tag);
        return item && item->GetDouble(value) && std::isfinite(value) ? value : 0;
    };
    const auto text = [&entry](int field) { // the entry knows the makers' numbers too
        QString shown;
        if (MetadataValue value; entry.GetMetadata(field, value))
            value.FormatForDisplay(shown);
        return shown.trimmed();
    };
    const QString light = text(MDSF_MAKERNOTE_WHITEBALANCE);
    return {FileKindOf(image), ShortMakerName(exif.GetText(ExifTag::Make).trimmed()),
        exif.GetText(ExifTag::Model).trimmed(), text(MDSF_EXIF_LENSMODEL), number(ExifTag::FocalLength),
        number(ExifTag::FNumber), number(ExifTag::ExposureTime), exif.GetInteger(ExifTag::IsoSpeedRatings),
        light.isEmpty() ? text(MDSF_EXIF_WHITEBALANCE) : light};
}
