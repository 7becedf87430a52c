// Saving the picture that the Viewer shows.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/PlugIns/CDecoderHandle.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/UIControls/SaveAs/CSaveAsDialog.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/View/CFilmStrip.h"
#include "Products/Mirell/View/CImageViewWnd.h"
#include "Products/Mirell/View/CopyPicture.h"
#include "Products/Mirell/View/Viewer.h"

using namespace orv;

void Viewer::TakeSavingCommands()
{
    On(
        2280, [this] { SaveAs(); },
        [this](CmdUI& ui) {
            const DirEntryRefCountPtr entry = GetCurrentEntry();
            ui.enabled = entry && entry->IsImage() && !entry->IsMedia() && !m_isSaving;
        });
    On(
        2260,
        [this] {
            CopyPicture(*this, m_copyingThreads, GetCurrentEntry(), m_view->GetPage().page, m_view->GetSelection());
        },
        [this](CmdUI& ui) {
            ui.enabled = m_view->GetPage().HasPixels();
            if (!m_view->GetSelection().isEmpty())
                ui.text = Str(122804);
        });
    // The program goes on while a picture is saved; the status bar shows how far it is.
    connect(StatusBar(), &CMirellStatusBar::CancelClicked, this, [this] { m_savingThreads.QuitAll(false); });
}

void Viewer::SaveAs()
{
    const DirEntryRefCountPtr entry = GetCurrentEntry();
    CSaveAsDialog dialog(this, entry->GetPath(), QString::fromUtf16(ApplicationKeyPath));
    if (dialog.exec() != QDialog::Accepted)
        return;
    m_isSaving = true;
    const QString name = dialog.GetParams().target.section(u'/', -1);
    StatusBar()->SetProgress(Str(3415).arg(name), 0, 0);
    const bool isListed = m_listing.Find(GetDataManager()->GetEntryForPath(dialog.GetParams().target)) >= 0;
    m_savingThreads.Start(QStringLiteral("Save as"),
        [this, port = Port(), params = dialog.GetParams(), name, isListed](CThreadStore::CQuitThread& quit) mutable {
            int shown = -1;
            params.progress = [&](int done, int total) {
                if (const int percent = total > 0 ? int(100LL * done / total) : 0;
                    percent != std::exchange(shown, percent))
                    port.Post([this, name, percent] { StatusBar()->SetProgress(Str(3415).arg(name), percent, 100); });
                return !quit.IsQuitRequested();
            };
            const int result = SaveImageAs(params);
            port.Post([this, target = params.target, result, isListed] { OnSaved(target, result, isListed); });
        });
}

void Viewer::OnSaved(const QString& target, int result, bool wasListed)
{
    m_isSaving = false;
    StatusBar()->EndProgress();
    Actions().ScheduleUpdate();
    if (result != PlugInOk) {
        if (result != PlugInCancelled)
            MirellMessageBox(
                this, Str(TextOfPlugInError(result)), MessageButtons::Ok, MessageIcon::Warning, {.title = Str(3410)});
        return;
    }
    const DirEntryRefCountPtr saved = GetDataManager()->GetEntryForPath(target);
    if (!saved)
        return;
    if (wasListed)
        return OnDirEntriesChanged(CDirRefTable({saved}));
    if (const int index = m_listing.Find(saved); index >= 0) { // the folder told first
        GoToItem(index);
        return;
    }
    // The new picture stands behind the one it came from, and is what people want to see now.
    m_listing.InsertAt(m_currentIndex + 1, saved);
    m_filmStrip->SetEntries(m_listing, m_currentIndex);
    GoToNext();
}
