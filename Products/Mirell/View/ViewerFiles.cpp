// What the Viewer does with the file of its picture: names, marks, turns, the clipboard, the trash.
#include "Common/Platform/Programs.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Controls/CCutWatch.h"
#include "Products/Mirell/Controls/CSetCaptionDlg.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/CopyPicture.h"
#include "Products/Mirell/FileOperations/CRotateCommand.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/View/CFilmStrip.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/Viewer.h"

#include <QApplication>
#include <QClipboard>
#include <QMimeData>

using namespace orv;
using namespace Qt::StringLiterals;

CommandTarget::Update Viewer::IfFileCan(bool EntryCapabilities::*can) const
{
    return [this, can](CmdUI& ui) {
        const DirEntryRefCountPtr entry = GetCurrentEntry();
        ui.enabled = entry && !m_isCurrentGone && entry->GetCapabilities().*can;
    };
}

void Viewer::TakeFileCommands()
{
    On(
        Cmd::DeletePicture,
        [this] {
            m_deleted = GetCurrentEntry();
            CFileOperation::Delete(
                *this, CDirRefTable({m_deleted}), QApplication::keyboardModifiers() & Qt::ShiftModifier);
        },
        IfFileCan(&EntryCapabilities::canDelete));
    On(
        Cmd::RenamePicture, [this] { RenameCurrent(); }, IfFileCan(&EntryCapabilities::canRename));
    On(
        Cmd::OpenWithItsProgram,
        [this] {
            if (!OpenWithUserProgram(GetCurrentEntry()->GetPath()))
                MirellMessageBox(this, Str(122814, "There is no program for this kind of file."));
        },
        IfFileCan(&EntryCapabilities::isFileSystem));

    // The others are turned by develop settings, which leave their files as they are.
    On(
        Cmd::TurnPictureLeft, Cmd::TurnPictureRight,
        [this](int id) {
            CRotateCommand::Rotate(*this, CDirRefTable({GetCurrentEntry()}), id == Cmd::TurnPictureRight ? 90 : 270);
        },
        [this](CmdUI& ui) {
            const bool isRewritten = m_view->GetPage().formatId == FormatId("JPG") || HasPages();
            ui.enabled = GetCurrentEntry() && !m_isCurrentGone && isRewritten && GetCurrentEntry()->CanSave();
        });
    On(
        Cmd::StorePictureUpright, [this] { RotateByOrientation(); },
        [this](CmdUI& ui) {
            const DirEntryRefCountPtr entry = GetCurrentEntry();
            ui.enabled = entry && !entry->IsRaw() && entry->CanSave() && m_view->GetPage().isTurned;
        });
}

void Viewer::RenameCurrent()
{
    const DirEntryRefCountPtr entry = GetCurrentEntry();
    NameQuestion question{
        Str(122815, "Rename"), Str(122816, "Name"), Str(122815, "Rename"), entry->GetDisplayName(), u"/"_s};
    question.selected = question.name.lastIndexOf(u'.'); // not the extension
    std::optional<QString> name;
    while ((name = AskForName(this, question)) && *name != entry->GetDisplayName()
        && !m_filmStrip->RenameEntry(entry, *name))
        question.name = *name;
}

void Viewer::RotateByOrientation()
{
    const DirEntryRefCountPtr entry = GetCurrentEntry();
    CRotateCommand::StoreUpright(*this, CDirRefTable({entry}), &CGenericOptions::autoRotateViewerWarning);
}

// ---- Stars, labels, tags, captions

void Viewer::TakeMarkCommands()
{
    const auto canMark = [this](CmdUI& ui) { ui.enabled = GetCurrentEntry() && !m_isCurrentGone; };
    On(
        Cmd::RateNone, Cmd::Rate5,
        [this](int id) {
            Mark(CommandName(id), &CAutoAdvanceOptions::ratingEnabled,
                [id](IDirEntry& entry) { return entry.SetRating(id - Cmd::RateNone); });
        },
        [this, canMark](CmdUI& ui) {
            canMark(ui);
            ui.checkable = true;
            ui.checked = ui.enabled && GetCurrentEntry()->GetRating() == ui.id - Cmd::RateNone;
        });
    On(
        Cmd::LabelNone, Cmd::LabelPurple,
        [this](int id) {
            const QString label = CColorLabelMapper::GetLabelName(id - Cmd::LabelNone);
            Mark(label.isEmpty() ? CommandName(id) : label, &CAutoAdvanceOptions::labelEnabled,
                [label](IDirEntry& entry) { return entry.SetLabel(label); });
        },
        [this, canMark](CmdUI& ui) {
            canMark(ui);
            ui.text = CColorLabelMapper::GetLabelName(ui.id - Cmd::LabelNone);
            ui.checkable = true;
            ui.checked = ui.enabled && GetCurrentEntry()->GetLabel() == ui.text;
        });
    OnToggle(
        Cmd::TagPicture, [this] { return GetCurrentEntry() && GetCurrentEntry()->IsTagged(); },
        [this](bool on) {
            Mark(Str(on ? TextId(122817, "Tagged") : TextId(122818, "Not tagged")), &CAutoAdvanceOptions::tagEnabled,
                [](IDirEntry& entry) { return entry.SetTagged(!entry.IsTagged(LoadMode::Catalog)); });
        },
        canMark);
    On(Cmd::CategoryGiven, [this] { AutoAdvanceAfterChange(&CAutoAdvanceOptions::categoryEnabled); });
    On(Cmd::KeywordGiven, [this] { AutoAdvanceAfterChange(&CAutoAdvanceOptions::keywordEnabled); });
    On(
        Cmd::CaptionPicture, [this] { SetCurrentCaption(); }, canMark);
    OnToggle(
        Cmd::NextAfterMarking, [this] { return GetOptions()->Get<CAutoAdvanceOptions>()->enabledView.Get(); },
        [this](bool on) { GetOptions()->Get<CAutoAdvanceOptions>()->enabledView = on; });
}

void Viewer::Mark(
    const QString& name, Option<bool> CAutoAdvanceOptions::*advances, const std::function<bool(IDirEntry&)>& change)
{
    m_filmStrip->ChangeEntries(GetEntries(EntrySource::Selection, Which::Selected), change);
    if (StatusBar()->isHidden()) // nothing else shows it
        ShowScreenMessage(m_view, name);
    AutoAdvanceAfterChange(advances);
}

void Viewer::AutoAdvanceAfterChange(Option<bool> CAutoAdvanceOptions::*advances)
{
    const auto options = GetOptions()->Get<CAutoAdvanceOptions>();
    if (const bool isWanted = (*options.Lock()).*advances; isWanted && options->enabledView)
        GoToItem(m_currentIndex + 1);
}

void Viewer::SetCurrentCaption()
{
    Workers().Start(u"Read a caption"_s, [this, port = Port(), entry = GetCurrentEntry()](auto&) {
        port.Post([this, entry, old = entry->GetCaption(LoadMode::CatalogOrFile)] {
            CSetCaptionDlg dialog(this, entry->GetDisplayName(), old);
            if (dialog.exec() == QDialog::Accepted)
                m_filmStrip->ChangeEntries(CDirRefTable({entry}),
                    [caption = dialog.GetCaption()](IDirEntry& each) { return each.SetCaption(caption); });
        });
    });
}

// ---- The clipboard

void Viewer::TakeClipboardCommands()
{
    On(
        Cmd::CutPicture,
        [this] {
            CCutWatch::Get().PutSelectionOnClipboard(CDirRefTable({GetCurrentEntry()}), FileTransfer::Move);
            m_isOwnListing = true;
            RemoveCurrentEntry();
        },
        IfFileCan(&EntryCapabilities::canMove));
    On(
        Cmd::CopyPixels,
        [this] { CopyPicture(*this, Workers(), GetCurrentEntry(), m_view->GetPage().page, m_view->GetSelection()); },
        [this](CmdUI& ui) {
            ui.enabled = m_view->GetPage().HasPixels() && !m_isCurrentGone;
            if (!m_view->GetSelection().isEmpty())
                ui.text = Str(122804, "Copy selection");
        });
    // The first look at the clipboard loads libraries for a good while: not before a menu has to show the answer.
    const auto hadMenu = std::make_shared<bool>(false);
    connect(&Actions(), &CommandActions::MenuAboutToShow, this, [hadMenu] { *hadMenu = true; });
    On(
        Cmd::PastePicture, [this] { Paste(); },
        [hadMenu](CmdUI& ui) { ui.enabled = !*hadMenu || ClipboardHasPasteableData(); });
}

// Files are shown where they lie; a picture without one is saved first.
void Viewer::Paste()
{
    const QMimeData* data = QApplication::clipboard()->mimeData();
    if (!data)
        return;
    if (const QStringList paths = GetFilePaths(*data); !paths.isEmpty()) {
        if (!OpenFiles(paths, Placement::BeforeCurrent))
            MirellMessageBox(this, Str(285, "This file can't be opened here."));
    } else if (const auto picture = qvariant_cast<QImage>(data->imageData()); !picture.isNull())
        SaveClipboardImage(picture);
}
