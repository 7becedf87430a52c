// What the Manage window does with single items: captions, links, and clicks on the signs of a thumbnail.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/DesktopParts/KeysAhead.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Controls/CSetCaptionDlg.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/CRotateCommand.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/Commands.h"
#include "Products/Mirell/Shell/Commands.h"

#include <QMenu>

using namespace Qt::StringLiterals;
using orv::Str;

void CBrowser::TakeItemCommands()
{
    On(
        Cmd::Caption,
        [this] { AskForCaptions(GetEntries(EntrySource::ItemSelection, Which::Selected).Filter(&IDirEntry::IsFile)); },
        [this](CmdUI& ui) {
            const CSelectionProperties selection = GetSelectionProperties(EntrySource::ItemSelection);
            ui.enabled = selection.hasFiles && !selection.hasExcluded; // nobody types what is refused then
        });
    On(
        Cmd::OpenFolder, [this] { OnFoldersSelected(GetEntries(EntrySource::Selection, Which::Selected), false); },
        [this](CmdUI& ui) {
            const CSelectionProperties selection = GetSelectionProperties();
            ui.enabled = selection.count == 1 && selection.hasFolders;
        });
    On(
        Cmd::NewLink, [this] { AskForLinks(); }, [this](CmdUI& ui) { ui.enabled = !GetFolderForNewItems().IsEmpty(); });
    On(
        Cmd::StoreUpright, [this] { AutoRotateByExif(GetEntries(EntrySource::ItemSelection, Which::Selected)); },
        [this](CmdUI& ui) { ui.enabled = GetSelectionProperties(EntrySource::ItemSelection).CanBeTurned(); });
}

DirEntryRefCountPtr CBrowser::GetTargetFolder() const
{
    const DirEntryRefCountPtr entry = GetFocusedEntry(EntrySource::Selection);
    const bool isChosen = IsTreeActive() || GetSelectedCount(EntrySource::Selection) > 0;
    return isChosen && entry && entry->IsFolder() ? entry : GetSingleFolder();
}

DirEntryRefCountPtr CBrowser::GetFolderForNewItems() const
{
    return IsTreeActive() ? GetFocusedEntry(EntrySource::Selection) : GetSingleFolder();
}

void CBrowser::AskForLinks()
{
    const DirEntryRefCountPtr folder = GetFolderForNewItems();
    const QStringList files = orv::BrowseForFiles(this,
        {.title = Str(120016, "Choose the files to link to from “%1”").arg(folder->GetDisplayName()),
            .path = folder->GetPath()});
    if (!files.isEmpty())
        CFileOperation::Link(*this, files, folder);
}

// One picture after the other: what it has now is read by a worker.
void CBrowser::AskForCaptions(const CDirRefTable& files)
{
    if (files.IsEmpty())
        return;
    orv::HoldKeysForDialog();
    Workers().Start(u"Read a caption"_s, [=, this, port = Port()](auto&) {
        const CCatalogAnswers answers;
        const QString old = files[0]->GetCaption(LoadMode::CatalogOrFile);
        port.Post([=, this, isRead = answers.AreComplete()] {
            if (!isRead) // Enter would replace a caption that nobody has seen
                return void(MirellMessageBox(this, Str(169100, "The catalog can't be read at the moment.")));
            CSetCaptionDlg dialog(this, files[0]->GetDisplayName(), old, files.GetCount());
            const auto shown = std::make_shared<int>(0);
            dialog.SetGoOn([&] {
                if (dialog.HasCaption())
                    m_fileList->ChangeEntries(dialog.AppliesToAll() ? files : CDirRefTable({files[*shown]}),
                        [caption = dialog.GetCaption()](IDirEntry& entry) { return entry.SetCaption(caption); });
                if (dialog.AppliesToAll() || ++*shown == files.GetCount())
                    return false;
                dialog.ShowNext(files[*shown]->GetDisplayName());
                Workers().Start(u"Read a caption"_s,
                    [port, shown, index = *shown, file = files[*shown], asked = QPointer(&dialog)](auto&) {
                        const CCatalogAnswers answers;
                        const QString present = file->GetCaption(LoadMode::CatalogOrFile);
                        port.Post([=, isRead = answers.AreComplete()] {
                            if (asked && *shown == index && isRead) // else Enter leaves it as it is
                                asked->OfferPresent(present);
                        });
                    });
                return true;
            });
            dialog.exec();
        });
    });
}

void CBrowser::AutoRotateByExif(const CDirRefTable& pictures)
{
    CRotateCommand::StoreUpright(*this, pictures, &orv::CGenericOptions::autoRotateBrowserWarning);
}

// The signs of a thumbnail

bool CBrowser::OnOverlayIconClicked(const DirEntryRefCountPtr& entry, QPoint at, OverlayKind kind, bool isSelected)
{
    if (!entry || entry->IsFolder())
        return false;
    m_fileList->FocusList();
    const CDirRefTable meant
        = isSelected ? m_fileList->GetSelection().Filter(&IDirEntry::IsFile) : CDirRefTable({entry});
    for (const auto& feature : m_features)
        if (feature->OnOverlayIconClicked(entry, kind, isSelected))
            return true;
    switch (kind) {
    case OverlayKind::Label:
        ShowLabelPopup(meant, entry->GetLabel(), at);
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
        QAction* choice = menu->addAction(number == 0 ? CommandName(Cmd::LabelNone) : label, this, [=, this] {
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
    QMenu* menu = Actions().MakeMenu(u"OnEntry"_s, this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(at);
    return true;
}
