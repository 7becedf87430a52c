#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/Print/Documents/CDocumentPrintDlg.h"
#include "Products/Mirell/Print/Printer/PrintService.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

Result<> PrintDocument(const DirEntryRefCountPtr& document, PrintTicket ticket, IBatchHost& host)
{
    const Result<const IPrintService*> service = GetPrintService();
    if (!service)
        return Failure(service.error().message);
    CFileToTempFileManager& files = CFileToTempFileManager::Get();
    const QString path = document->GetPath();
    const Result<QString> file = files.GetFile(path); // out of its archive
    if (!file && file.error().code != ENOENT)
        return Failure(Str(167131, "It can't be unpacked. Its archive can't be read to the end, or the disk is full.")
                           .toStdString());
    if (!file || !FileExists(*file))
        return Failure(Str(59103, "The file isn't there any more.").toStdString());
    const CTemporaryFolder folder(files.IsSecret(path) ? GetFolderInMemory() : GetKnownFolder(KnownFolder::Temporary));
    if (folder.GetPath().isEmpty())
        return Failure(std::strerror(folder.GetError()));
    QString pdf = *file;
    if (GetDocumentKind(pdf) != DocumentKind::Pdf) {
        const Result<QString> converted
            = ConvertDocument(pdf, u"pdf"_s, folder.GetPath(), [&] { return !host.IsCancelled(); });
        if (!converted)
            return Failure(converted.error().message);
        pdf = *converted;
    }
    ticket.title = document->GetDisplayName().toStdString();
    const Result<int> job = (*service)->Print(ToFileBytes(pdf), ticket, [&] { return !host.IsCancelled(); });
    return job ? Result<>() : tl::unexpected(DescribePrintFailure(job.error()));
}

} // namespace

bool PrintDocuments(QWidget* owner, const CDirRefTable& documents)
{
    CDocumentPrintDlg dialog(owner, GetDocumentKind(documents[0]->GetPath()).value_or(DocumentKind::Text), documents);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    const PrintTicket ticket = dialog.GetTicket();
    QStringList problems, uncertain;
    bool isCancelled = false;
    (void)RunWithProgress(owner, Str(13331, "Printing"), [&](IBatchHost& host) {
        for (int i = 0; i < documents.GetCount() && !host.IsCancelled(); ++i) {
            host.OnProgress(i, documents.GetCount(), documents[i]->GetPath());
            const Result<> printed = PrintDocument(documents[i], ticket, host);
            const bool isUncertain = !printed && printed.error().code == EINPROGRESS;
            if (!printed && (isUncertain || !host.IsCancelled()))
                (isUncertain ? uncertain : problems)
                    .append(Str(167116, "“%1”: %2")
                                .arg(documents[i]->GetDisplayName(), QString::fromStdString(printed.error().message)));
        }
        isCancelled = host.IsCancelled();
        return BatchReport();
    });
    if (!problems.isEmpty())
        problems.prepend(Str(167117, "These weren't printed."));
    problems += uncertain;
    if (!problems.isEmpty())
        MirellMessageBox(
            owner, problems.join(u'\n'), MessageButtons::Ok, MessageIcon::Error, {.title = Str(13354, "Print")});
    return problems.isEmpty() && !isCancelled;
}
