#include "Products/Mirell/FileOperations/CMyDropTargetHandler.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/Manage/IBrowser.h"

#include <QMimeData>

namespace {

bool IsOnVolumeOf(const QStringList& paths, const QString& folder)
{
    const QString volume = orv::FindMountPoint(folder);
    QString known; // most files of a drag lie in one folder
    return std::ranges::all_of(paths, [&](const QString& path) {
        const QString parent = orv::GetParentPath(path);
        return std::exchange(known, parent) == parent || orv::FindMountPoint(parent) == volume;
    });
}

} // namespace

Qt::DropActions CMyDropTargetHandler::GetAllowedEffects(
    const QStringList& paths, const QString& folder, Qt::DropActions offered)
{
    Qt::DropActions allowed = offered & (Qt::CopyAction | Qt::MoveAction | Qt::LinkAction);
    for (const QString& path : paths) {
        if (path == folder || orv::GetParentPath(path) == folder)
            return {};
        if (orv::IsBelowFolder(folder, path))
            allowed &= Qt::LinkAction;
    }
    return allowed;
}

Qt::DropAction CMyDropTargetHandler::ChooseEffect(
    const QMimeData& data, const QString& folder, Qt::DropActions offered, Qt::KeyboardModifiers keys)
{
    const QStringList paths = GetFilePaths(data);
    if (paths.isEmpty())
        return data.hasImage() && offered & Qt::CopyAction ? Qt::CopyAction : Qt::IgnoreAction;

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
    if (effect == Qt::LinkAction)
        CreateLinks(browser, GetFilePaths(data), folder);
    else if (effect != Qt::IgnoreAction)
        CFileOperation::Paste(
            browser, data, folder, effect == Qt::MoveAction ? FileTransfer::Move : FileTransfer::Copy);
}

void CreateLinks(IBrowser& browser, const QStringList& paths, const DirEntryRefCountPtr& folder)
{
    CModeFrameWnd* const frame = browser.GetFrameWnd();
    frame->Workers().Start(QStringLiteral("Make links"), [frame, port = frame->Port(), paths, folder](auto& quit) {
        CDirRefTable links;
        for (const QString& path : paths) {
            const QString link
                = orv::MakeUniqueFileName(orv::PathCombine(folder->GetPath(), orv::GetFileNamePart(path)), u' ');
            if (quit.IsQuitRequested())
                break;
            if (!orv::CreateLink(path, link)) {
                port.Post([frame, folder] { MirellMessageBox(frame, orv::Str(120015).arg(folder->GetDisplayName())); });
                break;
            }
            links.Add(folder->GetDataManager()->GetEntryForPath(link));
        }
        if (const auto& tell = BrowseHost().OnDirEntriesAdded)
            tell(links);
    });
}
