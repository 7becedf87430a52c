#include "Products/Mirell/FileOperations/CFileOperation.h"

#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ComboHistory.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CCutWatch.h"
#include "Products/Mirell/FileOperations/ClipboardImage.h"
#include "Products/Mirell/FileOperations/CMoveCopyExtractFilesToDlg.h"
#include "Products/Mirell/FileOperations/FileNames.h"
#include "Products/Mirell/FileOperations/FileQuestion.h"
#include "Products/Mirell/FileOperations/FollowFolder.h"
#include "Products/Mirell/Places/CFavoritesTree.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/SubModes/IViewerHost.h"
#include "Products/Mirell/SubModes/IViewerSubMode.h"

#include <QClipboard>
#include <QMimeData>

#include <cerrno>

using namespace Qt::StringLiterals;
using orv::FormatNumberForLocale, orv::Str;
using State = FileOpContext::State;

namespace {

FileOpKind KindOf(FileTransfer transfer, const DirEntryRefCountPtr& folder)
{
    if (CFavoritesTree::IsGroup(folder->GetPath()))
        return FileOpKind::Link;
    return transfer == FileTransfer::Move ? FileOpKind::Move : FileOpKind::Copy;
}

bool IsOnline(const QString& path)
{
    return orv::IsBelowFolder(path, orv::GetOnlineFolder());
}

// All files of a command come from one place, and names tell which.
bool GoesOnline(
    IBrowser& browser, const CDirRefTable& entries, const DirEntryRefCountPtr& folder, FileTransfer transfer,
    const std::function<void()>& began = [] {})
{
    return CFileOperation::s_transferOnline && transfer != FileTransfer::Extract
        && CFileOperation::s_transferOnline(browser.GetFrameWnd(), entries, folder, transfer, began);
}
bool GoesOnline(
    IBrowser& browser, const QStringList& paths, const DirEntryRefCountPtr& folder, FileTransfer transfer,
    const std::function<void()>& began = [] {})
{
    if (paths.isEmpty() || (!IsOnline(folder->GetPath()) && !IsOnline(paths.front())))
        return false;
    CDirRefTable entries;
    for (const QString& path : paths)
        entries.Add(browser.GetDataManager()->GetEntryForPath(path));
    return GoesOnline(browser, entries, folder, transfer, began);
}

// The name of one of these pictures, or of one that they hold, on which some window has unsaved work.
QString FindUnsavedWork(const QStringList& paths)
{
    QString edited;
    const auto look = [&](IBrowser& browser) {
        auto* const viewer = dynamic_cast<IViewerHost*>(&browser);
        const DirEntryRefCountPtr shown = viewer ? viewer->GetFocusedEntry() : DirEntryRefCountPtr();
        const auto holdsIt = [&](const QString& path) { return orv::IsBelowFolder(shown->GetPath(), path); };
        if (shown && std::ranges::any_of(paths, holdsIt)) // this reason asks nobody
            viewer->SubMode().ConfirmLeave(
                LeaveReason::FileGone, [&](bool agrees) { edited = agrees ? edited : shown->GetDisplayName(); });
    };
    if (Application())
        Application()->GetModeRegistry().ForEachBrowser(look);
    return edited;
}

void TellOfUnsavedWork(QWidget* owner, const QString& name)
{
    MirellMessageBox(owner, Str(298, "A picture is still being edited or developed.") + u"\n\n"_s + name,
        MessageButtons::Ok, MessageIcon::Warning, {.title = Str(297, "Picture being edited")});
}

} // namespace

FileOperationOwner::FileOperationOwner(IBrowser& browser)
    : FileOperationOwner(
        browser.GetFrameWnd(), browser.GetFrameWnd()->StatusBar(), *browser.GetDataManager(), *browser.GetOptions())
{
    this->browser = &browser;
}

FileOperationOwner::FileOperationOwner(
    QWidget* widget, CMirellStatusBar* statusBar, CDataManager& data, orv::COptions& options)
    : widget(widget)
    , statusBar(statusBar)
    , data(data)
    , options(options)
{
}

CFileOperation::CFileOperation(const FileOperationOwner& owner, FileOpKind kind, const DirEntryRefCountPtr& folder)
    : QObject(owner.widget)
    , m_owner(owner)
    , m_dataManager(owner.data)
    , m_kind(kind)
    , m_request(kind)
    , m_choice(IFileList::GetChoiceIn(owner.browser))
    , m_progress(new CMirellStatusBarAnimation(owner.statusBar, [this] { m_threads.QuitAll(false); }))
{
    s_atWork.push_back(this);
    const auto options = owner.options.Get<orv::CFileOperationOptions>();
    m_request.targetFolder = folder;
    m_request.copyCatalogData = options->copyPreserveDBInfo;
    m_request.confirmReadOnly = options->confirmReadOnly;
    m_request.numberSeparator = options->renameSeparator.Get();
    m_showsPictures = owner.options.Get<orv::CMoveCopyOptions>()->moveCopyShowImages;
    if (const auto answer = GetCollideAnswer(owner.options); answer && kind != FileOpKind::Link)
        m_remembered[State::Exists] = *answer;
}

CFileOperation::~CFileOperation()
{
    m_port.Close();
    // However slow the disk is: the worker uses this object, and may be between a picture and its sidecar.
    while (!m_threads.QuitThread(m_worker, true)) { }
    if (m_progress)
        m_progress->End();
    std::erase(s_atWork, this);
}

// What people ask for

void CFileOperation::Transfer(
    IBrowser& browser, const QStringList& paths, const DirEntryRefCountPtr& folder, FileTransfer transfer)
{
    if (GoesOnline(browser, paths, folder, transfer))
        return;
    (new CFileOperation(browser, KindOf(transfer, folder), folder))->Start({}, paths);
}

void CFileOperation::TransferTo(
    IBrowser& browser, const CDirRefTable& entries, FileTransfer transfer, const QString& proposed)
{
    if (entries.IsEmpty())
        return;
    CMoveCopyExtractFilesToDlg dialog(browser, entries, transfer);
    if (!proposed.isEmpty())
        dialog.ProposeFolder(proposed);
    if (dialog.exec() != QDialog::Accepted)
        return;
    if (GoesOnline(browser, entries, dialog.GetFolder(), transfer))
        return;
    auto* operation = new CFileOperation(browser, KindOf(transfer, dialog.GetFolder()), dialog.GetFolder());
    operation->m_remembered.clear();
    if (const auto answer = dialog.GetCollideAnswer())
        operation->m_remembered[State::Exists] = *answer;
    operation->m_extracts = transfer == FileTransfer::Extract;
    operation->Start(entries);
}

void CFileOperation::Pack(IBrowser& browser, const CDirRefTable& entries, const DirEntryRefCountPtr& archive,
    bool withSubfolders, std::function<void(bool isPacked)> then)
{
    auto* operation = new CFileOperation(browser, FileOpKind::Copy, archive);
    operation->m_request.withSubfolders = withSubfolders;
    operation->m_then = [then = std::move(then)](FileOpResult result) { then(result == FileOpResult::Done); };
    operation->Start(entries);
}

void CFileOperation::Link(IBrowser& browser, const QStringList& paths, const DirEntryRefCountPtr& folder)
{
    (new CFileOperation(browser, FileOpKind::Link, folder))->Start({}, paths);
}

void CFileOperation::PasteClipboardFiles(IBrowser& browser, const DirEntryRefCountPtr& folder)
{
    const QMimeData* const data = QApplication::clipboard()->mimeData();
    if (!folder || !data)
        return;
    const QStringList paths = GetFilePaths(*data);
    if (paths.isEmpty())
        return PasteImage(browser, qvariant_cast<QImage>(data->imageData()), folder);
    const FileTransfer transfer = GetFileTransfer(*data);
    // After a refusal they can still be pasted elsewhere.
    const auto endCut = [transfer, paths] {
        if (transfer == FileTransfer::Move)
            CCutWatch::EndPaste(paths);
    };
    if (GoesOnline(browser, paths, folder, transfer, endCut))
        return;

    auto* operation = new CFileOperation(browser, KindOf(transfer, folder), folder);
    if (operation->m_kind == FileOpKind::Move)
        operation->m_then = [operation, endCut](FileOpResult result) {
            if (result == FileOpResult::Done || !operation->m_request.GetProcessed().IsEmpty())
                endCut();
        };
    operation->Start({}, paths);
}

void CFileOperation::Delete(
    const FileOperationOwner& owner, const CDirRefTable& entries, bool forEver, std::function<void()> ended)
{
    if (entries.IsEmpty())
        return ended();
    if (std::ranges::all_of(entries, [](const auto& entry) { return CPhotoDisc::IsPhotoDiscRoot(*entry); }))
        return RemoveDiscs(owner, entries, std::move(ended));
    const auto options = owner.options.Get<orv::CFileOperationOptions>();
    forEver |= !options->useRecycleBin || IsOnline(entries[0]->GetPath()); // there is no trash
    const QString what = entries.GetCount() > 1
        ? Str(122041, "Delete %1 items?").arg(FormatNumberForLocale(entries.GetCount()))
        : entries[0]->IsFolder() && !entries[0]->IsLink()
        ? Str(120118, "Delete the folder “%1” with all that is in it?").arg(entries[0]->GetDisplayName())
        : Str(122040, "Delete “%1”?").arg(entries[0]->GetDisplayName());
    // What can be brought back goes without a question while Ctrl is held.
    const bool asksFor = std::ranges::any_of(entries, [&](const DirEntryRefCountPtr& entry) {
        return entry->IsFolder() ? options->confirmDirectoryDelete.Get() : options->confirmDelete.Get();
    });
    if (forEver || (asksFor && !(QApplication::keyboardModifiers() & Qt::ControlModifier))) {
        const QString question = what + u' '
            + Str(forEver ? orv::TextId(122043, "This can't be undone.")
                          : orv::TextId(122042, "What you delete moves to the trash and can"));
        if (MirellMessageBox(owner.widget, question, MessageButtons::OkCancel,
                forEver ? MessageIcon::Warning : MessageIcon::Question,
                {.action = Str(forEver ? orv::TextId(122055, "Delete for ever") : orv::TextId(122044, "Delete")),
                    .defaultAnswer = forEver ? MessageAnswer::Cancel : MessageAnswer::Ok})
            != MessageAnswer::Ok)
            return ended();
    }
    auto* operation = new CFileOperation(owner, FileOpKind::Delete);
    operation->m_request.deleteForEver = forEver;
    operation->m_then = [ended = std::move(ended)](FileOpResult) { ended(); };
    operation->Start(entries);
}

// What was said about their pictures goes with them, and no trash keeps that.
void CFileOperation::RemoveDiscs(
    const FileOperationOwner& owner, const CDirRefTable& discs, std::function<void()> ended)
{
    const QString question = discs.GetCount() == 1
        ? Str(215035, "Remove “%1” from the catalog?").arg(discs[0]->GetDisplayName())
        : Str(18091, "Remove the selected discs from the catalog?");
    if (MirellMessageBox(owner.widget, question, MessageButtons::OkCancel, MessageIcon::Warning,
            {.action = Str(227734, "Remove"),
                .title = Str(18051, "Remove disc"),
                .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return ended();
    auto* operation = new CFileOperation(owner, FileOpKind::Delete);
    operation->m_request.deleteForEver = true;
    operation->m_then = [ended = std::move(ended)](FileOpResult) { ended(); };
    operation->Start(discs);
}

bool CFileOperation::Rename(const FileOperationOwner& owner, const DirEntryRefCountPtr& entry, const QString& name,
    std::function<void()> askAgain, std::function<void()> done)
{
    const QString newName = name.trimmed(), oldName = entry->GetName();
    if (newName == oldName)
        return true;
    if (!ValidateFileName(owner.widget, newName, oldName)
        || (!entry->IsFolder() && !ConfirmNewExtension(owner.widget, newName, oldName)))
        return AreDialogsDismissed(); // at the end of the program, nobody types another one

    auto* operation = new CFileOperation(owner, FileOpKind::Rename);
    operation->m_request.newName = operation->m_wantedName = newName;
    operation->m_then = [askAgain = std::move(askAgain), done = std::move(done)](FileOpResult result) {
        if (done && result == FileOpResult::Done)
            done();
        if (askAgain && (result == FileOpResult::NameTaken || result == FileOpResult::BadName))
            askAgain();
    };
    if (!orv::FindContainer(entry->GetPath())) // a large archive would be written anew
        operation->m_progress->HoldEnd();
    operation->Start(CDirRefTable({entry}));
    return true;
}

// The work

bool CFileOperation::TakesAnyOf(const CDirRefTable& entries)
{
    const auto isTaken = [](DirEntryRefCountPtr entry) {
        const auto takes = [&entry](const CFileOperation* one) { return one->m_taken.contains(entry->GetUniqueID()); };
        while (entry && std::ranges::none_of(s_atWork, takes))
            entry = entry->GetParent();
        return bool(entry);
    };
    return !s_atWork.empty() && std::ranges::any_of(entries, isTaken);
}

void CFileOperation::NoteTaken(const CDirRefTable& entries)
{
    if (m_kind == FileOpKind::Delete || m_kind == FileOpKind::Move)
        for (const DirEntryRefCountPtr& entry : entries)
            m_taken.insert(entry->GetUniqueID());
}

void CFileOperation::Start(const CDirRefTable& entries, const QStringList& paths)
{
    const bool hides = m_request.targetFolder && CPrivateFolderRoot::IsPrivate(*m_request.targetFolder);
    if (hides && m_kind == FileOpKind::Move) {
        QStringList leaving = paths;
        for (const DirEntryRefCountPtr& entry : entries)
            leaving.append(entry->GetPath());
        // At the end of the session it would be kept where the picture was, for everybody to read.
        if (const QString edited = FindUnsavedWork(leaving); !edited.isEmpty()) {
            TellOfUnsavedWork(m_owner.widget, edited);
            return Finish(FileOpResult::Cancelled);
        }
    }
    NoteTaken(entries);
    m_progress->SetProgress(DescribeWork());
    m_progress->AskBeforeClosing(DescribeWork(), [self = QPointer(this)] {
        if (self)
            self->m_threads.QuitAll(false);
    });
    m_lastProgress.start();
    CPrivateFolderRoot::Use use; // a window that closes now waits until all is there
    if (hides) {
        use = CPrivateFolderRoot::Get(m_dataManager)->BeginUse();
        // Somebody may have begun meanwhile. When the session ends, Edit keeps its work beside the picture: so the end
        // waits for pictures that are leaving, and where it was sooner, they stay.
        m_request.mayHide = [this, holdsEnd = false, rescuedBefore = s_rescuedPictures.size()](
                                const IDirEntry& entry) mutable -> orv::Result<> {
            const bool isAnswered = m_port.Ask([&] {
                holdsEnd = holdsEnd || !IsToldToEnd();
                if (!holdsEnd)
                    return;
                m_progress->HoldEnd();
                QString name = FindUnsavedWork({entry.GetPath()});
                for (const QString& picture : s_rescuedPictures.mid(rescuedBefore))
                    if (orv::IsBelowFolder(picture, entry.GetPath()))
                        name = orv::ToDisplayName(orv::GetFileNamePart(picture));
                if (!name.isEmpty()) {
                    m_edited = &entry;
                    m_nameOfEdited = name;
                }
            });
            if (!isAnswered || !holdsEnd)
                return orv::Failure("its window goes", ECANCELED);
            return m_edited == &entry ? orv::Result<>(orv::Failure("it has unsaved work")) : orv::Result<>();
        };
    }
    m_worker = m_threads.Start(u"File operation"_s, [this, port = m_port, entries, paths, use](auto& quit) {
        m_request.decide = [this, stop = quit.GetStopToken()](FileOpContext& context) { return Decide(context, stop); };
        port.Post([this, result = Run(entries, paths)] { Finish(result); });
    });
}

FileOpResult CFileOperation::Run(CDirRefTable entries, const QStringList& paths)
{
    for (const QString& path : paths)
        entries.Add(m_dataManager.GetEntryForPath(path));
    if (!paths.isEmpty()) // before any window hears of them
        m_port.Post([this, entries] { NoteTaken(entries); });
    if (m_extracts) {
        CDirRefTable held;
        QStringList problems;
        for (const DirEntryRefCountPtr& archive : entries)
            if (QString problem; !archive->EnumerateChildren(held, {}, &problem))
                problems += Str(227005, "“%1” can't be opened: %2.").arg(archive->GetDisplayName(), problem);
            else if (orv::CArchives::Get().IsDamaged(archive->GetPath())) // nobody should delete it now
                problems
                    += Str(227041, "“%1” is damaged. Only a part of it can be read.").arg(archive->GetDisplayName());
        if (!problems.isEmpty())
            m_port.Ask([&] { MirellMessageBox(m_owner.widget, problems.join(u'\n')); });
        entries = held;
    }
    m_request.AddEntries(entries);
    QStringList folders; // where they were
    CDirRefTable parents({m_request.targetFolder});
    for (const DirEntryRefCountPtr& entry : entries.Filter(&IDirEntry::IsFolder)) {
        folders.append(entry->GetPath());
        parents.MergeNew(CDirRefTable({GetShownParent(*entry)}));
    }

    const FileOpResult result = m_request.Run();
    if (m_kind == FileOpKind::Move && CPrivateFolderRoot::IsPrivate(*m_request.targetFolder))
        ForgetHidden();
    else if (m_kind == FileOpKind::Move || m_kind == FileOpKind::Rename)
        for (const QString& from : folders)
            FollowFolder(from,
                m_kind == FileOpKind::Rename
                    ? orv::PathCombine(orv::GetParentPath(from), m_request.newName)
                    : orv::PathCombine(m_request.targetFolder->GetPath(), orv::GetFileNamePart(from)));
    if (!folders.isEmpty())
        m_port.Post([parents] { CFolderTree::RefreshEverywhere(parents); });
    return result;
}

void CFileOperation::ForgetHidden() const
{
    QSet<QString> gone;
    for (const DirEntryRefCountPtr& entry : m_request.GetRemoved())
        gone.insert(entry->GetPath());
    const IsHidden isHidden = [gone](QString path) {
        path = orv::SetTrailingSlash(path, orv::Slash::Remove); // some lists tell folders by it
        while (!path.isEmpty() && !gone.contains(path))
            path = orv::GetParentPath(path);
        return !path.isEmpty();
    };
    if (const auto forgotten = CFavoritesTree::Forget(isHidden); !forgotten)
        qWarning("a favourite tells of the private folder: %s", forgotten.error().message.c_str());
    if (const auto forgotten = ForgetInSavedSearches(isHidden); !forgotten)
        qWarning("a saved search tells of the private folder: %s", forgotten.error().message.c_str());
    orv::ForgetInHistories(isHidden);
    for (const auto& forget : s_forgetters)
        forget(isHidden);
}

FileOpAnswer CFileOperation::Decide(FileOpContext& context, const std::stop_token& quit)
{
    if (quit.stop_requested() && (context.canCancel || context.state == State::Progress))
        return FileOpAnswer::Cancel;
    if (context.state == State::Progress) {
        ShowProgress(context);
        return FileOpAnswer::Continue;
    }
    if (context.state == State::Failed && context.entry.Get() == m_edited)
        return FileOpAnswer::Skip; // told at the end: nobody can save it while a question is open
    FileDecision decision;
    if (const auto known = m_remembered.find(context.state); known != m_remembered.end()) {
        decision.answer = known->second;
    } else if (context.state == State::NoTrash && context.entry->GetPath() == m_replacedForEver) {
        decision.answer = FileOpAnswer::Replace;
    } else {
        const FileQuestion question = MakeFileQuestion(context, m_kind, m_showsPictures, quit);
        m_port.Ask([&] { decision = AskFileQuestion(m_owner.widget, question); });
        if (question.saysThereIsNoTrash && decision.answer == FileOpAnswer::Replace)
            m_replacedForEver = context.targetPath;
    }
    if (decision.forAll)
        m_remembered[context.state] = decision.answer;
    return decision.answer;
}

void CFileOperation::ShowProgress(const FileOpContext& context)
{
    if (!m_lastProgress.hasExpired(50))
        return;
    m_lastProgress.restart();
    // The share of the current file counts, too: one film may take longer than a hundred pictures.
    const int share = context.bytesTotal > 0 ? static_cast<int>(context.bytesDone * 100 / context.bytesTotal) : 0;
    m_port.Post([this, index = context.index, count = context.count, share] {
        const QString what = count == 1
            ? DescribeWork()
            : Str(120108, "%1: %2 of %3")
                  .arg(DescribeWork(), FormatNumberForLocale(index + 1), FormatNumberForLocale(count));
        m_progress->SetProgress(what, index * 100 + share, count * 100);
    });
}

// The end

void CFileOperation::Finish(FileOpResult result)
{
    const bool wasSeen = m_progress->isVisible();
    m_progress->Stop();
    if (IFileList* list = m_owner.browser ? m_owner.browser->GetFileListController() : nullptr) {
        list->RedrawEntries(m_request.GetReplaced(), IFileList::Picture::Changed);
        CDirRefTable results = m_request.GetCreated();
        results.MergeNew(m_request.GetReplaced());
        list->SelectResults(results, m_choice);
    }
    if (result == FileOpResult::Done) {
        if (const QString outcome = DescribeOutcome(); !outcome.isEmpty())
            m_owner.statusBar->ShowNotice(outcome);
    } else if (result == FileOpResult::Cancelled) {
        if (wasSeen && !(m_request.GetCreated().IsEmpty() && m_request.GetProcessed().IsEmpty()))
            m_owner.statusBar->ShowNotice(Str(120114, "Cancelled. What was done until then stays done."));
    } else {
        const QString& error = m_request.GetError();
        MirellMessageBox(m_owner.widget,
            !error.isEmpty() ? error
                             : Str(result == FileOpResult::IntoItself
                                     ? orv::TextId(122058, "A folder can't be moved or copied into itself.")
                                     : orv::TextId(122059, "Not everything could be done.")));
    }
    if (m_edited)
        TellOfUnsavedWork(m_owner.widget, m_nameOfEdited);
    if (m_then)
        m_then(result);
    deleteLater();
}

QString CFileOperation::DescribeWork() const
{
    switch (m_kind) {
    case FileOpKind::Copy:
        return m_extracts ? Str(227023, "Extracting files") : Str(122030, "Copying files");
    case FileOpKind::Move:
        return Str(122031, "Moving files");
    case FileOpKind::Link:
        return Str(120015, "Making links");
    case FileOpKind::Delete:
        return Str(m_request.deleteForEver ? orv::TextId(122033, "Deleting files")
                                           : orv::TextId(122032, "Moving files to the trash"));
    case FileOpKind::Rename:
        break;
    }
    return Str(122034, "Renaming");
}

// What the list doesn't show by itself.
QString CFileOperation::DescribeOutcome() const
{
    const CDirRefTable &done = m_request.GetProcessed(), &skipped = m_request.GetSkipped();
    if (m_request.newName != m_wantedName)
        return Str(120113, "The name was taken, so the file is now").arg(orv::ToDisplayName(m_request.newName));
    if ((m_kind != FileOpKind::Copy && m_kind != FileOpKind::Move)
        || (skipped.IsEmpty() && (done.IsEmpty() || m_request.targetFolder == m_owner.browser->GetSingleFolder())))
        return {};
    const bool copies = m_kind == FileOpKind::Copy;
    const QString folder = m_request.targetFolder->GetDisplayName();
    const QString arrived = done.IsEmpty() ? Str(copies ? orv::TextId(120164, "Nothing was copied to “%1”.")
                                                        : orv::TextId(120165, "Nothing was moved to “%1”."))
                                                 .arg(folder)
        : done.GetCount() == 1
        ? Str(copies ? orv::TextId(120109, "“%1” was copied to “%2”.") : orv::TextId(120111, "“%1” was moved to “%2”."))
              .arg(done[0]->GetDisplayName(), folder)
        : Str(copies ? orv::TextId(120110, "%1 items were copied to “%2”.")
                     : orv::TextId(120112, "%1 items were moved to “%2”."))
              .arg(FormatNumberForLocale(done.GetCount()), folder);
    if (skipped.IsEmpty())
        return arrived;
    return arrived + u' '
        + (skipped.GetCount() == 1 ? Str(120166, "Left out: “%1”.").arg(skipped[0]->GetDisplayName())
                                   : Str(120167, "Left out: %1 items.").arg(FormatNumberForLocale(skipped.GetCount())));
}
