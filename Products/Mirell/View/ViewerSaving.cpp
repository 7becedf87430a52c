// Saving the picture that the Viewer shows.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/RImage/SaveImageAs.h"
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
}

void Viewer::SaveAs()
{
    SaveAsParams params;
    params.owner = this;
    params.sourcePath = GetCurrentEntry()->GetPath();
    params.page = m_view->GetPage().page;
    params.showKeepCatalogData = false;
    m_isSaving = true;
    const bool isSaved = SaveImageAs(params);
    m_isSaving = false;
    const DirEntryRefCountPtr saved
        = isSaved ? GetDataManager()->GetEntryForPath(params.targetPath) : DirEntryRefCountPtr();
    if (!saved)
        return;
    if (const int index = m_listing.Find(saved); index >= 0) {
        OnDirEntriesChanged(CDirRefTable({saved}));
        GoToItem(index);
        return;
    }
    // The new picture stands behind the one it came from, and is what people want to see now.
    m_listing.InsertAt(m_currentIndex + 1, saved);
    m_filmStrip->SetEntries(m_listing, m_currentIndex);
    GoToNext();
}
