#include "Products/Mirell/PictureView/CameraSummary.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;
using orv::Str;
using Sign = CameraSummary::Sign;

namespace {

struct Field {
    QString text; // as it is shown
    int code = 0; // as the file has it
    QString tip;
};

Field Read(const IDirEntry& entry, int tag)
{
    Field field;
    MetadataValue value;
    if (tag < 0 || tag >= MetadataTagCount || !entry.GetMetadata(tag, value))
        return field;
    value.FormatForDisplay(field.text);
    field.text = field.text.simplified();
    if (MetadataValue::Items items; value.GetList(items) && !items.empty())
        field.code = items.front().KEY.toInt();
    if (!field.text.isEmpty())
        field.tip = u"%1: %2"_s.arg(CMetadataFieldDefn::GetBuiltIn(tag).GetDisplayName(), field.text);
    return field;
}

Sign ShowProgram(const Field& program, const QString& make)
{
    const bool saysValue = QStringList{u"Canon"_s, u"PENTAX"_s, u"RICOH"_s}.contains(make.section(u' ', 0, 0));
    const Sign signs[] = {{}, {.letters = u"M"_s}, {.letters = u"P"_s}, {.letters = saysValue ? u"Av"_s : u"A"_s},
        {.letters = saysValue ? u"Tv"_s : u"S"_s}, {u"palette"_s}, {u"bicycle"_s}, {u"person"_s}, {u"image-alt"_s}};
    return program.code > 0 && program.code < std::ssize(signs) ? signs[program.code] : Sign();
}

// Makers have words of their own, which mostly hold one of these.
Sign ShowWhiteBalance(const Field& balance)
{
    const std::pair<std::vector<int>, Sign> rules[] = {
        {{orv::TextId(35343, "Auto")}, {.letters = u"AWB"_s}},
        {{orv::TextId(35393, "Fluorescent")}, {.letters = u"FL"_s}},
        {{orv::TextId(35476, "Sunny"), orv::TextId(35370, "Daylight")}, {u"sun"_s}},
        {{orv::TextId(35225, "Shade")}, {u"house"_s}},
        {{orv::TextId(35361, "Cloudy")}, {u"cloud"_s}},
        {{orv::TextId(35483, "Tungsten"), orv::TextId(35406, "Incandescent"), orv::TextId(38113, "Halogen")},
            {u"lightbulb"_s}},
        {{orv::TextId(35385, "Flash")}, {u"lightning-charge"_s}},
        {{orv::TextId(37820, "Underwater")}, {u"water"_s}},
        {{orv::TextId(38154, "Colour temperature"), orv::TextId(38153, "CTE")}, {.letters = u"K"_s}},
        {{orv::TextId(35422, "Manual"), orv::TextId(35369, "Custom")}, {u"eyedropper"_s}},
    };
    for (const auto& [words, sign] : rules)
        if (std::ranges::any_of(words, [&](int word) { return balance.text.contains(Str(word), Qt::CaseInsensitive); }))
            return sign;
    if (balance.text.isEmpty())
        return {};
    return {.letters = balance.text.endsWith(u'K', Qt::CaseInsensitive) ? u"K"_s : u"WB"_s};
}

Sign ShowMetering(const Field& metering)
{
    constexpr const char* icons[]
        = {"", "square", "record-btn", "plus-square-dotted", "grid-3x3", "grid-3x3", "record-circle"};
    return {metering.code > 0 && metering.code < std::ssize(icons) ? QLatin1String(icons[metering.code]) : QString()};
}

Sign ShowFlash(const Field& flash)
{
    constexpr int fired = 1;
    return {flash.text.isEmpty() ? QString() : flash.code & fired ? u"lightning-fill"_s : u"flash-off"_s};
}

// "ISO 200", "f/2.8", "1/250 s": the part with the digits is the number.
CameraSummary::Value Split(const Field& field)
{
    const auto at = field.text.startsWith(u"f/") ? 1 : field.text.indexOf(u' ');
    if (at < 0)
        return {field.text, {}, field.tip};
    const QString first = field.text.left(at), rest = field.text.mid(at + 1);
    const bool isFirst = std::ranges::any_of(first, [](QChar each) { return each.isDigit(); });
    return {isFirst ? first : rest, isFirst ? rest : first, field.tip};
}

} // namespace

CameraSummary ReadCameraSummary(const IDirEntry& entry, const std::vector<int>& footerFields)
{
    CameraSummary summary;
    summary.model = Read(entry, MDSF_EXIF_MODEL).text;
    summary.lens = Read(entry, MDSF_EXIF_LENSMODEL).text;
    summary.dimensions = Read(entry, MDSF_IMAGE_DIMENSIONS).text;
    summary.fileSize = entry.GetFileSizeText(LoadMode::CatalogOrFile);

    const Field program = Read(entry, MDSF_EXIF_EXPOSUREPROGRAM), metering = Read(entry, MDSF_EXIF_METERINGMODE),
                flash = Read(entry, MDSF_EXIF_FLASH);
    Field balance = Read(entry, MDSF_MAKERNOTE_WHITEBALANCE);
    if (balance.text.isEmpty())
        balance = Read(entry, MDSF_EXIF_WHITEBALANCE);
    const auto told = [](Sign sign, const Field& field) { return sign.tip = field.tip, sign; };
    summary.signs = {told(ShowProgram(program, Read(entry, MDSF_EXIF_MAKE).text), program),
        told(ShowWhiteBalance(balance), balance), told(ShowMetering(metering), metering), told(ShowFlash(flash), flash),
        entry.IsRaw() ? Sign{.letters = u"RAW"_s, .tip = Str(35529, "RAW file")} : Sign()};

    constexpr int values[] = {MDSF_EXIF_ISOSPEEDRATINGS, MDSF_EXIF_FNUMBER, MDSF_EXIF_EXPOSURETIME,
        MDSF_EXIF_EXPOSUREBIASVALUE, MDSF_EXIF_FOCALLENGTH};
    std::ranges::transform(values, summary.values.begin(), [&](int tag) { return Split(Read(entry, tag)); });

    for (const int tag : footerFields)
        if (const QString text = Read(entry, tag).text; !text.isEmpty()) {
            summary.footer = tag == MDSF_MAKERNOTE_FLASHEXPOSURECOMP ? u"*(%1)"_s.arg(text) : text;
            break;
        }
    return summary;
}
