#include "Products/Mirell/Export/CExportSettings.h"

#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Presets/CORVPreset.h"
#include "Common/Utils/CEITCCXMLParser.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

// Some switches are stored the other way round.
struct Inverted {
    bool& value;
};

// Every value with its key, in the order in which they are written.
template<class Settings, class Visitor>
void Visit(Settings& settings, Visitor&& visit)
{
    visit(u"Rename.UseNumbersToReplaceNumberSign", settings.hasNumbers);
    visit(u"Rename.UseTemplateToRenameFiles", settings.renames);
    visit(u"Rename.NumberToStartRenaming", settings.startNumber);
    visit(u"Rename.Template", settings.nameTemplate);
    visit(u"OutputFolder.OutputFolder", settings.folder);
    visit(u"OutputFolder.SubFolderInSourceFolder", settings.subfolder);
    visit(u"OutputFolder.CreateSubFolder", settings.hasSubfolder);
    visit(u"OutputFolder.DestinationSameAsSource", settings.isBesidePicture);
    visit(u"OutputFormat.Format", settings.format);
    visit(u"OutputFormat.PixelFormat", settings.pixelFormat);
    visit(u"OutputFormat.EncodeParams", settings.options);
    visit(u"OutputFormat.ConvertColorSpace", settings.convertsColours);
    visit(u"OutputFolder.ColorSpace", settings.profile);
    visit(u"Resize.ResizeImage", settings.resizes);
    visit(u"Resize.ResizeUnits", settings.units);
    visit(u"Resize.ResolutionUnit", settings.resolutionUnit);
    visit(u"Resize.EnlargeReduceMode", settings.enlargeReduce);
    visit(u"Resize.Mode", settings.mode);
    visit(u"Resize.PreserveAspectRatio", settings.keepsProportions);
    visit(u"Resize.Resolution", settings.resolution);
    visit(u"Resize.Width", settings.width);
    visit(u"Resize.Height", settings.height);
    visit(u"Resize.WidthPercent", settings.widthPercent);
    visit(u"Resize.HeightPercent", settings.heightPercent);
    visit(u"Resize.ResampleFilter", settings.method);
    visit(u"Resize.VOVUSharpness", settings.sharpness);
    visit(u"Metadata.PreserveMetadata", settings.keepsMetadata);
    visit(u"Metadata.PreserveDBInfo", settings.keepsCatalogData);
    visit(u"Metadata.PreserveLastModifiedDate", settings.keepsTime);
    visit(u"Process.Script", settings.action);
    visit(u"Process.presetName", settings.developPreset);
    visit(u"Process.presetXML", settings.developText);
    visit(u"Process.PresetNone", Inverted{settings.isDeveloped});
    visit(u"Process.ActionNone", Inverted{settings.hasAction});
}

struct Writer {
    CEITCCXMLParser& document;

    void operator()(QStringView key, bool value) const { document.SetIntParameter(key, value); }
    void operator()(QStringView key, int value) const { document.SetIntParameter(key, value); }
    void operator()(QStringView key, uint32_t value) const { document.SetDWORDParameter(key, value); }
    void operator()(QStringView key, double value) const { document.SetFloatParameter(key, value); }
    void operator()(QStringView key, const QString& value) const { document.SetStringParameter(key, value); }
    void operator()(QStringView key, const QByteArray& value) const
    {
        if (!value.isEmpty())
            document.SetByteArrayParameter(
                key, {reinterpret_cast<const uint8_t*>(value.constData()), size_t(value.size())});
    }
    void operator()(QStringView key, const Inverted& flag) const { document.SetIntParameter(key, !flag.value); }
};

struct Reader {
    const CEITCCXMLParser& document;

    void operator()(QStringView key, bool& value) const { document.GetBoolParameter(key, value); }
    void operator()(QStringView key, int& value) const { document.GetIntParameter(key, value); }
    void operator()(QStringView key, uint32_t& value) const { document.GetDWORDParameter(key, value); }
    void operator()(QStringView key, double& value) const { document.GetFloatParameter(key, value); }
    void operator()(QStringView key, QString& value) const { document.GetStringParameter(key, value); }
    void operator()(QStringView key, QByteArray& value) const
    {
        if (std::vector<uint8_t> bytes; document.GetByteArrayParameter(key, bytes))
            value = QByteArray(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
    }
    void operator()(QStringView key, const Inverted& flag) const
    {
        if (bool isOff = false; document.GetBoolParameter(key, isOff))
            flag.value = !isOff;
    }
};

int PartOf(int side, int percent)
{
    return std::max(int((int64_t(side) * percent + 50) / 100), 1);
}

} // namespace

CExportSettings::CExportSettings()
    : format(FormatId("JPG"))
    , profile(QString::fromUtf16(StandardProfileName))
{
}

QString CExportSettings::ToText() const
{
    CEITCCXMLParser document(u"Export"_s);
    CExportSettings written = *this;
    Visit(written, Writer{document});
    document.SetIntParameter(u"Process.PresetXMLLen", int(developText.size()));
    return document.ToString();
}

void CExportSettings::ReadText(const QString& text)
{
    CEITCCXMLParser document;
    if (!document.Parse(text) || document.GetCommandName() != u"Export"_s)
        return;
    CExportSettings read = *this;
    Visit(read, Reader{document});
    read.units = std::clamp(read.units, 0, 2);
    read.resolutionUnit = read.resolutionUnit == PrintResolution::PerCentimetre ? 3 : 2;
    read.enlargeReduce = std::clamp(read.enlargeReduce, int(OnlyEnlarge), int(Both));
    read.mode = std::clamp(read.mode, int(Box), int(Percent));
    read.resolution = std::clamp(read.resolution, 1, 999);
    read.widthPercent = std::clamp(read.widthPercent, 1, 400);
    read.heightPercent = std::clamp(read.heightPercent, 1, 400);
    *this = read;
}

QSize CExportSettings::ComputeSize(QSize picture) const
{
    QSize size;
    if (mode == Percent) {
        size = {PartOf(picture.width(), widthPercent), PartOf(picture.height(), heightPercent)};
    } else {
        const QSizeF wanted = ConvertSizeToPixels(
            {width, height}, LengthUnit(units), {resolution, PrintResolution::Unit(resolutionUnit)});
        const auto whole = [](double side) { return int(std::clamp(side + 0.5, 1., 1e6)); };
        size = ComputeScaledRect(
            picture, {whole(wanted.width()), whole(wanted.height())}, ScaledRectType(mode), keepsProportions);
    }
    const bool isSmaller = size.width() < picture.width() || size.height() < picture.height();
    const bool isLarger = size.width() > picture.width() || size.height() > picture.height();
    return (enlargeReduce == OnlyEnlarge && isSmaller) || (enlargeReduce == OnlyReduce && isLarger) ? picture : size;
}

int CExportSettings::GetPixelsPerInch() const
{
    return resolutionUnit == PrintResolution::PerCentimetre ? qRound(resolution * 2.54) : resolution;
}

QString CExportSettings::FindFault() const
{
    const auto isBad = [](const QString& name) {
        return std::ranges::any_of(name, [](QChar c) { return CORVPreset::s_refusedCharacters.contains(c); });
    };
    if (renames && nameTemplate.trimmed().isEmpty())
        return Str(21061, "Enter a template for the file names.");
    if (!isBesidePicture && folder.isEmpty())
        return Str(4062, "Choose a folder for the new files.");
    if (isBesidePicture && hasSubfolder && subfolder.trimmed().isEmpty())
        return Str(133016, "Enter a name for the subfolder.");
    if (isBesidePicture && hasSubfolder && isBad(subfolder))
        return Str(1119, "A name can't contain any of these characters:");
    return {};
}
