// How pictures leave the Manage window: into the View mode, into the clipboard, from anywhere through the Open dialog.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/SlideShow/StartSlideShow.h"
#include "Products/Mirell/View/CopyPicture.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QClipboard>
#include <QFileDialog>

using orv::Str;

namespace {

bool IsViewable(const IDirEntry& entry)
{
    return !entry.IsFolder() && (entry.IsImage() || entry.IsMedia());
}

} // namespace

void CBrowser::TakeOpenCommands()
{
    On(
        ModeCommand(AppMode::View), [this] { ViewSelection(); },
        [this](CmdUI& ui) { ui.enabled = m_fileList && m_fileList->HasFiles(); });
    On(2102, [this] { OpenFiles(); });
    const auto showSlides = [this](SlideShowStart start) {
        StartSlideShow(*this,
            {GetEntries(EntrySource::FileList, Which::Selected), GetEntries(EntrySource::Listing, Which::All)}, start);
    };
    On(2042, [showSlides] { showSlides(SlideShowStart::AtOnce); });
    On(2201, [showSlides] { showSlides(SlideShowStart::AfterSettings); });
    On(
        2036, [this] { CopyPicture(*this, m_workers, GetFocusedEntry(EntrySource::ItemSelection)); },
        [this](CmdUI& ui) {
            const DirEntryRefCountPtr entry = GetFocusedEntry(EntrySource::ItemSelection);
            ui.enabled = entry && entry->IsImage() && GetSelectedCount(EntrySource::Selection) == 1;
        });
    On(
        2064, [this] { GoToFolderOfSelection(); },
        [this](CmdUI& ui) { ui.enabled = GetSelectedCount(EntrySource::Selection) == 1 && !GetSingleFolder(); });
}

CDirRefTable CBrowser::GetListedPictures() const
{
    return m_fileList->GetEntries().Filter(IsViewable);
}

// The chosen pictures or, with one or none, all that are shown.
void CBrowser::ViewSelection()
{
    const CDirRefTable chosen = m_fileList->GetSelection().Filter(IsViewable);
    const CDirRefTable shown = chosen.GetCount() > 1 ? chosen : GetListedPictures();
    if (!shown.IsEmpty())
        OpenSelectionInViewer(shown, std::max(0, shown.Find(m_fileList->GetFocusedItem())));
}

void CBrowser::OpenFiles()
{
    const DirEntryRefCountPtr folder = GetSingleFolder();
    const QStringList files = QFileDialog::getOpenFileNames(this, Str(1035),
        orv::ToDisplayName(folder ? folder->GetPath() : orv::GetKnownFolder(orv::KnownFolder::Pictures)));
    CDirRefTable pictures;
    for (const QString& file : files)
        if (const DirEntryRefCountPtr entry = GetDataManager()->GetEntryForPath(file); entry && entry->IsImage())
            pictures.Add(entry);
    if (!pictures.IsEmpty())
        OpenSelectionInViewer(pictures, 0);
    else if (!files.isEmpty())
        MirellMessageBox(this, Str(1036));
}

// Of a link: to the folder that holds what it leads to.
void CBrowser::GoToFolderOfSelection()
{
    DirEntryRefCountPtr entry = GetFocusedEntry(EntrySource::ItemSelection);
    if (const DirEntryRefCountPtr target = entry && entry->IsLink() ? entry->GetLinkTarget() : DirEntryRefCountPtr())
        entry = target;
    if (!entry || !entry->GetParent())
        return;
    OnFoldersSelected(CDirRefTable({entry->GetParent()}), false);
    m_fileList->SelectWhenListed(CDirRefTable({entry}));
}
