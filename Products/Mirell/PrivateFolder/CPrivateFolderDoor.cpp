#include "Products/Mirell/PrivateFolder/CPrivateFolderDoor.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Interfaces/CDBMaintenanceInterface.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/OldSettings.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/PrivateFolder/PrivateFolderDialogs.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <QDeadlineTimer>
#include <QScopeGuard>

#include <cerrno>
#include <cstring>
#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using orv::Str;

namespace {

// False: the person won't wait.
bool AwaitUse(const CPrivateFolderRoot& root, const MP_Callbacks& progress)
{
    while (root.IsInUse() && !progress.IsCancelled())
        std::this_thread::sleep_for(20ms);
    return !root.IsInUse();
}

} // namespace

CPrivateFolderDoor::CPrivateFolderDoor(IBrowser& browser, std::function<void()> whenOpened)
    : m_browser(browser)
    , m_whenOpened(std::move(whenOpened))
{
}

CPrivateFolderRoot& CPrivateFolderDoor::Root() const
{
    return *CPrivateFolderRoot::Get(*m_browser.GetDataManager());
}

DirEntryRefCountPtr CPrivateFolderDoor::RootEntry() const
{
    return m_browser.GetDataManager()->GetSpecialEntry(EntryKind::PrivateFolderRoot);
}

void CPrivateFolderDoor::RunWaiting(const std::function<void()>& work) const
{
    CMirellMarqueeProgressDialog::Run(m_browser.GetFrameWnd(),
        {.title = Str(227201, "Private folder"),
            .text = Str(227201, "Private folder"),
            .work =
                [&](MP_Callbacks&) {
                    work();
                    return true;
                },
            .canCancel = false});
}

bool CPrivateFolderDoor::Open()
{
    while (!Root().IsUnlocked()) {
        CPrivateFolderPasswordDlg dialog(m_browser.GetFrameWnd());
        if (dialog.exec() != QDialog::Accepted)
            return false;
        if (dialog.WantsNewOne())
            return Create();
        bool isFound = false;
        RunWaiting([&, password = dialog.GetPassword()] { isFound = Root().FindStorageFolder(password); });
        if (!isFound
            && MirellMessageBox(m_browser.GetFrameWnd(), Str(18295, "No private folder has this password. Try again?"),
                   MessageButtons::OkCancel, MessageIcon::Warning,
                   {.action = Str(21992, "Try again"), .title = Str(18296, "Private folder")})
                != MessageAnswer::Ok)
            return false;
    }
    m_whenOpened();
    return true;
}

bool CPrivateFolderDoor::Create()
{
    for (;;) {
        CCreatePrivateFolderDlg dialog(m_browser.GetFrameWnd());
        if (dialog.exec() != QDialog::Accepted)
            return false;
        orv::Result<> made;
        RunWaiting([&, password = dialog.GetPassword()] { made = Root().CreateStorageFolder(password); });
        if (made)
            break;
        const orv::Error& error = made.error();
        MirellMessageBox(m_browser.GetFrameWnd(),
            error.code == EEXIST ? Str(18290, "There is already a private folder with this")
                                 : Str(227215, "The private folder can't be made. The system")
                                       .arg(error.code > 0 ? QString::fromLocal8Bit(std::strerror(error.code))
                                                           : QString::fromStdString(error.message)),
            MessageButtons::Ok, MessageIcon::Warning, {.title = Str(18291, "Private folder")});
        if (error.code != EEXIST)
            return false;
    }
    m_whenOpened();
    return true;
}

void CPrivateFolderDoor::MoveIn(const CDirRefTable& entries)
{
    if (entries.IsEmpty() || !CPrivateFolderRoot::IsAllowed())
        return;
    {
        const auto options = m_browser.GetOptions()->Get<orv::CFileOperationOptions>();
        MessageAnswer remembered = MessageAnswer::None;
        if (options->showMoveToPrivateFolderWarning
            && MirellMessageBox(m_browser.GetFrameWnd(),
                   Str(12240, "Files in the private folder can only be seen with"), MessageButtons::OkCancel,
                   MessageIcon::Warning,
                   {.action = Str(227216, "Move"),
                       .title = Str(12242, "Private folder"),
                       .checkText = Str(165, "Don't ask again"),
                       .remembered = &remembered})
                != MessageAnswer::Ok)
            return;
        if (remembered != MessageAnswer::None)
            options.Lock()->showMoveToPrivateFolderWarning = false;
    }
    if (!Open())
        return;
    // The pictures on a card or disc aren't ours to delete.
    CModeFrameWnd* const frame = m_browser.GetFrameWnd();
    const CPrivateFolderRoot::Use use = Root().BeginUse();
    const auto look = [&browser = m_browser, port = frame->Port(), root = RootEntry(), entries, use](auto&) {
        QStringList paths;
        bool isOnCard = false;
        for (const DirEntryRefCountPtr& entry : entries) {
            const auto volume = orv::FindVolume(entry->GetPath());
            const orv::VolumeType type = volume ? volume->type : orv::VolumeType::Local;
            isOnCard |= type == orv::VolumeType::Removable || type == orv::VolumeType::Optical;
            paths.append(entry->GetPath());
        }
        port.Post([=, &browser, use = use] {
            CFileOperation::Transfer(browser, paths, root, isOnCard ? FileTransfer::Copy : FileTransfer::Move);
        });
    };
    frame->Workers().Start(u"Look for cards"_s, look);
}

bool CPrivateFolderDoor::AwaitOperations() const
{
    return CMirellMarqueeProgressDialog::Run(m_browser.GetFrameWnd(),
               {.title = Str(227201, "Private folder"),
                   .text = Str(122031, "Moving files"),
                   .work = [&](MP_Callbacks& progress) { return AwaitUse(Root(), progress); }})
        == ORV_ProgressMarqueeResult::Succeeded;
}

bool CPrivateFolderDoor::LeavesTraces() const
{
    return CPrivateFolderRoot::HasTraces() || Root().IsInUse();
}

// Deleted records are only marked as such, and small pictures stay where they were, until the catalog is made anew.
// Remembered in the settings: a killed program does it the next time.
void CPrivateFolderDoor::WipeTraces() const
{
    CDatabaseAccess* const database = m_browser.GetDataManager()->GetDatabase();
    if (!database || !LeavesTraces())
        return;
    Services().SetPaused(true);
    const auto goOn = qScopeGuard([] { Services().SetPaused(false); });
    const auto wipe = [&](MP_Callbacks& progress) {
        progress.SetNoted();
        using Request = CDatabaseRequestManager;
        // The end of the session cancels this, too. It gets a moment all the same: until the next start, which goes on
        // with what is left, everybody could read the names.
        QDeadlineTimer end(QDeadlineTimer::Forever);
        const Request::Report report = [&](const QString&, int percent) {
            progress.SetPos(percent, 100);
            if (progress.IsCancelled() && end.isForever())
                end.setRemainingTime(AreDialogsDismissed() ? 10s : 0s);
            return !end.hasExpired();
        };
        // What is just being moved would leave new ones.
        if (AwaitUse(Root(), progress) && CPrivateFolderRoot::HasTraces()
            && database->Do(Request::OptimizeWordTable, report)
            && database->Do(Request::OptimizeDB, OptimizeFlag::Pack | OptimizeFlag::Compact, report)) {
            orv::WipeOldSettings(); // they told where one was
            CPrivateFolderRoot::SetHasTraces(false);
        }
        return true;
    };
    CMirellMarqueeProgressDialog::Run(m_browser.GetFrameWnd(),
        {.title = Str(227201, "Private folder"),
            .text = Str(227218, "The catalog forgets what is private now…"),
            .work = wipe});
}
