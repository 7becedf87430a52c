#include "Products/Mirell/CreationWizards/AlbumGenerator/Documents/CStyle.h"

#include "Common/Metadata/Fields.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace album {

namespace {

// Both the style's folder and the album's: what is named stays inside.
bool IsInside(QString& path)
{
    path.replace(u'\\', u'/');
    const QStringList parts = path.split(u'/');
    return std::ranges::all_of(
        parts, [](const QString& part) { return !part.isEmpty() && part != u"." && part != u".."; });
}

std::vector<int> ReadFields(const CXMLNode& document, QStringView name)
{
    std::vector<int> fields;
    QString text;
    if (ReadTextElement(document, name, text))
        for (const QString& number : text.split(u' ', Qt::SkipEmptyParts))
            if (const int field = number.toInt(); field > 0 && field < MetadataTagCount)
                fields.push_back(field);
    return fields;
}

} // namespace

Result<CStyle> CStyle::Load(const QString& folder)
{
    CXMLParser document;
    CStyle style;
    style.path = folder;
    if (!ReadDocument(PathCombine(folder, u"Style.xml"_s), document) || !style.Read(*document.GetRoot()))
        return Failure(Str(10806, "The colours, fonts or files of this album style are incomplete.").toStdString());
    return style;
}

bool CStyle::Read(const CXMLNode& document)
{
    const auto readSwitch = [&document](QStringView element, bool& value) {
        int number = 0;
        const bool isThere = ReadIntElement(document, element, number);
        value = number != 0;
        return isThere;
    };
    if (!ReadIntElement(document, u"Version", version) || !ReadTextElement(document, u"Name", name)
        || !ReadTextElement(document, u"PreviewPath", previewPath) || !IsInside(previewPath)
        || !readSwitch(u"SlideshowAvailable", slideshowAvailable) || !ReadColorsAndFonts(document, colors, fonts)
        || !readSwitch(u"ThumbnailPageAvailable", thumbnailPageAvailable) || !readSwitch(u"VariableRows", variableRows)
        || !readSwitch(u"VariableColumns", variableColumns)
        || !ReadIntElement(document, u"DefaultRowCount", defaultRowCount)
        || !ReadIntElement(document, u"DefaultColumnCount", defaultColumnCount)
        || !ReadIntElement(document, u"DefaultThumbnailWidth", defaultThumbnailWidth)
        || !ReadIntElement(document, u"DefaultThumbnailHeight", defaultThumbnailHeight)
        || !ReadIntElement(document, u"DefaultImageWidth", defaultImageWidth)
        || !ReadIntElement(document, u"DefaultImageHeight", defaultImageHeight)
        || !readSwitch(u"ImagePageAvailable", imagePageAvailable))
        return false;

    if (FindElement(document, u"DefaultSquareThumbnails"))
        static_cast<void>(readSwitch(u"DefaultSquareThumbnails", defaultSquareThumbnails));
    defaultThumbnailTags = ReadFields(document, u"DefaultThumbnailTags");
    defaultImageTags = ReadFields(document, u"DefaultImageTags");

    if (const CXMLNode* const files = FindElement(document, u"OutputFiles"))
        for (const CXMLNode* const element : files->GetChildrenNamed(u"File")) {
            COutputFile& file = outputFiles.emplace_back();
            int isDefault = 0;
            if (!ReadTextElement(*element, u"Path", file.path) || !IsInside(file.path)
                || !ReadIntElement(*element, u"Type", file.type) || !ReadIntElement(*element, u"Method", file.method))
                return false;
            ReadIntElement(*element, u"IsDefault", isDefault);
            file.isDefault = isDefault != 0;
            if ((ReadTextElement(*element, u"OutputPath", file.outputPath)
                    || OutputType(file.type) == OutputType::SingleFile)
                && !IsInside(file.outputPath))
                return false;
        }
    if (const CXMLNode* const folders = FindElement(document, u"OutputDirectories"))
        for (const CXMLNode* const element : folders->GetChildrenNamed(u"Directory")) {
            QString folder;
            if (!ReadTextElement(*element, u"Path", folder) || !IsInside(folder))
                return false;
            outputDirectories << folder;
        }
    nameId = ResolveStringReference(name);
    return true;
}

const CStyle::COutputFile* CStyle::FindOutput(OutputType type) const
{
    const auto found = std::ranges::find(outputFiles, int(type), &COutputFile::type);
    return found == outputFiles.end() ? nullptr : &*found;
}

Result<CStyle> CreateStyle(const QString& settingsRoot, const QString& styleFolder)
{
    Result<CStyle> style = CStyle::Load(styleFolder);
    if (style && !settingsRoot.isEmpty())
        for (const QString& file : ListFolderFiles(PathCombine(settingsRoot, style->name), u".xml"_s))
            style->settingsNames << ReplaceFileExtension(GetFileNamePart(file), {});
    if (style)
        style->settingsNames.sort(Qt::CaseInsensitive);
    return style;
}

Result<> FindStyles(const QString& stylesRoot, const QString& settingsRoot, std::vector<CStyle>& styles)
{
    QStringList folders;
    CFolderReader reader(stylesRoot);
    while (reader.Next())
        if (reader.Kind() == FileKind::Folder)
            folders << reader.Name();
    folders.sort();
    for (const QString& folder : folders) {
        Result<CStyle> style = CreateStyle(settingsRoot, PathCombine(stylesRoot, folder));
        if (!style)
            return Failure(style.error().message);
        styles.push_back(std::move(*style));
    }
    return {};
}

} // namespace album
