#include "Common/OfficeFiles/ConvertOfficeFile.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Documents/OfficeDocuments.h"

using namespace orv;
using namespace Qt::StringLiterals;

std::optional<DocumentKind> GetDocumentKind(const QString& path)
{
    static const std::map<QString, DocumentKind> s_kinds{{u"doc"_s, DocumentKind::Text},
        {u"docx"_s, DocumentKind::Text}, {u"odt"_s, DocumentKind::Text}, {u"rtf"_s, DocumentKind::Text},
        {u"xls"_s, DocumentKind::Table}, {u"xlsx"_s, DocumentKind::Table}, {u"ods"_s, DocumentKind::Table},
        {u"ppt"_s, DocumentKind::Slides}, {u"pptx"_s, DocumentKind::Slides}, {u"odp"_s, DocumentKind::Slides},
        {u"pdf"_s, DocumentKind::Pdf}};
    const auto found = s_kinds.find(GetExtension(path).toLower());
    return found == s_kinds.end() ? std::nullopt : std::optional(found->second);
}

Result<QString> ConvertDocument(
    const QString& document, const QString& extension, const QString& folder, const std::function<bool()>& goesOn)
{
    if (FindOffice().empty())
        return Failure(Str(167110, "LibreOffice is needed to read this document.").toStdString());
    // Under a name that every program can read.
    const QString copy = folder + u"/document."_s + GetExtension(document).toLower();
    const Result<QByteArray> content = ReadWholeFile(document);
    QFile file(copy);
    if (!content || !file.open(QIODevice::WriteOnly) || file.write(*content) != content->size() || !file.flush())
        return Failure((content ? file.errorString() : QString::fromStdString(content.error().message)).toStdString());
    file.close();

    const std::string result = ConvertOfficeFile(
        ToFileBytes(copy), extension.toStdString(), ToFileBytes(folder), ToFileBytes(folder + u"/profile"_s), goesOn);
    if (!result.empty())
        return QString::fromStdString(result);
    return goesOn() ? Failure(Str(167111, "LibreOffice can't read this document.").toStdString())
                    : Failure("cancelled", ECANCELED);
}
