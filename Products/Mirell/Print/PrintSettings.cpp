#include "Products/Mirell/Print/PrintSettings.h"

#include "Common/PlugIns/PlugIn.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/FontRecord.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QtEndian>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype s_longestText = 2047;

// One list of fields reads a record and writes it. What is missing keeps its value.
class CFields {
public:
    CFields(const QString& key, bool writes)
        : m_key(RegRoot::User, key)
        , m_writes(writes)
    {
    }

    void Decimal(const char* name, double& value) const
    {
        const QString key = QString::fromLatin1(name);
        if (m_writes)
            return void(m_key.SetString(key, QString::number(value, 'f', 8)));
        bool isNumber = false;
        const double read = m_key.GetString(key).value_or(QString()).toDouble(&isNumber);
        if (isNumber && std::isfinite(read))
            value = read;
    }
    void Number(const char* name, int& value) const
    {
        const QString key = QString::fromLatin1(name);
        if (m_writes)
            m_key.SetDWORD(key, uint32_t(value));
        else
            value = int(m_key.GetDWORD(key, uint32_t(value)));
    }
    void Switch(const char* name, bool& value) const
    {
        int number = value;
        Number(name, number);
        value = number != 0;
    }
    void Text(const char* name, QString& value) const
    {
        const QString key = QString::fromLatin1(name);
        if (!m_writes)
            value = m_key.GetString(key, value);
        else if (value.size() <= s_longestText)
            m_key.SetString(key, value);
    }
    void Colour(const char* name, ColorRef& value) const
    {
        const auto bits = qToLittleEndian(uint32_t(value));
        const QByteArray bytes = Bytes(name, {reinterpret_cast<const char*>(&bits), 4});
        if (bytes.size() >= 4)
            value = ColorRef(qFromLittleEndian<uint32_t>(bytes.constData()));
    }
    void Size(const char* name, int& width, int& height) const
    {
        const std::array<int32_t, 2> sides{qToLittleEndian(width), qToLittleEndian(height)};
        const QByteArray bytes = Bytes(name, {reinterpret_cast<const char*>(sides.data()), 8});
        if (bytes.size() >= 8) {
            width = qFromLittleEndian<int32_t>(bytes.constData());
            height = qFromLittleEndian<int32_t>(bytes.constData() + 4);
        }
    }
    void Font(const char* name, PrintFont& value) const
    {
        const QByteArray bytes = Bytes(name, value.ToBytes());
        if (!bytes.isEmpty())
            value = PrintFont::FromBytes(bytes);
    }
    // Writes these and answers nothing, or reads.
    [[nodiscard]] QByteArray Bytes(const char* name, const QByteArray& value) const
    {
        if (!m_writes)
            return m_key.QueryValue(QString::fromLatin1(name)).value_or(QByteArray());
        m_key.SetBinary(QString::fromLatin1(name), value);
        return {};
    }
    [[nodiscard]] bool Writes() const { return m_writes; }

private:
    RegKey m_key;
    bool m_writes;
};

struct TextNames {
    const char *use, *text, *align, *fixed, *lines, *font, *colour;
};
constexpr TextNames s_header{
    "fUseHeader", "strHdrText", "hdrAlign", "bHeaderNumLines", "HeaderNumLines", "fntHeader", "clrHeader"},
    s_footer{"fUseFooter", "strFtrText", "ftrAlign", "bFooterNumLines", "FooterNumLines", "fntFooter", "clrFooter"},
    s_caption{
        "fUseCaption", "strCaptionText", "capAlign", "bCaptionNumLines", "CaptionNumLines", "fntCaption", "clrCaption"};

void Exchange(const CFields& fields, const TextNames& names, PrintText& text)
{
    fields.Switch(names.use, text.isUsed);
    fields.Text(names.text, text.text);
    fields.Number(names.align, text.align);
    fields.Switch(names.fixed, text.hasFixedLines);
    fields.Number(names.lines, text.lines);
    fields.Font(names.font, text.font);
    fields.Colour(names.colour, text.colour);
    text.align = std::clamp(text.align, 0, 8);
    text.lines = std::clamp(text.lines, 1, 99);
}

void Exchange(const CFields& fields, PageSettings& page)
{
    constexpr int HighestResolution = 600, LastFilter = 6;
    fields.Decimal("MarginLeft", page.left);
    fields.Decimal("MarginTop", page.top);
    fields.Decimal("MarginRight", page.right);
    fields.Decimal("MarginBottom", page.bottom);
    for (double* margin : {&page.left, &page.top, &page.right, &page.bottom})
        *margin = std::clamp(*margin, 0.0, 10'000.0);
    fields.Number("netDPI", page.netDpi);
    if (page.netDpi < 0 || page.netDpi > HighestResolution)
        page.netDpi = 0;
    fields.Number("nFilter", page.filter);
    if (page.filter < -1 || page.filter > LastFilter)
        page.filter = -1;
    fields.Switch("fGamma", page.hasGamma);
    fields.Decimal("gamma", page.gamma);
    page.gamma = std::clamp(page.gamma, 0.1, 3.0);
    Exchange(fields, s_header, page.header);
    Exchange(fields, s_footer, page.footer);
    Exchange(fields, s_caption, page.caption);
}

// The options of a printer are kept as JSON.
void Exchange(const CFields& fields, std::map<QString, QString>& options)
{
    QJsonObject object;
    for (const auto& [name, value] : options)
        object[name] = value;
    const QByteArray bytes = fields.Bytes("LastDevMode", QJsonDocument(object).toJson(QJsonDocument::Compact));
    if (fields.Writes())
        return;
    options.clear();
    const QJsonObject read = QJsonDocument::fromJson(bytes).object();
    for (auto option = read.begin(); option != read.end(); ++option)
        options[option.key()] = option.value().toString();
}

void Exchange(const CFields& fields, FullPageSettings& page)
{
    Exchange(fields, static_cast<PageSettings&>(page));
    fields.Number("nPosition", page.position);
    if (page.position < 0 || page.position > 8)
        page.position = 1;
    fields.Number("nSize", page.size);
    if (page.size < FullPageSettings::ActualSize || page.size > FullPageSettings::OwnSize)
        page.size = FullPageSettings::FitPage;
    fields.Switch("fMaintainAspect", page.keepsAspect);
    fields.Switch("fIsAutoRotate", page.turnsToFit);
    fields.Switch("fIsCropToFit", page.cropsToFit);
    fields.Text("CustomFormats", page.ownFormats);
    fields.Number("iLastUsedFormat", page.lastFormat);
    fields.Number("iLastUsedLayout", page.lastLayout);
    fields.Text("LastPrinter", page.printer);
    Exchange(fields, page.options);
}

void Exchange(const CFields& fields, ContactSheetSettings& sheet)
{
    constexpr int LargestSide = 3000;
    Exchange(fields, static_cast<PageSettings&>(sheet));
    fields.Number("iThumbColumns", sheet.columns);
    fields.Number("iThumbRows", sheet.rows);
    fields.Decimal("xThumbSpacing", sheet.xSpacing);
    fields.Decimal("yThumbSpacing", sheet.ySpacing);
    fields.Switch("fUseFrame", sheet.hasFrame);
    fields.Switch("fUseFrameSolidColor", sheet.isFramePlain);
    fields.Decimal("xFrameThickness", sheet.xFrame);
    fields.Decimal("yFrameThickness", sheet.yFrame);
    fields.Switch("fUseBevelEdges", sheet.hasBevel);
    fields.Switch("fUseColorEdgeFrame", sheet.fadesEdges);
    fields.Switch("fUseColorMatte", sheet.hasMatte);
    fields.Switch("fUseDropShadow", sheet.hasShadow);
    fields.Switch("fUseBkgndSolidColor", sheet.isGroundPlain);
    fields.Colour("clrFrame", sheet.frameColour);
    fields.Colour("clrDropShadow", sheet.shadowColour);
    fields.Colour("clrColorMatte", sheet.matteColour);
    fields.Colour("clrEdgeFade", sheet.edgeColour);
    fields.Colour("clrBKGND", sheet.groundColour);
    fields.Text("strFrameImageFN", sheet.framePicture);
    fields.Text("strBkgndImageFN", sheet.groundPicture);
    fields.Size("siOutputPage", sheet.outputWidth, sheet.outputHeight);
    int format = int(sheet.outputFormat);
    fields.Number("dwFormatID", format);
    sheet.outputFormat = uint32_t(format);
    fields.Switch("fImageMap", sheet.hasImageMap);
    fields.Text("strLastOutputFilePath", sheet.outputFile);
    fields.Text("strLastOutputImageMap", sheet.imageMapFile);
    fields.Text("strPresetName", sheet.preset);
    for (double* length : {&sheet.xSpacing, &sheet.ySpacing, &sheet.xFrame, &sheet.yFrame})
        *length = std::clamp(*length, 0.0, 10'000.0);
    sheet.columns = std::clamp(sheet.columns, 1, 1000);
    sheet.rows = std::clamp(sheet.rows, 1, 1000);
    for (int* side : {&sheet.outputWidth, &sheet.outputHeight})
        if (*side < 1 || *side > LargestSide)
            *side = 1000;
}

template<class Record>
void Write(const QString& key, const Record& record)
{
    const CRegistryTransaction together;
    Record copy = record;
    Exchange(CFields(key, true), copy);
}

} // namespace

PrintFont::PrintFont()
    : family(Str(13302, "Serif"))
{
}

QByteArray PrintFont::ToBytes() const
{
    return FontRecord{points, weight, isItalic, isUnderlined, isStruckOut, family}.ToBytes();
}

PrintFont PrintFont::FromBytes(const QByteArray& bytes)
{
    PrintFont font;
    if (bytes.size() < FontRecord::Size)
        return font;
    const FontRecord stored = FontRecord::FromBytes(bytes);
    font.points = std::clamp(std::abs(stored.height), 1, 999);
    font.weight = stored.weight;
    font.isItalic = stored.isItalic;
    font.isUnderlined = stored.isUnderlined;
    font.isStruckOut = stored.isStruckOut;
    if (!stored.family.isEmpty())
        font.family = stored.family;
    return font;
}

ContactSheetSettings ContactSheetSettings::ForFiles()
{
    ContactSheetSettings sheet;
    sheet.left = sheet.top = sheet.right = sheet.bottom = 0;
    sheet.xSpacing = sheet.ySpacing = 30;
    sheet.xFrame = sheet.yFrame = 1;
    return sheet;
}

CPrintStore::CPrintStore(bool forFiles, const QString& keyPath)
    : m_isForFiles(forFiles)
    , m_keyPath(keyPath.isEmpty() ? QString::fromUtf16(ApplicationKeyPath) + u"\\PrintOptions"_s : keyPath)
{
}

FullPageSettings CPrintStore::LoadFullPage() const
{
    FullPageSettings settings;
    Exchange(CFields(m_keyPath + u"\\FullPage"_s, false), settings);
    return settings;
}

void CPrintStore::Save(const FullPageSettings& settings) const
{
    Write(m_keyPath + u"\\FullPage"_s, settings);
}

PrintAdjustments CPrintStore::LoadAdjustments() const
{
    const CFields fields(m_keyPath + u"\\PrintAdjustments"_s, false);
    PrintAdjustments adjustments;
    fields.Number("exposure", adjustments.exposure);
    fields.Number("contrast", adjustments.contrast);
    fields.Number("sharpness", adjustments.sharpness);
    return {std::clamp(adjustments.exposure, -100, 100), std::clamp(adjustments.contrast, -100, 100),
        std::clamp(adjustments.sharpness, 0, 100)};
}

void CPrintStore::Save(const PrintAdjustments& adjustments) const
{
    const CRegistryTransaction together;
    const CFields fields(m_keyPath + u"\\PrintAdjustments"_s, true);
    PrintAdjustments copy = adjustments;
    fields.Number("exposure", copy.exposure);
    fields.Number("contrast", copy.contrast);
    fields.Number("sharpness", copy.sharpness);
}

QString CPrintStore::GetSheetKey(const QString& preset) const
{
    QString name = preset.isEmpty() ? u"Default"_s : preset;
    name.replace(u'\\', u'/'); // it would be a key below another
    return m_keyPath + (m_isForFiles ? u"\\Presets\\OutputContactSheet\\"_s : u"\\Presets\\PrintContactSheet\\"_s)
        + name;
}

ContactSheetSettings CPrintStore::LoadSheet(const QString& preset) const
{
    ContactSheetSettings settings = m_isForFiles ? ContactSheetSettings::ForFiles() : ContactSheetSettings();
    Exchange(CFields(GetSheetKey(preset), false), settings);
    return settings;
}

void CPrintStore::SaveSheet(const ContactSheetSettings& settings, const QString& preset) const
{
    Write(GetSheetKey(preset), settings);
}

bool CPrintStore::IsReserved(const QString& preset)
{
    return preset.compare(u"Default"_s, Qt::CaseInsensitive) == 0;
}

QStringList CPrintStore::GetPresets() const
{
    QStringList names = CRegistryKey(RegRoot::User, GetSheetKey({}).section(u'\\', 0, -2)).SubKeys();
    names.removeIf(&IsReserved);
    return names;
}

void CPrintStore::DeletePreset(const QString& name) const
{
    if (!name.isEmpty())
        CRegistryKey(RegRoot::User, GetSheetKey(name)).DeleteTree();
}

PrintFormat CPrintStore::LoadFormat() const
{
    const uint32_t format = RegKey(RegRoot::User, m_keyPath).GetDWORD(u"CurPrintFormat"_s, 1);
    return format == 2 || format == 4 ? PrintFormat(format) : PrintFormat::FullPage;
}

void CPrintStore::SaveFormat(PrintFormat format) const
{
    RegKey(RegRoot::User, m_keyPath).SetDWORD(u"CurPrintFormat"_s, uint32_t(format));
}

std::vector<int> CPrintStore::LoadResolutions() const
{
    const CRegistryKey all(RegRoot::User, m_keyPath + u"\\CustomResolutions"_s);
    std::vector<int> resolutions;
    for (const QString& name : all.SubKeys())
        if (const int value = int(RegKey(RegRoot::User, all.Path() + u'\\' + name).GetDWORD(u"value"_s, 0)); value > 0)
            resolutions.push_back(value);
    return resolutions;
}

void CPrintStore::SaveResolutions(const std::vector<int>& resolutions) const
{
    const CRegistryTransaction together;
    const QString key = m_keyPath + u"\\CustomResolutions"_s;
    CRegistryKey(RegRoot::User, key).DeleteTree();
    for (size_t i = 0; i < resolutions.size(); ++i)
        RegKey(RegRoot::User, key + u"\\custom%1"_s.arg(i)).SetDWORD(u"value"_s, uint32_t(resolutions[i]));
}
