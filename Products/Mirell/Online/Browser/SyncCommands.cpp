#include "Products/Mirell/Online/Browser/SyncCommands.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Browser/COnlineSyncFolderDlg.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"

using orv::Str;

namespace {

bool Start(QWidget* owner, COnlineModel& model, const std::vector<int>& ids)
{
    const bool isStarted = model.StartSync(ids);
    if (!isStarted)
        MirellMessageBox(owner, Str(318, "The synchronisation couldn't be started. Wait until the uploads in these"));
    return isStarted;
}

} // namespace

bool EditOrAddSyncPair(QWidget* owner, COnlineModel& model, int id, const QString& localPath, const QString& onlinePath)
{
    COnlineSyncList& pairs = model.GetSyncList();
    const COnlineSyncFolderRec pair
        = id ? pairs.Get(id) : COnlineSyncFolderRec{.localPath = localPath, .onlinePath = onlinePath};
    COnlineSyncFolderDlg dialog(owner, model, pair, id == 0);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    if (const int other = pairs.FindByLocalPath(dialog.GetPair().localPath); other && other != id) {
        MirellMessageBox(owner, Str(339, "This folder is already synchronised. Choose another folder."));
        return false;
    }
    if (id)
        pairs.Update(id, dialog.GetPair());
    const int added = id ? 0 : pairs.Add(dialog.GetPair());
    model.SaveSyncList();
    if (added && dialog.SynchronisesNow())
        SynchronizePair(owner, model, added);
    return true;
}

void SyncLocalFolder(QWidget* owner, COnlineModel& model, const QString& path)
{
    if (!MaySynchronise(owner, path))
        return;
    EditOrAddSyncPair(owner, model, model.GetSyncList().FindByLocalPath(path), path);
}

void SyncOnlineFolder(QWidget* owner, COnlineModel& model, const QString& path)
{
    EditOrAddSyncPair(owner, model, model.GetSyncList().FindByOnlinePath(path), {}, path);
}

void RemoveSyncPair(QWidget* owner, COnlineModel& model, int id)
{
    if (!id
        || MirellMessageBox(owner, Str(22256, "Stop synchronising this folder? The files stay on this computer"),
               MessageButtons::OkCancel, MessageIcon::Question,
               {.action = Str(295610, "Stop synchronising"), .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
        return;
    model.GetSyncList().Remove(id);
    model.SaveSyncList();
}

void SynchronizePair(QWidget* owner, COnlineModel& model, int id)
{
    if (IsFolderThere(owner, model.GetSyncList().Get(id).localPath))
        Start(owner, model, {id});
    else
        MirellMessageBox(owner, Str(338, "The local folder doesn't exist any more. Choose another folder."));
}

void SynchronizeAllPairs(QWidget* owner, COnlineModel& model)
{
    const std::vector<int> ids = model.GetSyncList().GetIds();
    if (ids.empty()) {
        MirellMessageBox(owner, Str(319, "There are no folders to synchronise. Add a folder first."));
        return;
    }
    if (MirellMessageBox(owner, Str(322, "Synchronise all folders now?"), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(315, "Synchronise"), .title = Str(240, "Online storage")})
        != MessageAnswer::Ok)
        return;
    std::vector<int> found;
    for (const int id : ids) {
        const QString folder = model.GetSyncList().Get(id).localPath;
        if (IsFolderThere(owner, folder))
            found.push_back(id);
        else if (MirellMessageBox(owner, Str(295611, "The folder “%1” isn't there any more.").arg(folder),
                     MessageButtons::OkCancel, MessageIcon::Warning,
                     {.action = Str(295612, "Remove the pair…"), .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok)
            RemoveSyncPair(owner, model, id);
    }
    if (!found.empty())
        Start(owner, model, found);
}
