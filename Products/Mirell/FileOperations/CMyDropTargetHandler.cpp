#include "Products/Mirell/FileOperations/CMyDropTargetHandler.h"

#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/Manage/IBrowser.h"

#include <QMenu>
#include <QMimeData>

namespace {

constexpr QLatin1StringView s_asks{"application/x-mirell-ask-on-drop"};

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
    if (data.hasFormat(s_asks))
        OnDropEx(browser, data, folder);
    else if (effect == Qt::LinkAction)
        CFileOperation::Link(browser, GetFilePaths(data), folder);
    else if (effect != Qt::IgnoreAction)
        CFileOperation::Paste(
            browser, data, folder, effect == Qt::MoveAction ? FileTransfer::Move : FileTransfer::Copy);
}

void CMyDropTargetHandler::AskOnDrop(QMimeData& data)
{
    data.setData(s_asks, "1");
}

void CMyDropTargetHandler::OnDropEx(IBrowser& browser, const QMimeData& data, const DirEntryRefCountPtr& folder)
{
    constexpr Qt::DropActions offered = Qt::CopyAction | Qt::MoveAction | Qt::LinkAction;
    // The menu opens when the drag has ended, and its data with it.
    const auto kept = std::make_shared<QMimeData>();
    kept->setUrls(data.urls());
    const Qt::DropActions allowed = GetAllowedEffects(GetFilePaths(data), folder->GetPath(), offered);
    const Qt::DropAction usual = ChooseEffect(data, folder->GetPath(), offered, Qt::NoModifier);

    auto* menu = new QMenu(browser.GetFrameWnd());
    menu->setAttribute(Qt::WA_DeleteOnClose);
    constexpr std::pair<int, Qt::DropAction> choices[]
        = {{2127, Qt::MoveAction}, {2128, Qt::CopyAction}, {2129, Qt::LinkAction}};
    for (const auto& [command, effect] : choices) {
        if (!(allowed & effect))
            continue;
        QAction* choice = menu->addAction(CommandName(command, NameStyle::Mnemonic), menu,
            [&browser, kept, folder, effect = effect] { OnDrop(browser, *kept, folder, effect); });
        if (effect == usual)
            menu->setDefaultAction(choice);
    }
    menu->addSeparator();
    menu->addAction(CommandName(2130, NameStyle::Mnemonic));
    QMetaObject::invokeMethod(
        menu, [menu, at = QCursor::pos()] { menu->popup(at); }, Qt::QueuedConnection);
}
