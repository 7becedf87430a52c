#include "Products/Mirell/View/CViewFiles.h"

#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Programs.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CCutWatch.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/CopyPicture.h"
#include "Products/Mirell/FileOperations/CRotateCommand.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/PictureView/COpenPicturesDlg.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Trees/AddToFavorites.h"
#include "Products/Mirell/Trees/Commands.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewMode.h"
#include "Products/Mirell/View/CViewSaving.h"

#include <QApplication>
#include <QClipboard>
#include <QMimeData>
#include <QPointer>

using namespace orv;
using namespace Qt::StringLiterals;

CViewFiles::CViewFiles(IViewerHost& host)
    : CViewerFeature(host)
    , m_mode(host.Get<CViewMode>())
{
    TakeFileCommands();
    TakeTransferCommands();
    TakeClipboardCommands();
}

CommandTarget::Update CViewFiles::IfFileCan(bool EntryCapabilities::*can) const
{
    return [this, can](CmdUI& ui) {
        const DirEntryRefCountPtr entry = Listing().GetCurrentFile();
        ui.enabled = entry && entry->GetCapabilities().*can;
    };
}

void CViewFiles::TakeFileCommands()
{
    On(Cmd::OpenPictures, [this] { OpenPictures(); });
    On(
        Cmd::RenamePicture, [this] { Rename(); }, IfFileCan(&EntryCapabilities::canRename));
    On(
        Cmd::OpenWithItsProgram,
        [this] {
            OpenWithUserProgram(Listing().GetCurrent()->GetPath(), [frame = QPointer(&Frame())] {
                MirellMessageBox(frame, Str(122814, "There is no program for this kind of file."));
            });
        },
        IfFileCan(&EntryCapabilities::isFileSystem));

    On(
        Cmd::TurnPictureLeft, Cmd::TurnPictureRight,
        [this](int id) {
            CRotateCommand::Rotate(
                m_host, CDirRefTable({Listing().GetCurrent()}), id == Cmd::TurnPictureRight ? 90 : 270);
        },
        [this](CmdUI& ui) {
            const DirEntryRefCountPtr entry = Listing().GetCurrentFile();
            ui.enabled = entry && entry->IsImage() && m_mode.View().GetPage().formatId != FormatId("ORVC");
        });
    On(
        Cmd::StorePictureUpright,
        [this] {
            CRotateCommand::StoreUpright(
                m_host, CDirRefTable({Listing().GetCurrent()}), &CGenericOptions::autoRotateViewerWarning);
        },
        [this](CmdUI& ui) {
            const DirEntryRefCountPtr entry = Listing().GetCurrent();
            ui.enabled = entry && !entry->IsRaw() && entry->CanSave() && m_mode.View().GetPage().isTurned;
        });
}

void CViewFiles::TakeTransferCommands()
{
    On(
        Cmd::AddToFavorites, [this] { AddToFavorites(m_host, CDirRefTable({Listing().GetCurrentFile()}), [] {}); },
        IfFileCan(&EntryCapabilities::isFileSystem));
    On(
        Cmd::CopyToFolder,
        [this] { CFileOperation::TransferTo(m_host, CDirRefTable({Listing().GetCurrent()}), FileTransfer::Copy); },
        IfFileCan(&EntryCapabilities::canCopy));
    On(
        Cmd::MoveToFolder,
        [this] {
            m_movingAway = Listing().GetCurrent();
            CFileOperation::TransferTo(m_host, CDirRefTable({m_movingAway}), FileTransfer::Move);
        },
        IfFileCan(&EntryCapabilities::canMove));
    // A picture that was moved is gone for this window like one that was deleted.
    connect(&Listing(), &CViewerListing::CurrentChanged, this, [this] {
        if (Listing().GetCurrent() != m_movingAway && Listing().GetEntries().Find(m_movingAway) >= 0)
            m_movingAway = {}; // it was called off
    });
    connect(&Listing(), &CViewerListing::CurrentDeleted, this, [this](bool wasWanted) {
        const DirEntryRefCountPtr moved = std::exchange(m_movingAway, {});
        if (!wasWanted && moved && Listing().GetEntries().Find(moved) < 0
            && m_host.GetOptions()->Get<CViewerOptions>()->exitAfterDelete)
            m_host.CloseViewer();
    });
}

void CViewFiles::OpenPictures()
{
    const DirEntryRefCountPtr current = Listing().GetCurrent();
    COpenPicturesDlg dialog(&Frame(), *m_host.GetOptions(),
        current ? GetParentPath(current->GetPath()) : GetKnownFolder(KnownFolder::Pictures));
    if (dialog.exec() == QDialog::Accepted
        && !Listing().OpenFiles(dialog.GetPaths(), CViewerListing::Placement::AfterCurrent))
        MirellMessageBox(&Frame(), Str(1036, "The chosen files can't be opened as pictures."));
}

void CViewFiles::Rename()
{
    const DirEntryRefCountPtr entry = Listing().GetCurrent();
    NameQuestion question{
        Str(122815, "Rename"), Str(122816, "Name"), Str(122815, "Rename"), entry->GetDisplayName(), u"/"_s};
    question.selected = question.name.lastIndexOf(u'.'); // not the extension
    std::optional<QString> name;
    while ((name = AskForName(&Frame(), question)) && *name != entry->GetDisplayName()
        && !CFileOperation::Rename(m_host, entry, *name))
        question.name = *name;
}

// ---- The clipboard

void CViewFiles::TakeClipboardCommands()
{
    On(
        Cmd::CutPicture,
        [this] {
            Listing().RemoveCurrent([cut = CDirRefTable({Listing().GetCurrent()})] {
                CCutWatch::Get().PutSelectionOnClipboard(cut, FileTransfer::Move);
            });
        },
        IfFileCan(&EntryCapabilities::canMove));
    On(
        Cmd::CopyPixels,
        [this] {
            const CImageViewWnd& view = m_mode.View();
            CopyPicture(Frame(), Frame().Workers(),
                {Listing().GetCurrent(), view.GetPage().page, view.GetSelection(), m_mode.GetShownForNow(),
                    view.GetLens() == LensKind::AutoLevels});
        },
        [this](CmdUI& ui) {
            ui.enabled = m_mode.View().GetPage().HasPixels() && !Listing().IsCurrentGone();
            if (!m_mode.View().GetSelection().isEmpty())
                ui.text = Str(122804, "Copy selection");
        });
    // The first look at the clipboard loads libraries for a good while: not before a menu has to show the answer.
    connect(&Frame().Actions(), &CommandActions::MenuAboutToShow, this, [this] { m_hadMenu = true; });
    On(
        Cmd::PastePicture, [this] { Paste(); },
        [this](CmdUI& ui) { ui.enabled = !m_hadMenu || ClipboardHasPasteableData(); });
}

// Files are shown where they lie; a picture without one is saved first.
void CViewFiles::Paste()
{
    const QMimeData* data = QApplication::clipboard()->mimeData();
    if (!data)
        return;
    if (const QStringList paths = GetFilePaths(*data); !paths.isEmpty()) {
        if (!Listing().OpenFiles(paths, CViewerListing::Placement::BeforeCurrent))
            MirellMessageBox(&Frame(), Str(285, "This file can't be opened here."));
    } else if (const auto picture = qvariant_cast<QImage>(data->imageData()); !picture.isNull())
        m_host.Get<CViewSaving>().SaveClipboardImage(picture);
    else
        ShowScreenMessage(m_host.SubMode().Canvas(), Str(129005, "There is no picture to paste"));
}
