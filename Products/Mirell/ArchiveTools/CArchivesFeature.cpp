// CArchivesFeature: what the Manage window does with archives beyond showing them as folders: it asks for their
// passwords, extracts them and makes new ones.
#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CArchiveFolder.h"
#include "Common/DesktopParts/KeysAhead.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/ArchiveTools/CArcPasswordDlg.h"
#include "Products/Mirell/ArchiveTools/CCreateArchiveDlg.h"
#include "Products/Mirell/ArchiveTools/Commands.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QApplication>
#include <QTimer>

#include <atomic>
#include <cerrno>
#include <cstring>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using orv::Str;

namespace {

class CArchivesFeature final : public IManageFeature {
public:
    explicit CArchivesFeature(IManageHost& host)
        : m_host(host)
    {
        On(
            Cmd::ExtractArchives, [this] { Extract(); },
            [&host](CmdUI& ui) { ui.enabled = host.GetSelectionProperties(EntrySource::ItemSelection).allArchives; });
        On(
            Cmd::CreateArchive, [this] { Create(); },
            [&host](CmdUI& ui) {
                const CSelectionProperties selection = host.GetSelectionProperties(EntrySource::Selection);
                ui.enabled = selection.count > 0 && selection.allExist && !selection.hasRoots;
            });
        connect(host.GetViewFilter(), &CViewFilter::StateChanged, this, [this] { LookForSecrets(); });
        const auto lookAgain = [this] {
            m_folder = DirEntryRefCountPtr();
            LookForSecrets();
        };
        // Whoever cancelled may know the password now, and another archive may have taken its place.
        connect(&host.GetFileList(), &IFileList::Refreshed, this, lookAgain);
        connect(&host.GetFileList(), &IFileList::ThumbnailsLoaded, this, [this, lookAgain] {
            if (std::exchange(m_hasOpened, false)) // some of them may need another password
                lookAgain();
        });
        connect(&host.GetFileList(), &IFileList::SelectionChanged, this, [this] { ListAhead(); });
    }
    ~CArchivesFeature() override { m_port.Close(); }

private:
    // Whoever chooses an archive mostly opens it: at the second click of a double click its names are known.
    void ListAhead()
    {
        const CDirRefTable& selection = m_host.GetFileList().GetSelection();
        if (selection.GetCount() != 1 || !selection[0]->IsArchive())
            return;
        const QString path = selection[0]->GetPath();
        if (!orv::CArchives::CanWriteFormat(path)) // others are read to their end for it
            return;
        if (m_isListing->exchange(true)) // an arrow key that is held passes by hundreds, and their drive may be slow
            return;
        m_threads.Start(u"List an archive"_s, [path, isListing = m_isListing](auto&) {
            static_cast<void>(orv::CArchives::Get().List(path));
            *isListing = false;
        });
    }

    // Names can be seen without the password, pictures can't.
    void LookForSecrets()
    {
        const DirEntryRefCountPtr folder = m_host.GetSingleFolder();
        if (!folder || folder == std::exchange(m_folder, folder))
            return;
        m_threads.Start(u"Look for secrets"_s, [this, port = m_port, folder, look = ++m_looks](auto& quit) {
            const QString archive
                = folder->GetFolderKind() == FolderKind::Archive ? GetArchivePath(*folder) : QString();
            if (!archive.isEmpty() && orv::CArchives::Get().NeedsPassword(archive) && !quit.IsQuitRequested())
                port.Post([this, folder, archive, secret = orv::CArchives::Get().GetNameOfSecret(archive), look] {
                    if (look == m_looks) // else it would be asked for twice
                        AskForPassword(folder, archive, secret);
                });
            if (!archive.isEmpty() && orv::CArchives::Get().IsDamaged(archive) && !quit.IsQuitRequested())
                port.Post([this, name = orv::ToDisplayName(orv::GetFileNamePart(archive))] {
                    m_host.GetFrameWnd()->StatusBar()->ShowNotice(
                        Str(227041, "“%1” is damaged. Only a part of it can be read.").arg(name));
                });
        });
    }

    void AskForPassword(const DirEntryRefCountPtr& folder, const QString& archive, const QString& secret)
    {
        if (folder != m_host.GetSingleFolder())
            return;
        if (QApplication::activeModalWidget() || QApplication::activePopupWidget()) // they type something else there
            QTimer::singleShot(300ms, this, [=, this] { AskForPassword(folder, archive, secret); });
        else if (AskForArchivePassword(m_host.GetFrameWnd(), archive, secret)) {
            m_hasOpened = true;
            BroadcastDirEntriesReplaced(m_host.GetEntries(EntrySource::Listing)); // they can be seen from now on
            m_host.Refresh();
        }
    }

    void Extract()
    {
        const CDirRefTable archives = m_host.GetEntries(EntrySource::ItemSelection);
        m_threads.Start(u"Look for secrets"_s, [this, port = m_port, archives](auto&) {
            std::vector<std::pair<QString, QString>> secrets;
            for (const DirEntryRefCountPtr& entry : archives)
                if (const QString path = entry->GetPath(); orv::CArchives::Get().NeedsPassword(path))
                    secrets.emplace_back(path, orv::CArchives::Get().GetNameOfSecret(path));
            port.Post([this, archives, secrets] {
                for (const auto& [archive, secret] : secrets)
                    if (!AskForArchivePassword(m_host.GetFrameWnd(), archive, secret))
                        return;
                CFileOperation::TransferTo(m_host, archives, FileTransfer::Extract);
            });
        });
    }

    // Beside what goes into it, if that is a place to write. On a worker.
    static QString ProposePath(const CDirRefTable& entries)
    {
        const DirEntryRefCountPtr parent = entries[0]->GetParent();
        const bool isOnDisk = parent && parent->GetFolderKind() == FolderKind::FileSystem && parent->CanCreateFiles();
        const QString folder = isOnDisk ? parent->GetPath() : orv::GetKnownFolder(orv::KnownFolder::Pictures);
        const DirEntryRefCountPtr named = entries.GetCount() == 1 ? entries[0] : parent;
        const QString name = !named ? QString()
            : named->IsFolder()     ? named->GetName() // "2024.05.12 Rome" has no extension
                                    : orv::ReplaceFileExtension(named->GetName(), {});
        return orv::MakeUniqueFileName(
            orv::PathCombine(folder, (name.isEmpty() ? Str(227035, "Archive") : name) + u".zip"_s));
    }

    void Create()
    {
        const CDirRefTable entries = m_host.GetEntries(EntrySource::Selection);
        if (entries.IsEmpty())
            return;
        orv::HoldKeysForDialog();
        m_threads.Start(u"Name an archive"_s, [this, port = m_port, entries](auto&) {
            const bool hasFolders = std::ranges::any_of(entries, [](const auto& entry) { return entry->IsFolder(); });
            port.Post([=, this, path = ProposePath(entries)] { AskAndCreate(entries, path, hasFolders); });
        });
    }

    void AskAndCreate(const CDirRefTable& entries, const QString& proposed, bool hasFolders)
    {
        CCreateArchiveDlg dialog(m_host.GetFrameWnd(), proposed, hasFolders);
        if (dialog.exec() != QDialog::Accepted)
            return;
        const auto begin = [=, this, path = dialog.GetPath(), password = dialog.GetPassword(),
                               withSubfolders = dialog.WithSubfolders()](const orv::Result<>& made) {
            if (!made)
                MirellMessageBox(m_host.GetFrameWnd(), Explain(made.error(), path));
            if (!made && made.error().code == EEXIST)
                AskAndCreate(entries, path, hasFolders);
            if (made)
                Fill(entries, path, withSubfolders);
        };
        m_threads.Start(u"Make an archive"_s,
            [port = m_port, begin, path = dialog.GetPath(), password = dialog.GetPassword()](auto&) {
                const orv::Result<> made = orv::CArchives::Get().Create(path, {}, password);
                if (made && !password.isEmpty())
                    static_cast<void>(orv::CArchives::Get().SetPassword(path, password)); // nothing in it objects yet
                port.Post([begin, made] { begin(made); });
            });
    }

    static QString Explain(const orv::Error& error, const QString& path)
    {
        if (error.code == EEXIST)
            return Str(227032, "There is already a file “%1”. Choose another name.")
                .arg(orv::ToDisplayName(orv::GetFileNamePart(path)));
        return Str(227033, "The archive can't be made. The system says: %1.")
            .arg(error.code > 0 ? QString::fromLocal8Bit(std::strerror(error.code))
                                : QString::fromStdString(error.message));
    }

    void Fill(const CDirRefTable& entries, const QString& path, bool withSubfolders)
    {
        const DirEntryRefCountPtr archive = m_host.GetDataManager()->GetEntryForPath(path);
        const uint64_t choice = IFileList::GetChoiceIn(&m_host);
        CFileOperation::Pack(m_host, entries, archive, withSubfolders, [this, archive, choice](bool) {
            m_threads.Start(u"Look into a new archive"_s, [this, port = m_port, archive, choice](auto&) {
                const auto held = orv::CArchives::Get().List(archive->GetPath());
                if (held && held->empty()) // stopped, or all was skipped
                    static_cast<void>(orv::DeleteFile(archive->GetPath()));
                else
                    port.Post([this, archive, choice] {
                        m_host.BroadcastFileChanges({.added = CDirRefTable({archive})}, choice);
                    });
            });
        });
    }

    IManageHost& m_host;
    DirEntryRefCountPtr m_folder; // that was looked at
    int m_looks = 0;
    bool m_hasOpened = false; // the last question was answered, and its pictures haven't been seen yet
    const std::shared_ptr<std::atomic<bool>> m_isListing = std::make_shared<std::atomic<bool>>(false);
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};

} // namespace

void JoinArchiveTools()
{
    AddManageFeature<CArchivesFeature>();
}
