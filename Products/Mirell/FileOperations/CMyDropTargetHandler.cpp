#include "Products/Mirell/FileOperations/CMyDropTargetHandler.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/PImage/CPictureMimeData.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/ClipboardImage.h"
#include "Products/Mirell/FileOperations/Commands.h"
#include "Products/Mirell/Places/CFavoritesTree.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QMenu>
#include <QMimeData>

namespace {

constexpr QLatin1StringView s_asks{"application/x-mirell-ask-on-drop"};

bool AskDisksWhetherOnVolumeOf(const QStringList& paths, const QString& folder)
{
    const orv::IContainedFiles *const there = orv::FindContainer(folder),
                                      *const here = orv::FindContainer(orv::GetParentPath(paths.front()));
    if (there || here)
        return there == here && there->IsFar(); // an archive is a place of its own; an online storage is one place
    const QString volume = orv::FindMountPoint(folder);
    QString known; // most files of a drag lie in one folder
    return std::ranges::all_of(paths, [&](const QString& path) {
        const QString parent = orv::GetParentPath(path);
        return std::exchange(known, parent) == parent || orv::FindMountPoint(parent) == volume;
    });
}

// Links lead to other volumes, so the disks are asked; a share that sleeps counts as another one until it answers.
bool IsOnVolumeOf(const QStringList& paths, const QString& folder)
{
    static QStringList s_paths;
    static QString s_folder;
    static std::shared_future<bool> s_answer;
    if (folder != s_folder || paths != s_paths) {
        const auto ask = std::make_shared<std::packaged_task<bool()>>(
            [paths = s_paths = paths, folder = s_folder = folder] { return AskDisksWhetherOnVolumeOf(paths, folder); });
        s_answer = ask->get_future();
        orv::ThreadLib::Resume(orv::ThreadLib::Create([ask] { (*ask)(); }, QStringLiteral("Find the volume")));
    }
    return s_answer.wait_for(std::chrono::milliseconds(30)) == std::future_status::ready && s_answer.get();
}

bool ConfirmMove(IBrowser& browser, const QStringList& paths, const DirEntryRefCountPtr& folder)
{
    const QString question = paths.size() == 1
        ? orv::Str(222227, "Move “%1” to “%2”?").arg(orv::GetFileNamePart(paths.front()), folder->GetDisplayName())
        : orv::Str(222228, "Move %1 items to “%2”?").arg(QLocale().toString(paths.size()), folder->GetDisplayName());
    return MirellMessageBox(browser.GetFrameWnd(), question, MessageButtons::OkCancel, MessageIcon::Question,
               {.action = orv::Str(222229, "Move")})
        == MessageAnswer::Ok;
}

// Whether there is a folder among them, the disk of another program's files may take long to tell.
void MoveUnlessRefused(IBrowser& browser, const QStringList& paths, const DirEntryRefCountPtr& folder)
{
    const auto look = [=, &browser, data = browser.GetDataManager(), port = browser.GetFrameWnd()->Port()](auto&) {
        const bool asks
            = std::ranges::any_of(paths, [&](const QString& path) { return data->GetEntryForPath(path)->IsFolder(); });
        port.Post([=, &browser] {
            if (!asks || ConfirmMove(browser, paths, folder))
                CFileOperation::Transfer(browser, paths, folder, FileTransfer::Move);
        });
    };
    browser.GetFrameWnd()->Workers().Start(QStringLiteral("Look for dropped folders"), look);
}

void DropFiles(IBrowser& browser, const QStringList& paths, const DirEntryRefCountPtr& folder, Qt::DropAction effect)
{
    if (effect == Qt::LinkAction)
        CFileOperation::Link(browser, paths, folder);
    else if (effect != Qt::IgnoreAction)
        CFileOperation::Transfer(
            browser, paths, folder, effect == Qt::MoveAction ? FileTransfer::Move : FileTransfer::Copy);
}

} // namespace

Qt::DropActions CMyDropTargetHandler::GetAllowedEffects(
    const QStringList& paths, const QString& folder, Qt::DropActions offered)
{
    Qt::DropActions allowed = offered & (Qt::CopyAction | Qt::MoveAction | Qt::LinkAction);
    if (CFavoritesTree::IsGroup(folder))
        allowed &= Qt::LinkAction;
    // For each move of the pointer and each of a hundred thousand paths: no text is made here.
    const QString inside = orv::SetTrailingSlash(folder, orv::Slash::Add);
    for (const QString& path : paths) {
        if (path == folder || (path.startsWith(inside) && path.indexOf(u'/', inside.size()) < 0))
            return {};
        if (folder.startsWith(path) && orv::IsBelowFolder(folder, path))
            allowed &= Qt::LinkAction;
    }
    return allowed;
}

Qt::DropAction CMyDropTargetHandler::ChooseEffect(
    const QMimeData& data, const QString& folder, Qt::DropActions offered, Qt::KeyboardModifiers keys)
{
    const QStringList paths = GetFilePaths(data);
    if (paths.isEmpty())
        return orv::HasPicture(data) && offered & Qt::CopyAction ? Qt::CopyAction : Qt::IgnoreAction;

    const bool control = keys & Qt::ControlModifier, shift = keys & Qt::ShiftModifier;
    const Qt::DropAction wanted = control && shift ? Qt::LinkAction
        : control                                  ? Qt::CopyAction
        : shift                                    ? Qt::MoveAction
        : keys & Qt::AltModifier                   ? Qt::LinkAction
        : IsOnVolumeOf(paths, folder)              ? Qt::MoveAction
                                                   : Qt::CopyAction;
    const Qt::DropActions allowed = GetAllowedEffects(paths, folder, offered);
    for (const Qt::DropAction effect : {wanted, Qt::CopyAction, Qt::MoveAction, Qt::LinkAction})
        if (allowed & effect)
            return effect;
    return Qt::IgnoreAction;
}

void CMyDropTargetHandler::OnDrop(
    IBrowser& browser, const QMimeData& data, const DirEntryRefCountPtr& folder, Qt::DropAction effect)
{
    browser.GetFrameWnd()->activateWindow(); // questions may follow
    if (data.hasFormat(s_asks))
        return OnDropEx(browser, data, folder);
    const QStringList paths = GetFilePaths(data);
    if (paths.isEmpty() && effect != Qt::IgnoreAction)
        PasteImage(browser, qvariant_cast<QImage>(data.imageData()), folder);
    else if (effect == Qt::MoveAction && browser.GetOptions()->Get<orv::CFolderTreeOptions>()->folderTreeConfirmMove)
        MoveUnlessRefused(browser, paths, folder);
    else
        DropFiles(browser, paths, folder, effect);
}

void CMyDropTargetHandler::AskOnDrop(QMimeData& data)
{
    data.setData(s_asks, "1");
}

void CMyDropTargetHandler::OnDropEx(IBrowser& browser, const QMimeData& data, const DirEntryRefCountPtr& folder)
{
    constexpr Qt::DropActions offered = Qt::CopyAction | Qt::MoveAction | Qt::LinkAction;
    // The menu opens when the drag has ended, and its data with it.
    const QStringList paths = GetFilePaths(data);
    const Qt::DropActions allowed = GetAllowedEffects(paths, folder->GetPath(), offered);
    const Qt::DropAction usual = ChooseEffect(data, folder->GetPath(), offered, Qt::NoModifier);

    auto* menu = new QMenu(browser.GetFrameWnd());
    menu->setAttribute(Qt::WA_DeleteOnClose);
    constexpr std::pair<int, Qt::DropAction> choices[]
        = {{Cmd::DropMove, Qt::MoveAction}, {Cmd::DropCopy, Qt::CopyAction}, {Cmd::DropLink, Qt::LinkAction}};
    for (const auto& [command, effect] : choices) {
        if (!(allowed & effect))
            continue;
        QAction* choice = menu->addAction(CommandName(command, NameStyle::Mnemonic), menu,
            [&browser, paths, folder, effect = effect] { DropFiles(browser, paths, folder, effect); });
        if (effect == usual)
            menu->setDefaultAction(choice);
    }
    menu->addSeparator();
    menu->addAction(CommandName(Cmd::DropCancel, NameStyle::Mnemonic));
    QMetaObject::invokeMethod(
        menu, [menu, at = QCursor::pos()] { menu->popup(at); }, Qt::QueuedConnection);
}
