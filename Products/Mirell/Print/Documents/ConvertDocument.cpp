#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Documents/OfficeDocuments.h"

#include <QProcess>
#include <QStandardPaths>
#include <QUrl>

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
    const QString program = QStandardPaths::findExecutable(u"soffice"_s);
    if (program.isEmpty())
        return Failure(Str(167110, "LibreOffice is needed to read this document.").toStdString());
    // Under a name that every program can read.
    const QString copy = folder + u"/document."_s + GetExtension(document).toLower();
    const Result<QByteArray> content = ReadWholeFile(document);
    QFile file(copy);
    if (!content || !file.open(QIODevice::WriteOnly) || file.write(*content) != content->size() || !file.flush())
        return Failure((content ? file.errorString() : QString::fromStdString(content.error().message)).toStdString());
    file.close();

    constexpr int LookMs = 100;
    QProcess office;
    // With settings of its own it disturbs no LibreOffice that is open. It hangs when their address has a blank.
    office.start(program,
        {u"-env:UserInstallation="_s + QString::fromLatin1(QUrl::fromLocalFile(folder + u"/profile"_s).toEncoded()),
            u"--headless"_s, u"--norestore"_s, u"--convert-to"_s, extension, u"--outdir"_s, folder, copy});
    while (!office.waitForFinished(LookMs) && office.state() != QProcess::NotRunning)
        if (!goesOn()) {
            office.kill();
            office.waitForFinished();
            return Failure("cancelled", ECANCELED);
        }
    const QString result = folder + u"/document."_s + extension;
    if (!FileExists(result))
        return Failure(Str(167111, "LibreOffice can't read this document.").toStdString());
    return result;
}
