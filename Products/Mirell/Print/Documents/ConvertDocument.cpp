#include "Common/ArchiveFiles/CArchives.h"
#include "Common/OfficeFiles/ConvertOfficeFile.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Documents/OfficeDocuments.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// An OpenDocument file is a ZIP archive, and links from there to what lies beside it: "../rome.jpg". Its copy, which
// has to be called ".zip" here, lies elsewhere.
Result<> KeepLinks(const QString& copy, const QString& original)
{
    const QByteArray link = "xlink:href=\"../",
                     folder = QByteArray::fromStdString(ToFileBytes(GetParentPath(original))).toPercentEncoding("/");
    std::vector<ContainedChange> changes;
    for (const QString& part : {u"content.xml"_s, u"styles.xml"_s}) {
        QByteArray text = ReadWholeFile(PathCombine(copy, part)).value_or(QByteArray());
        if (!text.contains(link))
            continue;
        const QString changed = PathCombine(GetParentPath(copy), part);
        if (Result<> written = ReplaceFile(changed, text.replace(link, "xlink:href=\"file://" + folder + '/'));
            !written)
            return written;
        changes.push_back({ContainedChange::Kind::Add, part, changed});
    }
    return changes.empty() ? Result<>() : CArchives::Get().Apply(copy, changes);
}

} // namespace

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
    const QString type = GetExtension(document).toLower(), copy = folder + u"/document."_s + type;
    const bool isOpenDocument = type.startsWith(u"od");
    const Result<QByteArray> content = ReadWholeFile(document);
    QFile file(isOpenDocument ? folder + u"/document.zip"_s : copy);
    if (!content || !file.open(QIODevice::WriteOnly) || file.write(*content) != content->size() || !file.flush())
        return Failure((content ? file.errorString() : QString::fromStdString(content.error().message)).toStdString());
    file.close();
    if (isOpenDocument) {
        if (const Result<> kept = KeepLinks(file.fileName(), document); !kept)
            return tl::unexpected(kept.error());
        if (!file.rename(copy))
            return Failure(file.errorString().toStdString());
    }

    const std::string result = ConvertOfficeFile(
        ToFileBytes(copy), extension.toStdString(), ToFileBytes(folder), ToFileBytes(folder + u"/profile"_s), goesOn);
    if (!result.empty())
        return QString::fromStdString(result);
    return goesOn() ? Failure(Str(167111, "LibreOffice can't read this document.").toStdString())
                    : Failure("cancelled", ECANCELED);
}
