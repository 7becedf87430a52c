// What the Manage window does with single items: captions, links, favourites, and clicks on the signs of a thumbnail.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Platform/FileName.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Controls/CSetCaptionDlg.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/CRotateCommand.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Properties/CPropertyBar2.h"
#include "Products/Mirell/Sound/SoundPlayer.h"
#include "Products/Mirell/Trees/AddToFavorites.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CFavoritesTreeBar.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QFileDialog>
#include <QMenu>

using namespace Qt::StringLiterals;
using orv::Str;

void CBrowser::TakeItemCommands()
{
    On(
        2412,
        [this] { AskForCaptions(GetEntries(EntrySource::ItemSelection, Which::Selected).Filter(&IDirEntry::IsFile)); },
        [this](CmdUI& ui) {
            const CSelectionProperties selection = GetSelectionProperties(EntrySource::ItemSelection);
            ui.enabled = selection.hasFiles && selection.TakesCatalogValues();
        });
    On(
        2139, [this] { OnFoldersSelected(GetEntries(EntrySource::Selection, Which::Selected), false); },
        [this](CmdUI& ui) {
            const CSelectionProperties selection = GetSelectionProperties();
            ui.enabled = selection.count == 1 && selection.hasFolders;
        });
    On(
        2026, [this] { AskForLinks(); }, [this](CmdUI& ui) { ui.enabled = !GetFolderForNewItems().IsEmpty(); });
    On(
        2027, [this] { AddToFavorites(); },
        [this](CmdUI& ui) { ui.enabled = GetTargetFolder() || GetSelectionProperties().hasFiles; });
    On(
        11014, [this] { AutoRotateByExif(GetEntries(EntrySource::ItemSelection, Which::Selected)); },
        [this](CmdUI& ui) { ui.enabled = GetSelectionProperties(EntrySource::ItemSelection).CanBeTurned(); });
}

DirEntryRefCountPtr CBrowser::GetTargetFolder() const
{
    const DirEntryRefCountPtr entry = GetFocusedEntry(EntrySource::Selection);
    const bool isChosen = GetActiveTree() || GetSelectedCount(EntrySource::Selection) > 0;
    return isChosen && entry && entry->IsFolder() ? entry : GetSingleFolder();
}

DirEntryRefCountPtr CBrowser::GetFolderForNewItems() const
{
    return GetActiveTree() ? GetFocusedEntry(EntrySource::Selection) : GetSingleFolder();
}

void CBrowser::AddToFavorites()
{
    CDirRefTable entries = GetEntries(EntrySource::Selection, Which::Selected);
    if (entries.IsEmpty())
        entries.Add(GetSingleFolder());
    ::AddToFavorites(*this, entries, [this] { m_favorites->ShowAndActivate(); });
}

// While a collection is shown, deleting takes pictures out of it; their files stay.
bool CBrowser::OnDeleteFromCollection(CmdUI* ui)
{
    const CHistoryItem& state = m_filter->GetState();
    if (state.mode != ViewFilterMode::Collections)
        return false;
    if (ui) {
        ui->text = Str(121106, "Take out of the collection");
        ui->enabled = state.collections.size() == 1 && m_fileList->GetSelectedCount() > 0;
        return true;
    }
    Workers().Start(u"Look at a collection"_s,
        [this, port = Port(), &data = *GetDataManager(), shown = state.collections.front(),
            pictures = m_fileList->GetSelection()](auto&) {
            CDBCollectionRec record;
            if (!data.IsConnected() || !data.GetCollectionHelper()->GetCollectionInfo(shown.id, record))
                return; // it has gone, and the list is about to follow
            port.Post([=, this,
                          item = CatalogTreeItem{CatalogKind::Collection, shown.id, shown.name, 0, record.ATTRIBS}] {
                if (item.TakesPictures())
                    ChangeAssignment(*this, item, pictures, Assignment::Take);
                else
                    MirellMessageBox(this, Str(121105, "“%1” finds its pictures by itself, so none").arg(item.name));
            });
        });
    return true;
}

void CBrowser::AskForLinks()
{
    const DirEntryRefCountPtr folder = GetFolderForNewItems();
    const QStringList files = QFileDialog::getOpenFileNames(this,
        Str(120016, "Choose the files to link to from “%1”").arg(folder->GetDisplayName()),
        orv::ToDisplayName(folder->GetPath()));
    if (!files.isEmpty())
        CFileOperation::Link(*this, files, folder);
}

// One picture after the other: what it has now is read by a worker before each question.
void CBrowser::AskForCaptions(const CDirRefTable& files, int index)
{
    if (index >= files.GetCount())
        return;
    Workers().Start(u"Read a caption"_s, [=, this, port = Port()](auto&) {
        port.Post([=, this, old = files[index]->GetCaption(LoadMode::CatalogOrFile)] {
            CSetCaptionDlg dialog(this, files[index]->GetDisplayName(), old, index == 0 ? files.GetCount() : 1);
            if (dialog.exec() != QDialog::Accepted)
                return;
            m_fileList->ChangeEntries(dialog.AppliesToAll() ? files : CDirRefTable({files[index]}),
                [caption = dialog.GetCaption()](IDirEntry& entry) { return entry.SetCaption(caption); });
            if (!dialog.AppliesToAll())
                AskForCaptions(files, index + 1);
        });
    });
}

void CBrowser::AutoRotateByExif(const CDirRefTable& pictures)
{
    CRotateCommand::StoreUpright(*this, pictures, &orv::CGenericOptions::autoRotateBrowserWarning);
}

// Sound

void CBrowser::TakeSoundCommands()
{
    m_sound = new SoundPlayer;
    m_sound->setParent(this);
    connect(m_sound, &SoundPlayer::Changed, &Actions(), &CommandActions::ScheduleUpdate);
    auto* const heard = new CMirellStatusBarAnimation(StatusBar(), [this] { m_sound->Stop(); });
    connect(m_sound, &SoundPlayer::Changed, heard, [this, heard] {
        const DirEntryRefCountPtr& entry = m_sound->GetPlaying();
        entry ? heard->SetProgress(Str(121120, "Playing “%1”").arg(entry->GetDisplayName())) : heard->Stop();
    });
    connect(
        m_sound, &SoundPlayer::NoteCameOrWent, this, [this](const auto& entry) { ScanEntries(CDirRefTable({entry})); });
    connect(m_sound, &SoundPlayer::Failed, this, [this](const auto& entry) {
        StatusBar()->ShowNotice(Str(121111, "The sound of “%1” can't be played.").arg(entry->GetDisplayName()));
    });

    const auto focused = [this] { return GetFocusedEntry(EntrySource::Selection); };
    connect(&Actions(), &CommandActions::MenuAboutToShow, this, [this, focused] { m_sound->LookForNote(focused()); });
    On(
        2493, [this, focused] { m_sound->Play(focused()); },
        [this, focused](CmdUI& ui) { ui.enabled = m_sound->HasSound(focused()); });
    On(
        2189, [this] { m_sound->Stop(); }, [this](CmdUI& ui) { ui.enabled = m_sound->IsPlaying(); });
    On(
        2171, [this, focused] { m_sound->Toggle(focused()); },
        [this, focused](CmdUI& ui) { ui.enabled = m_sound->IsPlaying() || m_sound->HasSound(focused()); });
    On(
        2191, [this, focused] { RemoveAudioNote(focused()); },
        [this, focused](CmdUI& ui) {
            ui.enabled = m_activePane == FocusPaneId::FileList && GetSelectionProperties().count == 1
                && m_sound->HasNote(focused());
        });
}

void CBrowser::RemoveAudioNote(const DirEntryRefCountPtr& picture)
{
    if (MirellMessageBox(this, Str(596, "Remove the audio note from the picture?"), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(121110, "Remove"), .title = Str(1299, "Audio note")})
        != MessageAnswer::Ok)
        return;
    m_sound->Stop();
    m_fileList->ChangeEntries(
        CDirRefTable({picture}), [this, port = Port(), &data = *GetDataManager()](IDirEntry& entry) {
            const QString path = entry.FindAudioNote();
            const DirEntryRefCountPtr note = path.isEmpty() ? DirEntryRefCountPtr() : data.GetEntryForPath(path);
            const bool isRemoved = entry.RemoveAudioAnnotation();
            if (!isRemoved && note && note->Exists(true)) { // no trash has taken it: for good only after a question
                port.Post([this, note] { CFileOperation::Delete(*this, CDirRefTable({note}), true); });
                return true;
            }
            if (const auto& tellAllWindows = BrowseHost().OnDirEntriesDeleted;
                tellAllWindows && note && !note->Exists(true))
                tellAllWindows(CDirRefTable({note}));
            return isRemoved;
        });
}

// The signs of a thumbnail

bool CBrowser::OnOverlayIconClicked(const DirEntryRefCountPtr& entry, QPoint at, OverlayKind kind, bool isSelected)
{
    if (!entry || entry->IsFolder())
        return false;
    m_fileList->FocusList();
    const CDirRefTable meant
        = isSelected ? m_fileList->GetSelection().Filter(&IDirEntry::IsFile) : CDirRefTable({entry});
    const auto showPage = [&](CPropertyBar2::Tab page) {
        if (!isSelected)
            m_fileList->SelectEntries(meant);
        m_properties->ActivateTab(page);
    };
    switch (kind) {
    case OverlayKind::Metadata:
        showPage(CPropertyBar2::Metadata);
        return true;
    case OverlayKind::Categories:
    case OverlayKind::Collections:
        showPage(CPropertyBar2::Organize);
        return true;
    case OverlayKind::FileType:
        showPage(CPropertyBar2::File);
        return true;
    case OverlayKind::Label:
        ShowLabelPopup(meant, entry->GetLabel(), at);
        return true;
    case OverlayKind::Audio:
        m_sound->Toggle(entry);
        return true;
    case OverlayKind::AutoRotate:
        AutoRotateByExif(meant);
        return true;
    default:
        return false; // the list gives stars and tag itself; other signs select, like the rest of the thumbnail
    }
}

void CBrowser::ShowLabelPopup(const CDirRefTable& files, const QString& current, QPoint at)
{
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const int number : {1, 2, 3, 4, 5, 0}) {
        const QString label = CColorLabelMapper::GetLabelName(number);
        QAction* choice = menu->addAction(number == 0 ? CommandName(22323) : label, this, [=, this] {
            m_fileList->ChangeEntries(files, [label](IDirEntry& entry) { return entry.SetLabel(label); });
        });
        if (number > 0)
            choice->setIcon(TintedIcon(
                label == current ? u"check-circle-fill"_s : u"circle-fill"_s, CColorLabelMapper::GetLabelColor(label)));
        if (label == current)
            menu->setActiveAction(choice);
    }
    menu->popup(at);
}

bool CBrowser::ShowEntryContextMenu(const DirEntryRefCountPtr& entry, QPoint at)
{
    if (!entry)
        return false;
    if (m_fileList->GetSelection().Find(entry) < 0)
        m_fileList->SelectEntries(CDirRefTable({entry}));
    m_fileList->FocusList();
    QMenu* menu = Actions().MakeSubMenu(410, 6, this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(at);
    return true;
}
