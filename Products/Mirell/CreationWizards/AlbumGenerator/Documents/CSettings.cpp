#include "Products/Mirell/CreationWizards/AlbumGenerator/Documents/CSettings.h"

#include "Common/Metadata/Fields.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace album {

namespace {

QByteArray ToBytes(const std::vector<int>& fields)
{
    return {reinterpret_cast<const char*>(fields.data()), qsizetype(fields.size() * sizeof(int))};
}

std::vector<int> ToFields(const QByteArray& bytes)
{
    std::vector<int> fields(size_t(bytes.size()) / sizeof(int));
    std::memcpy(fields.data(), bytes.constData(), fields.size() * sizeof(int));
    std::erase_if(fields, [](int field) { return field < 0 || field >= MetadataTagCount; });
    return fields;
}

void AddBytes(CXMLNode& element, const QString& name, const QByteArray& bytes)
{
    if (!bytes.isEmpty())
        element.AddChild(name)->SetBase64Text(bytes);
}

// False when there is a text that means no bytes.
bool ReadBytes(const CXMLNode& above, QStringView name, QByteArray& bytes)
{
    const CXMLNode* const element = FindElement(above, name);
    if (!element || element->Text().isEmpty())
        return true;
    bytes = element->GetBinary();
    return !bytes.isEmpty();
}

void Add(CXMLNode& element, const CHeaderFooterSettings& settings)
{
    const CHeaderFooterInfo& info = settings.info;
    for (const auto& [name, value] : {std::pair(u"UseImage"_s, settings.useImage), {u"UseInfo"_s, settings.useInfo},
             {u"IncludeText"_s, info.includeText}, {u"IncludeAuthor"_s, info.includeAuthor},
             {u"IncludeEmail"_s, info.includeEmail}, {u"IncludeDate"_s, info.includeDate}})
        element.AddChildInt(name, value);
    element.AddChildText(u"Text"_s, info.text);
    element.AddChildText(u"Author"_s, info.author);
    element.AddChildText(u"Email"_s, info.email);
    if (info.date != FileTime::None)
        AddBytes(element, u"Date"_s, {reinterpret_cast<const char*>(&info.date), sizeof info.date});
    element.AddChildText(u"ImagePath"_s, settings.imagePath);
}

bool Read(const CXMLNode* element, CHeaderFooterSettings& settings)
{
    CHeaderFooterInfo& info = settings.info;
    if (!element)
        return false;
    for (const auto& [name, value] : {std::pair(u"UseImage", &settings.useImage), {u"UseInfo", &settings.useInfo},
             {u"IncludeText", &info.includeText}, {u"IncludeAuthor", &info.includeAuthor},
             {u"IncludeEmail", &info.includeEmail}, {u"IncludeDate", &info.includeDate}}) {
        int number = 0;
        if (!ReadIntElement(*element, name, number))
            return false;
        *value = number != 0;
    }
    ReadTextElement(*element, u"Text", info.text);
    ReadTextElement(*element, u"Author", info.author);
    ReadTextElement(*element, u"Email", info.email);
    ReadTextElement(*element, u"ImagePath", settings.imagePath);
    QByteArray date;
    if (!ReadBytes(*element, u"Date", date) || date.size() > qsizetype(sizeof info.date))
        return false;
    info.date = FileTime::None;
    std::memcpy(&info.date, date.constData(), size_t(date.size()));
    return true;
}

} // namespace

void CHeaderFooterInfo::UpdateIncluded()
{
    includeText = !text.isEmpty();
    includeAuthor = !author.isEmpty();
    includeEmail = !email.isEmpty();
    includeDate = date != FileTime::None;
}

void CSettings::SetDefaults(const QString& folder, const QString& logoPath, const CStyle& style)
{
    *this = CSettings();
    titleBarText = Str(10811, "My album");
    QDateTime today = QDateTime::currentDateTime();
    today.setTimeSpec(Qt::UTC); // the local day and time, whatever the zone
    header = footer = {.useImage = true,
        .useInfo = true,
        .imagePath = logoPath,
        .info = {true, true, true, true, Str(10996, "The album's title"), Str(10997, "Your name"),
            Str(10998, "Your e-mail address"), ToFileTime(today)}};
    outputFolder = folder;
    rows = style.defaultRowCount;
    columns = style.defaultColumnCount;
    thumbnailFormatId = FormatId("JPG");
    thumbnailEncodeParams = imageEncodeParams = FitEncodeParams(FormatId("JPG"), {});
    thumbnailWidth = style.defaultThumbnailWidth;
    thumbnailHeight = style.defaultThumbnailHeight;
    squareThumbnails = style.defaultSquareThumbnails;
    imageWidth = style.defaultImageWidth;
    imageHeight = style.defaultImageHeight;
    const auto orUsual = [](const std::vector<int>& fields, std::vector<int> usual) {
        return fields.empty() ? std::move(usual) : fields;
    };
    thumbnailTags
        = orUsual(style.defaultThumbnailTags, {MDSF_FILE_NAME, MDSF_DB_RATING, MDSF_FILE_MODIFIED, MDSF_FILE_SIZETEXT});
    imageTags
        = orUsual(style.defaultImageTags, {MDSF_FILE_NAME, MDSF_DB_RATING, MDSF_FILE_MODIFIED, MDSF_IMAGE_PROPERTIES});
    constexpr int UsualDelay = 3;
    slideshowDelay = style.slideshowAvailable ? UsualDelay : -1;
    colors = style.colors;
    fonts = style.fonts;
}

Result<> CSettings::Load(const QString& path)
{
    CXMLParser document;
    CSettings read;
    read.name = ReplaceFileExtension(GetFileNamePart(path), {});
    if (!ReadDocument(path, document))
        return Failure(Str(10804, "The settings can't be read. The file is missing or damaged.").toStdString());
    if (const Result<> result = read.Read(*document.GetRoot()); !result)
        return result;
    *this = std::move(read);
    return {};
}

Result<> CSettings::Read(const CXMLNode& document)
{
    const auto damaged = [] {
        return Failure(Str(10804, "The settings can't be read. The file is missing or damaged.").toStdString());
    };
    const auto readSwitches = [&document](std::initializer_list<std::pair<QStringView, bool*>> switches) {
        return std::ranges::all_of(switches, [&document](const auto& one) {
            int number = 0;
            const bool isThere = ReadIntElement(document, one.first, number);
            *one.second = number != 0;
            return isThere;
        });
    };
    int format = 0;
    ReadTextElement(document, u"TitleBarText", titleBarText);
    if (!ReadIntElement(document, u"Version", version)
        || !readSwitches({{u"IncludeHeader", &includeHeader}, {u"IncludeFooter", &includeFooter},
            {u"SquareThumbnails", &squareThumbnails}, {u"ConvertToJpeg", &convertToJpeg}, {u"Reduce", &reduce},
            {u"IncludeFullSizeImages", &includeFullSizeImages}})
        || !album::Read(FindElement(document, u"Header"), header)
        || !album::Read(FindElement(document, u"Footer"), footer)
        || !ReadTextElement(document, u"OutputFolder", outputFolder))
        return damaged();
    for (const auto& [element, value] : {std::pair(u"SlideshowDelay", &slideshowDelay), {u"Rows", &rows},
             {u"Columns", &columns}, {u"ThumbnailFormatId", &format}, {u"ThumbnailWidth", &thumbnailWidth},
             {u"ThumbnailHeight", &thumbnailHeight}, {u"ImageWidth", &imageWidth}, {u"ImageHeight", &imageHeight}})
        if (!ReadIntElement(document, element, *value))
            return damaged();
    thumbnailFormatId = uint32_t(format);

    QByteArray tagsOfThumbnails, tagsOfImages;
    if (!ReadBytes(document, u"ThumbnailEncodeParams", thumbnailEncodeParams)
        || !ReadBytes(document, u"ImageEncodeParams", imageEncodeParams)
        || !ReadBytes(document, u"ThumbnailTags", tagsOfThumbnails) || !ReadBytes(document, u"ImageTags", tagsOfImages))
        return damaged();
    thumbnailTags = ToFields(tagsOfThumbnails);
    imageTags = ToFields(tagsOfImages);
    return ReadColorsAndFonts(document, colors, fonts);
}

Result<> CSettings::Save(const QString& path) const
{
    CXMLParser document;
    document.SetRoot(std::make_unique<CXMLNode>(u"Doc"_s));
    CXMLNode& root = *document.GetRoot();
    root.AddChildInt(u"Version"_s, version);
    root.AddChildText(u"TitleBarText"_s, titleBarText);
    root.AddChildInt(u"IncludeHeader"_s, includeHeader);
    Add(*root.AddChild(u"Header"_s), header);
    root.AddChildInt(u"IncludeFooter"_s, includeFooter);
    Add(*root.AddChild(u"Footer"_s), footer);
    root.AddChildText(u"OutputFolder"_s, outputFolder);
    root.AddChildInt(u"SlideshowDelay"_s, slideshowDelay);
    root.AddChildInt(u"Rows"_s, rows);
    root.AddChildInt(u"Columns"_s, columns);
    root.AddChildInt(u"ThumbnailFormatId"_s, int(thumbnailFormatId));
    AddBytes(root, u"ThumbnailEncodeParams"_s, thumbnailEncodeParams);
    root.AddChildInt(u"ThumbnailWidth"_s, thumbnailWidth);
    root.AddChildInt(u"ThumbnailHeight"_s, thumbnailHeight);
    root.AddChildInt(u"SquareThumbnails"_s, squareThumbnails);
    AddBytes(root, u"ThumbnailTags"_s, ToBytes(thumbnailTags));
    root.AddChildInt(u"ConvertToJpeg"_s, convertToJpeg);
    root.AddChildInt(u"Reduce"_s, reduce);
    root.AddChildInt(u"IncludeFullSizeImages"_s, includeFullSizeImages);
    root.AddChildInt(u"ImageWidth"_s, imageWidth);
    root.AddChildInt(u"ImageHeight"_s, imageHeight);
    AddBytes(root, u"ImageEncodeParams"_s, imageEncodeParams);
    AddBytes(root, u"ImageTags"_s, ToBytes(imageTags));
    AddColorsAndFonts(root, colors, fonts);
    if (!ReplaceFile(path, document.ToUtf8()))
        return Failure(Str(10805, "The settings couldn't be written to the file.").toStdString());
    return {};
}

QByteArray FitEncodeParams(uint32_t format, const QByteArray& params)
{
    const IE_PlugIn* const encoder = PlugInManager::GetInstance().FindEncoder(format);
    const QByteArray usual = encoder ? encoder->GetDefaultEncodeParams(format) : QByteArray();
    return params.size() == usual.size() && params.left(4) == usual.left(4) ? params : usual; // begins with its size
}

} // namespace album
