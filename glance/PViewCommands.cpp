// What the small viewer does to files: saving a turn or a copy, renaming, deleting, and the way to the clipboard.
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/PImage/Geometry.h"
#include "Common/PImage/ToQImage.h"
#include "Common/PlugIns/CDecoderHandle.h"
#include "Common/RImage/ISaveDialogs.h"
#include "Common/RImage/RotateImageFile.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "glance/PView.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

enum TurnAnswer { Stay = QDialog::Rejected, Save, SaveAs, Discard };

TurnAnswer AskAboutTurn(QWidget* owner, const QString& name)
{
    CMirellDialog dialog(owner, Str(143, "Save picture"), 480);
    QLabel* question = Heading(Str(155, "Save “%1” as it is turned now?").arg(name));
    question->setTextFormat(Qt::PlainText);
    question->setWordWrap(true);
    dialog.Body()->addWidget(question);
    dialog.Body()->addWidget(Note(Str(161, "Without saving, the file stays as it was.")));
    const auto button = [&dialog](int text, TurnAnswer answer) {
        QPushButton* made = PushButton(Str(text), answer == Save ? ButtonKind::Default : ButtonKind::Normal);
        QObject::connect(made, &QPushButton::clicked, &dialog, [&dialog, answer] { dialog.done(answer); });
        return made;
    };
    QPushButton* save = button(157, Save);
    dialog.SetButtons(
        {button(162, Discard), nullptr, button(TextId(17421, "Cancel"), Stay), button(163, SaveAs), save});
    save->setFocus();
    return TurnAnswer(dialog.exec());
}

void Warn(QWidget* owner, const QString& text, const QString& title)
{
    MirellMessageBox(owner, text, MessageButtons::Ok, MessageIcon::Warning, {.title = title});
}

} // namespace

// ---- Saving

bool PView::ConfirmLeaveImage()
{
    if (GetTurn() == 0)
        return true;
    if (window()->isMinimized())
        window()->setWindowState(window()->windowState() & ~Qt::WindowMinimized);
    const TurnAnswer answer = AskAboutTurn(this, GetEntry()->GetDisplayName());
    if (!GetEntry()) // its drive has gone meanwhile
        return false;
    if (answer == Discard)
        SetTurn(0);
    return answer == Discard || (answer == Save && SaveTurn()) || (answer == SaveAs && SaveImageAs());
}

bool PView::SaveTurn()
{
    const DirEntryRefCountPtr entry = GetEntry();
    if (!HasFile() || entry->IsReadOnly()) {
        Warn(this, Str(148, "This file is read-only or doesn't exist any"), Str(149, "Save picture"));
        return false;
    }
    if (GetPage().formatId != FormatId("JPG"))
        return SaveImage(false);

    int error = PlugInOk; // without loss
    GetSaveDialogs()->RunWithProgress(
        this, Str(149, "Save picture"), [&error, entry, degrees = GetTurn()](const auto& report) {
            error = RotateImageFile(entry->GetPath(), degrees, nullptr,
                [&](int done, int total) { return report(entry->GetDisplayName(), done, total); });
        });
    if (error == PlugInOk)
        OnSavedInPlace();
    else if (error != PlugInCancelled)
        Warn(this, Str(158, "“%1” couldn't be saved.").arg(entry->GetDisplayName()), Str(149, "Save picture"));
    return error == PlugInOk;
}

bool PView::SaveImageAs()
{
    return SaveImage(true);
}

bool PView::SaveImage(bool asksForName)
{
    SaveAsParams params;
    params.owner = this;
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
    if (params.targetPath == params.sourcePath)
        OnSavedInPlace();
    else
        SetTurn(0); // this file is as it was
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

void PView::RenameCurrentFile()
{
    const DirEntryRefCountPtr entry = GetEntry();
    NameQuestion question{
        Str(164, "Rename"), Str(165, "New name"), Str(164, "Rename"), entry->GetDisplayName(), u"/"_s};
    question.selected = question.name.lastIndexOf(u'.'); // not the extension
    for (std::optional<QString> name; (name = AskForName(this, question)) && *name != entry->GetDisplayName();) {
        question.name = *name;
        CFileOpRequest request(FileOpKind::Rename);
        request.AddEntry(entry);
        request.newName = PathHasExtension(*name, GetExtension(entry->GetName()))
            ? *name
            : AppendExtension(*name, GetExtension(entry->GetName())); // without it, it would be no picture any more
        FileOpResult result = FileOpResult::Failed;
        GetSaveDialogs()->RunWithProgress(this, Str(164, "Rename"), [&](const auto&) { result = request.Run(); });
        if (result == FileOpResult::Done) {
            OnFileChanged(entry);
            return m_list.RefreshFolder();
        }
        Warn(this,
            request.GetError().isEmpty() ? Str(166, "The picture can't be named “%1”.").arg(*name) : request.GetError(),
            Str(164, "Rename"));
    }
}

void PView::DeleteCurrentFile()
{
    if (!HasFile() || std::exchange(m_isDeleting, true))
        return;
    m_threads.Start(u"Delete"_s, [this, port = m_port, entry = GetEntry()](auto&) {
        CFileOpRequest request(FileOpKind::Delete);
        request.AddEntry(entry);
        QString error;
        request.decide = [&](FileOpContext& context) {
            if (context.state == FileOpContext::State::Progress)
                return FileOpAnswer::Continue;
            error = context.error;
            bool forEver = false;
            if (context.state == FileOpContext::State::NoTrash) {
                error.clear();
                port.Ask([&] {
                    forEver
                        = MirellMessageBox(this,
                              Str(152, "“%1” can't be moved to the trash, because").arg(entry->GetDisplayName()),
                              MessageButtons::OkCancel, MessageIcon::Question, {.action = Str(131, "Delete picture")})
                        == MessageAnswer::Ok;
                });
            }
            return forEver ? FileOpAnswer::Replace : FileOpAnswer::Cancel;
        };
        const bool isDone = request.Run() == FileOpResult::Done;
        port.Post([this, entry, isDone, error = error.isEmpty() ? request.GetError() : error] {
            m_isDeleting = false;
            if (isDone)
                WhenListed([this, entry] { OnDeleted(entry); });
            else if (!error.isEmpty())
                Warn(this, error, Str(131, "Delete picture"));
        });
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
            const auto image = OpenImageShared(entry->GetPath());
            const bool isRead = image->SetCurrentPage(shown.page) == PlugInOk && image->Decode(params);
            // Of a file that is gone or damaged, what is on the screen.
            const CDIBPtr dib = !isRead ? shown.dib
                : turn                  ? IP_Rotate90(image->GetDisplayDIB(), turn)
                                        : image->GetDisplayDIB();
            if (!dib)
                return;
            const double scale = double(dib->GetWidth()) / shown.nativeSize.width();
            picture = ToQImage(dib).copy(QRect(part.topLeft() * scale, part.size() * scale) & dib->GetRect());
        });
    if (isCancelled)
        return;
    if (picture.isNull())
        Warn(this, Str(167, "The picture couldn't be copied."), Str(108, "Copy picture"));
    else
        QGuiApplication::clipboard()->setImage(picture);
}
