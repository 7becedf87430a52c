// What the small viewer does to files: saving a turn or a copy, renaming, deleting, and the way to the clipboard.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/CNoNewOriginals.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Tables/CatalogRepair.h"
#include "Common/Faces/TurnFaces.h"
#include "Common/PImage/ToQImage.h"
#include "Common/PlugIns/CDecoderHandle.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ISaveDialogs.h"
#include "Common/RImage/RotateImageFile.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/SaveQuestion.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "glance/PView.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/CopyPicture.h"

#include <QApplication>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

void Warn(QWidget* owner, const QString& text, const QString& title)
{
    MirellMessageBox(owner, text, MessageButtons::Ok, MessageIcon::Warning, {.title = title});
}

// This viewer works without the catalog. But where a picture gets new pixels and a new name, or another one its name,
// nothing else tells whose the rating is. Null when there is none.
std::unique_ptr<CDataManager> OpenCatalogForNow()
{
    const QString descriptor = CGlobalOptions().dbFile;
    const QString folder = descriptor.left(descriptor.lastIndexOf(u'.'));
    if (!FileExists(descriptor) || !IsFolder(folder) || !FindCutTables(folder).empty()) // the main program mends it
        return {};
    return std::unique_ptr<CDataManager>(new CDataManager({folder}));
}

void MoveRecord(const QString& oldPath, const QString& newPath)
{
    if (const auto catalog = OpenCatalogForNow())
        catalog->EntryRenamed(catalog->GetEntryForPath(oldPath), newPath);
}

// Their frames lie on the picture as it is stored.
void TurnFacesOf(const QString& path, int degrees, std::optional<int> page = {})
{
    const auto catalog = OpenCatalogForNow();
    if (!catalog || !catalog->GetDatabase())
        return;
    const DirEntryRefCountPtr entry = catalog->GetEntryForPath(path), target = entry->GetLinkTarget();
    if (!TurnStoredFaces(*catalog->GetDatabase(), target ? target : entry, degrees, page))
        qWarning("the faces of a turned picture stay where they were");
}

struct ReplacedPictures final : CNoNewOriginals {
    Result<> PutAside(const QString& path) override
    {
        const auto catalog = OpenCatalogForNow();
        return catalog ? catalog->GetOriginalsController().PutAside(path) : IOriginalsController::PutAside(path);
    }
};

} // namespace

// ---- Saving

bool PView::ConfirmLeaveImage()
{
    if (GetTurn() == 0)
        return true;
    // A step that has waited for the list of a large folder may come amid this question, or amid the save.
    if (QApplication::activeModalWidget() || CMirellGenericProgress::IsAnyWaiting())
        return false;
    if (window()->isMinimized())
        window()->setWindowState(window()->windowState() & ~Qt::WindowMinimized);
    const QString question = Str(155, "Save “%1” as it is turned now?").arg(GetEntry()->GetDisplayName());
    const SaveAnswer answer = AskToSave(this, question + u' ' + Str(161, "Without saving, the file stays as it was."),
        true, {.title = Str(143, "Save picture")});
    if (!GetEntry()) // its drive has gone meanwhile
        return false;
    if (answer == SaveAnswer::Drop)
        SetTurn(0);
    return answer == SaveAnswer::Drop || (answer == SaveAnswer::Save && SaveTurn())
        || (answer == SaveAnswer::SaveAs && SaveImageAs());
}

bool PView::SaveTurn()
{
    const DirEntryRefCountPtr entry = GetEntry();
    if (!HasFile() || (entry->IsReadOnly() && entry->CanSave())) {
        Warn(this, Str(148, "This file is read-only or doesn't exist any"), Str(149, "Save picture"));
        return false;
    }
    const uint32_t format = GetPage().formatId;
    const bool isOnePage = GetPage().pageCount <= 1; // of several only the one that is seen is turned
    const bool turnsBySettings                       // else developing it again would take the turn back
        = entry->IsImage() && CImageProxyUtil::TurnsBySettings(*entry);
    if (!turnsBySettings && format != FormatId("JPG") && format != FormatId("TIFF")
        && !(isOnePage && format == FormatId("PNG")))
        return SaveImage(false);

    int error = PlugInCancelled; // stays when the work throws, which the person is told
    Result<> developed;
    CNoNewOriginals originals;
    GetSaveDialogs()->RunWithProgress(
        this, Str(149, "Save picture"), [&, entry, degrees = GetTurn(), page = GetPage().page](const auto& report) {
            const auto progress = [&](int done, int total) { return report(entry->GetDisplayName(), done, total); };
            std::optional<int> turnedPage; // else all of them
            if (turnsBySettings) {
                developed = CImageProxyUtil::Turn(entry, degrees, progress);
                error = PlugInOk;
            } else { // without loss
                if (format == FormatId("TIFF") && !isOnePage)
                    turnedPage = page;
                error = turnedPage ? RotateTiffPage(entry->GetPath(), page, degrees, &originals)
                                   : RotateImageFile(entry->GetPath(), degrees, &originals, progress);
            }
            if (error == PlugInOk && developed)
                TurnFacesOf(entry->GetPath(), degrees, turnedPage);
        });
    if (error == PlugInOk && developed)
        OnSavedInPlace();
    else if (!developed && developed.error().code != ECANCELED)
        Warn(this, QString::fromStdString(developed.error().message), Str(149, "Save picture"));
    else if (error != PlugInOk && error != PlugInCancelled)
        Warn(this,
            Str(158, "“%1” couldn't be saved.").arg(entry->GetDisplayName()) + u' ' + Str(TextOfPlugInError(error)),
            Str(149, "Save picture"));
    return error == PlugInOk && developed;
}

bool PView::SaveImageAs()
{
    return SaveImage(true);
}

bool PView::SaveImage(bool asksForName)
{
    ReplacedPictures replaced;
    SaveAsParams params;
    params.owner = this;
    params.originals = &replaced;
    params.mode = asksForName ? SaveAsMode::Ask : SaveAsMode::AskWhenNeeded;
    params.sourcePath = GetEntry()->GetPath();
    params.page = GetPage().isAnimated ? 0 : GetPage().page;
    params.showKeepCatalogData = false;
    if (HasFile())
        params.turnDegrees = GetTurn();
    else
        params.pixels = GetPage().dib; // all that is left of it
    if (asksForName && GetTurn() == 0) {
        params.targetPath = GetEntry()->GetName();
        params.initialFolder = m_lastSaveFolder;
    }
    if (!orv::SaveImageAs(params)) // it tells failures itself
        return false;
    m_lastSaveFolder = GetParentPath(params.targetPath);
    if (params.targetPath != params.sourcePath) {
        SetTurn(0); // this file is as it was
        return true;
    }
    if (params.turnDegrees != 0)
        GetSaveDialogs()->RunWithProgress(
            this, Str(149, "Save picture"), [&](const auto&) { TurnFacesOf(params.targetPath, params.turnDegrees); });
    OnSavedInPlace();
    return true;
}

// The file has now what the screen showed. It may have been read anew meanwhile, and turned once more.
void PView::OnSavedInPlace()
{
    if (!GetEntry())
        return;
    ViewPage known;
    known.page = GetPage().isAnimated ? 0 : GetPage().page;
    known.pageCount = GetPage().pageCount;
    SetImage(OpenImageShared(GetEntry()->GetPath()), known);
}

// ---- Renaming and deleting

FileOperationOwner PView::AsOwner()
{
    return {this, window()->findChild<CMirellStatusBar*>(), m_list.GetDataManager(), m_options};
}

void PView::RenameCurrentFile()
{
    AskForNewName(GetEntry(), GetEntry()->GetDisplayName());
}

void PView::AskForNewName(const DirEntryRefCountPtr& entry, const QString& proposal)
{
    NameQuestion question{Str(164, "Rename"), Str(165, "New name"), Str(164, "Rename"), proposal, u"/"_s};
    question.selected = proposal.lastIndexOf(u'.'); // not the extension
    const std::optional<QString> typed = AskForName(this, question);
    if (!typed || *typed == entry->GetDisplayName())
        return;
    const QString extension = GetExtension(entry->GetName()); // without it, it would be no picture any more
    const QString name = PathHasExtension(*typed, extension) ? *typed : AppendExtension(*typed, extension);
    const auto askAgain = [=, this] { AskForNewName(entry, *typed); };
    const auto done = [this, entry, oldPath = entry->GetPath()] {
        GetSaveDialogs()->RunWithProgress(
            this, Str(164, "Rename"), [&](const auto&) { MoveRecord(oldPath, entry->GetPath()); });
        OnFileChanged(entry);
        m_list.RefreshFolder();
    };
    if (!CFileOperation::Rename(AsOwner(), entry, name, askAgain, done))
        askAgain();
}

void PView::DeleteCurrentFile()
{
    if (!HasFile() || std::exchange(m_isDeleting, true))
        return;
    CFileOperation::Delete(AsOwner(), CDirRefTable({GetEntry()}), false, [this, entry = GetEntry()] {
        m_isDeleting = false;
        if (!entry->Exists())
            WhenListed([this, entry] { OnDeleted(entry); });
    });
}

void PView::OnDeleted(const DirEntryRefCountPtr& entry)
{
    m_readAhead.Forget(entry);
    m_list.Remove(entry);
    if (entry != GetEntry())
        return ShowState();
    if (m_list.GetCount() == 0)
        return CloseWithMessage(Str(139, "There are no more pictures in this folder."), Str(140, "No pictures"));
    SetTurn(0); // nothing to save any more
    NavigateTo(std::clamp(m_list.GetIndexAfter(m_direction), 0, m_list.GetCount() - 1));
}

// ---- The clipboard

void PView::CopyToClipboard()
{
    const ViewPage shown = GetPage();
    const QRect part = GetSelection().isEmpty() ? QRect({}, shown.nativeSize) : GetSelection();
    const bool isAsInFile = HasFile() && GetTurn() == 0 && GetSelection().isEmpty();
    QImage picture;
    bool isCancelled = false;
    GetSaveDialogs()->RunWithProgress(
        this, Str(108, "Copy picture"), [&, entry = GetEntry(), turn = GetTurn()](const auto& report) {
            DecodeParams params;
            const QSize size = LimitPixels(shown.nativeSize, MaxShownPixels);
            if (size != shown.nativeSize)
                params.width = params.height = std::max(size.width(), size.height());
            params.progress = [&](int done, int total) {
                isCancelled = !report(entry->GetDisplayName(), done, total);
                return !isCancelled;
            };
            picture = ReadPictureToCopy(*OpenImageShared(entry->GetPath()), shown.page, params);
            if (picture.isNull() && shown.dib) // of a file that is gone or damaged, what is on the screen
                picture = ToQImage(shown.dib);
            else if (turn != 0)
                picture = picture.transformed(QTransform().rotate(turn));
            const double scale = double(picture.width()) / shown.nativeSize.width();
            picture = picture.copy(QRect(part.topLeft() * scale, part.size() * scale) & picture.rect());
        });
    if (isCancelled)
        return;
    if (picture.isNull())
        Warn(this, Str(167, "The picture couldn't be copied."), Str(108, "Copy picture"));
    else
        PutPictureOnClipboard(picture, isAsInFile ? GetEntry() : DirEntryRefCountPtr());
}
