#include "Products/Mirell/Edit/CEditSaving.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/LayeredFile.h"
#include "Common/RImage/OutputPage.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/Settings/CEditModeOptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/ThemeLib/SaveQuestion.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/Session/FinishEditing.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/Commands.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/SubModes/Commands.h"
#include "Products/Mirell/SubModes/SavedPictures.h"

#include <QGuiApplication>
#include <QPointer>
#include <QSessionManager>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// For a short look at a disk that may be slow. False when it failed, which the person knows.
bool WaitFor(QWidget& owner, const std::function<void()>& look)
{
    const auto outcome = CMirellMarqueeProgressDialog::Run(&owner,
        {.title = Str(661, "Edit"),
            .text = Str(129011, "Waiting for the disk…"),
            .work = [&](auto&) { return look(), true; },
            .canCancel = false,
            .letsType = true});
    return outcome == ORV_ProgressMarqueeResult::Succeeded;
}

std::optional<FileInfo> LookAt(const QString& path)
{
    const auto found = GetFileInfo(path);
    return found ? std::optional(*found) : std::nullopt;
}

void TellNotSaved(QWidget& owner, const DirEntryRefCountPtr& file, int plugInError)
{
    MirellMessageBox(&owner,
        Str(123416, "“%1” wasn't saved.").arg(file->GetDisplayName()) + u' ' + Str(TextOfPlugInError(plugInError)),
        MessageButtons::Ok, MessageIcon::Warning);
}

bool HasLayers(const DocumentState& document)
{
    return document.GetLayerCount() > 1 || !document.IsEquivalentToSelectedImage();
}

// What the file has to say about the picture is read from there: a rating may have come since it was opened.
std::shared_ptr<const CMetadataList> MetadataToSave(
    const EditSource& source, const DocumentState& document, bool isFileThere)
{
    auto list = std::make_shared<CMetadataList>();
    if (!isFileThere && source.metadata)
        list->Add(*MoveRegions(source.metadata, source.size, document.GetCanvasSize(), source.moved));
    if (!source.profile.isEmpty())
        list->Add(std::make_shared<CMetadataItem>(MetadataKind::ColorProfile, source.profile));
    return list;
}

// Before others change the file again.
void DescribeSaved(EditSource& source, const SaveAsParams& params)
{
    const std::optional<FileInfo> file = LookAt(params.targetPath);
    source.savedSize = params.document->GetCanvasSize();
    source.saved = source.moved;
    source.file = file ? std::make_shared<const CKnownFile>(*file) : nullptr;
    source.drives = NoteDrives(params.targetPath);
    source.format = params.targetFormat;
    source.isAnimation = false;
    source.pixelsPerMetre = GetPixelsPerMetre(*params.document); // undo may take it back
    source.saveOptions = params.options;
    source.turnsWhite = params.turnsWhite;
    if (source.page > 0 && Image(params.targetPath).GetPageCount() <= source.page)
        source.page = 0;
}

} // namespace

CEditSaving::CEditSaving(IViewerHost& host)
    : CViewerFeature(host)
    , m_edit(host.Get<CEditHost>())
{
    for (const auto& [id, kind] :
        {std::pair{Cmd::SavePicture, Kind::Save}, {Cmd::SavePictureAs, Kind::SaveAs}, {Cmd::SaveCopy, Kind::Copy}})
        On(
            id,
            [this, kind = kind] {
                m_edit.Session().Worker().WhenIdle([=, this] {
                    if (CanSave(kind))
                        SettleAndSave(kind);
                });
            },
            // Who presses the key while a step is still being worked out counts on its being saved.
            [this, kind = kind](CmdUI& ui) { ui.enabled = CanSave(kind) || m_edit.Session().Worker().IsBusy(); });
    connect(qGuiApp, &QGuiApplication::commitDataRequest, this, &CEditSaving::OnLogout, Qt::DirectConnection);
    connect(&m_edit.Session().History(), &CEditHistory::Changed, this, [this] { m_rescued.clear(); });
    RescueWithoutDisplay([saving = QPointer<CEditSaving>(this)] {
        if (saving && saving->HasUnsavedWork())
            saving->Rescue();
    });
}

CEditSaving::~CEditSaving()
{
    m_port.Close();
}

bool CEditSaving::IsChanged() const
{
    return m_edit.Session().History().IsModified()
        || (m_edit.Source().IsLayered() && m_edit.Session().Document()->GetGuidelines() != m_edit.Source().guides);
}

bool CEditSaving::HasUnsavedWork() const
{
    const CEditMgr& session = m_edit.Session();
    const IEditFilter* filter = session.Filters().GetFilter();
    return m_edit.HasDocument()
        && (IsChanged() || session.Tools().HasPendingChange()
            || (filter && !filter->GetTraits().opensOtherFilters && filter->HasChanges()));
}

bool CEditSaving::NeedsLayeredFormat() const
{
    return m_edit.Source().IsLayered() || HasLayers(m_edit.Session().Document()->GetState());
}

bool CEditSaving::CanWriteItsFormat() const
{
    return m_edit.Source().IsLayered() || m_edit.GetFile()->CanSave(); // that one speaks of plain pictures
}

// ---- Saving

// Also while a filter is open, which is applied first: what is seen is saved.
bool CEditSaving::CanSave(Kind kind) const
{
    return m_edit.HasDocument() && !m_edit.Session().Worker().IsBusy() && !m_isSaving
        && (kind != Kind::Save || HasUnsavedWork() || Listing().IsCurrentGone());
}

void CEditSaving::SettleAndSave(Kind kind, std::function<void(bool)> then)
{
    SettleEditing(m_edit.Session(), [=, this](bool isSettled) {
        const bool isSaved = isSettled && Save(kind);
        if (then)
            then(isSaved);
    });
}

bool CEditSaving::Save(Kind kind)
{
    if (m_isSaving || !m_edit.HasDocument())
        return false;
    const QScopedValueRollback saving(m_isSaving, true);
    const auto staying = Listing().Stay();
    const DirEntryRefCountPtr file = m_edit.GetFile();
    if (!WaitForOthers(Frame(), file))
        return false;
    const QString path = file->GetPath();
    if (kind == Kind::Save && NeedsLayeredFormat() == m_edit.Source().IsLayered()) {
        const std::optional<Kind> agreed = ConfirmReplacing(path);
        if (!agreed)
            return false;
        kind = *agreed;
    }
    bool isFileThere = false;
    QString proposed;
    const auto look = [&] {
        isFileThere = Image(path).CanOpen();
        proposed = ProposePath(path, m_edit.Source().drives);
    };
    if (!WaitFor(Frame(), look))
        return false;
    SaveAsParams params = MakeParams(kind, path, isFileThere);
    if (params.mode == SaveAsMode::Ask)
        params.targetPath = proposed;
    const uint64_t pictureId = m_edit.Session().History().GetPictureId();
    EditSource after = m_edit.Source();
    params.aroundWriting = [&, mayReplace = kind == Kind::Save && CanWriteItsFormat()](const auto& write) {
        if (mayReplace && params.targetPath == params.sourcePath)
            if (const Result<> kept = KeepStrangersVersion(params.targetPath); !kept)
                return int(ToPlugInError(kept.error()));
        const int error = write();
        if (error == PlugInOk)
            DescribeSaved(after, params);
        return error;
    };
    const DirEntryRefCountPtr saved = SavePicture(m_host, params, file);
    if (saved)
        AfterSaving(kind, params, after, saved, pictureId);
    return bool(saved);
}

std::optional<CEditSaving::Kind> CEditSaving::ConfirmReplacing(const QString& path)
{
    std::optional<FileInfo> now;
    bool hasDriveGone = false; // what is saved to its empty mount point is out of sight when it is back
    const auto look = [&] {
        now = LookAt(path);
        hasDriveGone = !now && m_edit.Source().drives.HasLost(GetParentPath(path));
    };
    if (!WaitFor(Frame(), look))
        return {};
    const DirEntryRefCountPtr file = m_edit.GetFile();
    if (hasDriveGone) {
        TellNotSaved(Frame(), file, PlugInNoFolder);
        return {};
    }
    const QString saveAs = CommandName(Cmd::SavePictureAs);
    if (!now || !CanWriteItsFormat())
        return Kind::Save;
    if (now->isReadOnly || m_edit.Source().isAnimation) {
        const int why = now->isReadOnly
            ? TextId(129012, "“%1” is read-only. Your changes can be saved under another name.")
            : TextId(129078,
                "“%1” is an animation, of which you have edited one frame. It can be saved under another name.");
        const MessageAnswer answer = MirellMessageBox(&Frame(), Str(why).arg(file->GetDisplayName()),
            MessageButtons::OkCancel, MessageIcon::Information, {.action = saveAs});
        return answer == MessageAnswer::Ok ? std::optional(Kind::SaveAs) : std::nullopt;
    }
    if (m_edit.Source().IsStill(*now))
        return Kind::Save;
    const MessageAnswer answer = MirellMessageBox(&Frame(),
        Str(129013, "“%1” was changed after you opened it. Replace that newer file with your picture?")
            .arg(file->GetDisplayName()),
        MessageButtons::YesNoCancel, MessageIcon::Warning,
        {.action = Str(129014, "Replace"), .defaultAnswer = MessageAnswer::No, .refusal = saveAs});
    if (answer == MessageAnswer::Yes || answer == MessageAnswer::No)
        return answer == MessageAnswer::Yes ? Kind::Save : Kind::SaveAs;
    return {};
}

// The folder of originals takes only the first version under a name. What lies there now may be a newer one from
// another program, or a new photograph that got an old number: a copy of it goes to the trash.
Result<> CEditSaving::KeepStrangersVersion(const QString& path) const
{
    const EditSource& source = m_edit.Source();
    const bool keepsOriginals = m_host.GetDataManager()->GetOriginalsController().KeepsOriginals();
    const std::optional<FileInfo> now = LookAt(path);
    if (!now)
        return {};
    if (keepsOriginals && !(COriginalsController::HasOriginal(path) && COriginalsController::IsOriginalCertain(path)))
        return {}; // it is kept while saving
    const bool isOwn = m_written && m_written->IsStill(*now);
    if (!source.IsStill(*now) || (keepsOriginals && !isOwn && !source.IsLayered()))
        return KeepInTrash(path);
    return {};
}

SaveAsParams CEditSaving::MakeParams(Kind kind, const QString& path, bool isFileThere) const
{
    const EditSource& source = m_edit.Source();
    SaveAsParams params;
    params.sourcePath = path;
    params.page = source.page;
    params.document = std::make_shared<const DocumentState>(m_edit.Session().Document()->GetState());
    params.metadata = MetadataToSave(source, *params.document, isFileThere);
    params.moved = source.GetMoveSinceSaved();
    params.regained = source.GetRegained(params.document->GetCanvasSize());
    const QSize now = GetPixelsPerMetre(*params.document);
    if (const QSize perInch = now.isEmpty() ? source.pixelsPerInch.toSize() : now * 0.0254;
        now != source.pixelsPerMetre && !perInch.isEmpty())
        SetResolution(params.exifOverrides, perInch);
    params.originals = &m_host.GetDataManager()->GetOriginalsController();
    params.protectSource = kind != Kind::Save;
    params.targetPath = path;
    if (NeedsLayeredFormat())
        params.targetFormat = FormatId("ORVC");
    params.turnsWhite = kind == Kind::Save && source.turnsWhite;
    if (kind == Kind::Copy) {
        params.title = Str(22296, "Save a copy");
        params.optionsPrefix = u"SaveCopyOptions"_s; // the quality of a small copy must not become that of Save
    }
    if (kind == Kind::Save && NeedsLayeredFormat() == source.IsLayered()) {
        params.mode = SaveAsMode::AskWhenNeeded;
        params.options = source.saveOptions;
    } else if (kind != Kind::Save) // Save proposes nothing that loses depth
        params.keepDeepLayers = m_host.GetOptions()->Get<CEditModeOptions>()->saveORVCFilesAs16Bits;
    return params;
}

void CEditSaving::AfterSaving(Kind kind, const SaveAsParams& params, const EditSource& after,
    const DirEntryRefCountPtr& saved, uint64_t pictureId)
{
    if (kind != Kind::Save)
        m_host.GetOptions()->Get<CEditModeOptions>()->saveORVCFilesAs16Bits = params.keepDeepLayers;
    const DirEntryRefCountPtr before = m_edit.GetFile();
    if (kind != Kind::Copy) {
        m_edit.Source() = after;
        m_written = after.file;
        if (after.IsLayered() || !HasLayers(*params.document)) // else they are still in no file
            MarkSaved(pictureId, *params.document);
    }
    if (kind != Kind::Copy && saved != before)
        Listing().Adopt(saved);
    AnnounceSavedPicture(m_host, before, saved, params.keepCatalogData);
    Frame().StatusBar()->ShowNotice(Str(129015, "“%1” is saved.").arg(saved->GetDisplayName()));
}

void CEditSaving::MarkSaved(uint64_t pictureId, const DocumentState& document)
{
    m_edit.Session().History().MarkSaved(pictureId);
    m_edit.Source().guides = document.guidelines; // which no step of the history tells about
}

// ---- Leaving

void CEditSaving::ConfirmLeave(LeaveReason reason, std::function<void(bool)> answer)
{
    if (!HasUnsavedWork())
        return answer(true);
    switch (reason) {
    case LeaveReason::FileGone:
        return answer(false);
    case LeaveReason::Delete:
        return answer(MirellMessageBox(&Frame(), Str(396, "This picture has unsaved changes. Delete it?"),
                          MessageButtons::OkCancel, MessageIcon::Warning,
                          {.action = CommandName(Cmd::DeletePicture), .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok);
    case LeaveReason::EndOfProgram:
        return SettleEditing(m_edit.Session(), [this, answer](bool) {
            Rescue();
            answer(true);
        });
    default:
        return AskToSave(std::move(answer));
    }
}

void CEditSaving::AskToSave(std::function<void(bool)> answer, Trial trial)
{
    const auto options = m_host.GetOptions()->Get<CEditModeOptions>();
    const DirEntryRefCountPtr file = m_edit.GetFile();
    const bool staysItsFile = CanWriteItsFormat() && NeedsLayeredFormat() == m_edit.Source().IsLayered();
    const bool mayBeSilent = staysItsFile && !m_edit.Session().Filters().IsOpen();
    // After a failure the question comes all the same, or a full disk would leave no way out.
    if (mayBeSilent && options->autoSaveChanges && trial == Trial::First)
        return SettleAndSave(Kind::Save, [this, answer = std::move(answer)](bool isSaved) {
            isSaved ? answer(true) : AskToSave(answer, Trial::Second);
        });

    QString question = Str(129016, "Save the changes to “%1”?").arg(file->GetDisplayName());
    if (!staysItsFile)
        question += u' '
            + (NeedsLayeredFormat() ? Str(129017, "Its format has no layers, so they go into a new file.")
                                    : Str(129018, "Its format can't be written, so they go into a new file."));
    MessageAnswer always = MessageAnswer::None;
    const SaveAnswer chosen = ::AskToSave(&Frame(), question, staysItsFile,
        {.checkText = mayBeSilent && !options->autoSaveChanges ? Str(129019, "Always save without asking") : QString(),
            .remembered = &always,
            .checkDisablesCancel = true});
    if (always == MessageAnswer::Yes)
        options->autoSaveChanges = true;
    if (chosen == SaveAnswer::Cancel || chosen == SaveAnswer::Drop)
        return answer(chosen == SaveAnswer::Drop);
    SettleAndSave(staysItsFile && chosen == SaveAnswer::SaveAs ? Kind::SaveAs : Kind::Save, std::move(answer));
}

// The program ends, so nobody minds that its thread waits. But a logout may be called off: the picture stays unsaved.
void CEditSaving::Rescue()
{
    const QString path = m_edit.GetFile()->GetPath();
    const QString stem = ReplaceFileExtension(GetFileNamePart(path), {}).left(60); // any script, within 255 bytes
    const QString name = Str(129021, "%1 (unsaved)").arg(stem) + u".orvc"_s;
    const DocumentState document = m_edit.Session().Document()->GetState();
    if (!m_rescued.isEmpty() && !StaysSilent(m_rescued) && FileExists(m_rescued))
        return; // the logout goes on
    for (const QString& folder : FoldersFor(path)) {
        if (StaysSilent(folder) || m_edit.Source().drives.HasLost(folder)) // a share whose server is gone never answers
            continue;
        const QString target = MakeUniqueFileName(PathCombine(folder, name));
        if (SaveLayeredFile(document, target, MetadataToSave(m_edit.Source(), document, false)) == PlugInOk)
            return void(m_rescued = target);
    }
    NoteCutOffWork({Str(3415, "Saving %1").arg(m_edit.GetFile()->GetDisplayName())}); // it could be written nowhere
}

// The desktop wants its answer now: what can't be done at once calls the logout off.
void CEditSaving::OnLogout(QSessionManager& manager)
{
    if (!HasUnsavedWork())
        return;
    if (!manager.allowsInteraction()) {
        m_edit.Session().Tools().CommitPending();
        s_rescuedPictures += m_edit.GetFile()->GetPath();
        return Rescue();
    }
    const auto hasLeft = std::make_shared<bool>(false);
    Listing().Leave(LeaveReason::Close, [this, hasLeft] {
        *hasLeft = true;
        m_host.SwitchTo(AppMode::View);
    });
    *hasLeft ? manager.release() : manager.cancel();
}

// ---- What others do to the file

void CEditSaving::OnFileChanged(FileChange change)
{
    const DirEntryRefCountPtr file = m_edit.GetFile();
    if (!m_edit.HasDocument() || m_isSaving)
        return;
    const auto say = [this, file](const QString& sentence) {
        Frame().StatusBar()->ShowNotice(sentence.arg(file->GetDisplayName()));
    };
    if (change == FileChange::Name)
        return say(Str(129022, "The file is called “%1” now."));
    if (change == FileChange::Gone)
        return say(Str(129023, "The file “%1” is gone. The picture stays open, and can be saved."));
    m_threads.Start(u"Look at the edited file"_s, [=, this, port = m_port](auto&) {
        port.Post([=, this, now = LookAt(file->GetPath())] {
            if (now && file == m_edit.GetFile() && m_edit.HasDocument() && !m_isSaving
                && !m_edit.Source().IsStill(*now))
                say(Str(129024, "The file “%1” was changed elsewhere. The picture here stays as it is."));
        });
    });
}
