#include "Products/Mirell/FileOperations/CFileOperation.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileOperations/FileQuestion.h"
#include "Products/Mirell/Manage/IBrowser.h"

#include <QBuffer>
#include <QImage>
#include <QMimeData>

using orv::Str;

CFileOperation::CFileOperation(IBrowser& browser, std::unique_ptr<CFileOpRequest> request, int text)
    : QObject(browser.GetFrameWnd())
    , m_browser(browser)
    , m_request(std::move(request))
    , m_what(Str(text))
{
    CMirellStatusBar* const statusBar = browser.GetFrameWnd()->StatusBar();
    statusBar->SetProgress(m_what, 0, 0);
    connect(statusBar, &CMirellStatusBar::CancelClicked, this, [this] { m_cancelled = true; });
    m_request->decide = [this](FileOpContext& context) { return Decide(context); };
    m_threads.Start(QStringLiteral("File operation"), [this, port = m_port](auto&) {
        const FileOpResult result = m_request->Run();
        port.Post([this, result] { Finish(result); });
    });
}

CFileOperation::~CFileOperation()
{
    m_cancelled = true;
    m_port.Close();
    m_threads.QuitAll(true);
}

void CFileOperation::Transfer(
    IBrowser& browser, const CDirRefTable& entries, const DirEntryRefCountPtr& folder, FileTransfer transfer)
{
    const bool moves = transfer == FileTransfer::Move;
    auto request = std::make_unique<CFileOpRequest>(moves ? FileOpKind::Move : FileOpKind::Copy);
    request->AddEntries(entries);
    request->targetFolder = folder;
    request->copyCatalogData = browser.GetOptions()->Get<orv::CFileOperationOptions>()->copyPreserveDBInfo;
    new CFileOperation(browser, std::move(request), moves ? 122031 : 122030);
}

void CFileOperation::Link(IBrowser& browser, const QStringList& paths, const DirEntryRefCountPtr& folder)
{
    auto request = std::make_unique<CFileOpRequest>(FileOpKind::Link);
    for (const QString& path : paths)
        request->AddEntry(browser.GetDataManager()->GetEntryForPath(path));
    request->targetFolder = folder;
    new CFileOperation(browser, std::move(request), 120015);
}

void CFileOperation::Delete(IBrowser& browser, const CDirRefTable& entries, bool forEver)
{
    if (entries.IsEmpty())
        return;
    const auto options = browser.GetOptions()->Get<orv::CFileOperationOptions>();
    forEver |= !options->useRecycleBin;
    const QString what = entries.GetCount() == 1 ? Str(122040).arg(entries[0]->GetDisplayName())
                                                 : Str(122041).arg(QLocale().toString(entries.GetCount()));
    // What can be brought back goes without a question while Ctrl is held.
    const bool asksFor = options->confirmDelete
        || (options->confirmDirectoryDelete
            && std::any_of(entries.begin(), entries.end(), [](const auto& entry) { return entry->IsFolder(); }));
    if (forEver || (asksFor && !(QApplication::keyboardModifiers() & Qt::ControlModifier))) {
        const QString question = what + u' ' + Str(forEver ? 122043 : 122042);
        if (MirellMessageBox(browser.GetFrameWnd(), question, MessageButtons::OkCancel, MessageIcon::Question,
                {.action = Str(122044)})
            != MessageAnswer::Ok)
            return;
    }
    auto request = std::make_unique<CFileOpRequest>(FileOpKind::Delete);
    request->AddEntries(entries);
    request->deleteForEver = forEver;
    new CFileOperation(browser, std::move(request), forEver ? 122033 : 122032);
}

void CFileOperation::Rename(
    IBrowser& browser, const DirEntryRefCountPtr& entry, const QString& name, std::function<void()> askAgain)
{
    auto request = std::make_unique<CFileOpRequest>(FileOpKind::Rename);
    request->AddEntry(entry);
    request->newName = name;
    (new CFileOperation(browser, std::move(request), 122034))->m_askAgain = std::move(askAgain);
}

// Asking

FileOpAnswer CFileOperation::Decide(FileOpContext& context)
{
    if (m_cancelled)
        return FileOpAnswer::Cancel;
    if (context.state == FileOpContext::State::Progress) {
        // The share of the current file counts, too: one film may take longer than a hundred pictures.
        const double share = context.bytesTotal > 0
            ? static_cast<double>(context.bytesDone) / static_cast<double>(context.bytesTotal)
            : 0;
        m_port.Post([this, done = static_cast<int>((context.index + share) * 100), total = context.count * 100] {
            m_browser.GetFrameWnd()->StatusBar()->SetProgress(m_what, done, total);
        });
        return FileOpAnswer::Continue;
    }
    FileOpAnswer answer = FileOpAnswer::Cancel;
    m_port.Ask([&] { answer = AskPerson(context); });
    if (answer == FileOpAnswer::Rename)
        context.name = orv::GetFileNamePart(orv::MakeUniqueFileName(context.targetPath));
    return answer;
}

FileOpAnswer CFileOperation::AskPerson(const FileOpContext& context)
{
    if (const auto known = m_remembered.find(context.state); known != m_remembered.end())
        return known->second;

    FileQuestion question;
    switch (context.state) {
    case FileOpContext::State::Exists:
        question.text = Str(122050).arg(context.entry->GetDisplayName());
        question.choices
            = {{122051, FileOpAnswer::Rename}, {122052, FileOpAnswer::Replace}, {122053, FileOpAnswer::Skip}};
        break;
    case FileOpContext::State::NoTrash:
        question.text = Str(122054).arg(context.entry->GetDisplayName());
        question.choices = {{122055, FileOpAnswer::Replace}, {122053, FileOpAnswer::Skip}};
        break;
    default:
        question.text = Str(122056).arg(context.entry->GetDisplayName(), context.error);
        question.choices = {{122057, FileOpAnswer::Retry}, {122053, FileOpAnswer::Skip}};
        break;
    }
    question.mayRepeat = context.count > 1;
    const auto [answer, forAll] = AskFileQuestion(m_browser.GetFrameWnd(), question);
    if (forAll)
        m_remembered[context.state] = answer;
    return answer;
}

void CFileOperation::Finish(FileOpResult result)
{
    m_browser.GetFrameWnd()->StatusBar()->EndProgress();
    if (CFileListController* list = m_browser.GetFileListController(); list && !m_request->GetCreated().IsEmpty())
        list->SelectWhenListed(m_request->GetCreated());
    if (result != FileOpResult::Done && result != FileOpResult::Cancelled) {
        const QString& error = m_request->GetError();
        const int text = result == FileOpResult::IntoItself ? 122058
            : result == FileOpResult::NameTaken             ? 122022
                                                            : 122059;
        MirellMessageBox(m_browser.GetFrameWnd(), error.isEmpty() ? Str(text).arg(m_request->newName) : error);
    }
    if (m_askAgain && (result == FileOpResult::NameTaken || result == FileOpResult::BadName))
        m_askAgain();
    deleteLater();
}

// The clipboard

namespace {

void SaveClipboardPicture(IBrowser& browser, const QImage& picture, const DirEntryRefCountPtr& folder)
{
    auto save = [&browser, port = browser.GetFrameWnd()->Port(), picture, folder] {
        QByteArray bytes;
        QBuffer buffer(&bytes);
        buffer.open(QIODevice::WriteOnly);
        picture.save(&buffer, "PNG");

        const QString path = orv::MakeUniqueFileName(orv::PathCombine(folder->GetPath(), Str(963)));
        orv::CFileReplacement file(path);
        orv::Result<> saved = file.Open();
        if (saved)
            saved = file.Write(bytes);
        if (saved)
            saved = file.Commit(orv::IfThere::Fail);
        port.Post([&browser, path, saved] {
            if (!saved) {
                MirellMessageBox(browser.GetFrameWnd(), Str(122060));
                return;
            }
            const CDirRefTable added({browser.GetDataManager()->GetEntryForPath(path)});
            browser.GetFileListController()->SelectWhenListed(added);
            if (const auto& tell = BrowseHost().OnDirEntriesAdded)
                tell(added);
        });
    };
    orv::ThreadLib::Resume(orv::ThreadLib::Create(std::move(save), QStringLiteral("Save the clipboard")));
}

} // namespace

void CFileOperation::Paste(
    IBrowser& browser, const QMimeData& data, const DirEntryRefCountPtr& folder, FileTransfer transfer)
{
    CDirRefTable entries;
    for (const QString& path : GetFilePaths(data))
        entries.Add(browser.GetDataManager()->GetEntryForPath(path));
    if (!entries.IsEmpty()) {
        Transfer(browser, entries, folder, transfer);
        return;
    }
    const auto image = qvariant_cast<QImage>(data.imageData());
    if (!image.isNull())
        SaveClipboardPicture(browser, image, folder);
}
