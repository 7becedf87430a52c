#include "Products/Mirell/Edit/CEditHost.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/FilterTable.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/Tools/ToolTable.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"
#include "Products/Mirell/Edit/CEditSaving.h"
#include "Products/Mirell/SubModes/Commands.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int MostFilesAtOnce = 50;
constexpr int MostNamedFailures = 8;

} // namespace

CEditHost::CEditHost(IViewerHost& host)
    : CViewerFeature(host)
    , m_progress(new CMirellStatusBarAnimation(Frame().StatusBar(), [this] { m_cancel ? m_cancel() : void(); }))
    , m_session(*this, {.tools = GetToolTable(), .filters = GetFilterTable()})
{
    const auto updateWhen = [this](const auto* sender, auto signal) {
        connect(sender, signal, &Frame().Actions(), &CommandActions::ScheduleUpdate);
    };
    connect(&m_session.History(), &CEditHistory::GeometryChanged, this,
        [this](const QTransform& points) { m_source.moved *= points; });
    updateWhen(m_session.Document().get(), &CEMMultiLayerManager::Changed);
    updateWhen(&m_session.History(), &CEditHistory::Changed);
    updateWhen(&m_session.Worker(), &CPreviewWorker::BusyChanged);
    updateWhen(&m_session.Selection(), &CEditSelection::LimitsChanged);
    updateWhen(&m_session.Tools(), &CToolHost::ToolChanged);
    updateWhen(&m_session.Filters(), &CFilterSession::FilterOpened);
    updateWhen(&m_session.Filters(), &CFilterSession::FilterClosed);
}

CEditHost::~CEditHost()
{
    m_port.Close();
}

bool CEditHost::HasDocument() const
{
    return m_session.Document()->GetLayerCount() > 0;
}

bool CEditHost::IsIdle() const
{
    return HasDocument() && !m_session.Filters().IsOpen() && !m_session.Worker().IsBusy();
}

void CEditHost::Open(LoadedPicture picture)
{
    m_source = std::move(picture.source);
    m_source.pixelsPerMetre = GetPixelsPerMetre(picture.document);
    m_source.guides = picture.document.guidelines;
    m_source.size = m_source.savedSize = picture.document.GetCanvasSize();
    m_session.Open(std::move(picture.document));
    m_source.moved = {}; // the picture before it may have told of its own end
    m_session.Document()->SetAuxiliaryImage(picture.pixels);
    Q_EMIT DocumentReplaced();
}

void CEditHost::Close()
{
    m_pastedFiles.clear();
    m_session.Close();
    m_session.Document()->SetAuxiliaryImage({});
    m_source = {};
    Q_EMIT DocumentReplaced();
}

// ---- Progress and messages

void CEditHost::BeginProgress(const QString& text, std::function<void()> cancel)
{
    m_cancel = std::move(cancel);
    m_progress->SetProgress(m_progressText = text);
}

void CEditHost::StepProgress(int done, int total)
{
    if (m_cancel)
        m_progress->SetProgress(m_progressText, done, total);
}

void CEditHost::EndProgress()
{
    m_cancel = {};
    m_progress->Stop();
}

void CEditHost::ShowScreenMessage(const QString& text, int seconds)
{
    ::ShowScreenMessage(m_host.SubMode().Canvas(), text, std::chrono::seconds(seconds));
}

// Not from within the session, which is in the middle of something.
void CEditHost::ShowError(const QString& text)
{
    m_port.Post([frame = &Frame(), text] { MirellMessageBox(frame, text, MessageButtons::Ok, MessageIcon::Error); });
}

bool CEditHost::ConfirmRasterizeText()
{
    const auto staying = Listing().Stay();
    return MirellMessageBox(&Frame(), Str(32875, "To use this on a text, it has to be turned into pixels"),
               MessageButtons::OkCancel, MessageIcon::Question,
               {.action = Str(219049, "Turn into pixels"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

bool CEditHost::AskKeepLayerEffects()
{
    const auto staying = Listing().Stay();
    return MirellMessageBox(&Frame(), Str(26386, "Some of the text layers have effects."), MessageButtons::YesNo,
               MessageIcon::Question, {.title = Str(26387, "Turn into pixel layer")})
        != MessageAnswer::No;
}

// ---- Leaving and saving

void CEditHost::DeleteCurrentImage()
{
    Frame().OnCmdMsg(Cmd::DeletePicture, nullptr);
}

bool CEditHost::LeaveSubMode()
{
    const AppMode before = m_host.GetSubMode();
    m_host.EndSubMode();
    return m_host.GetSubMode() != before;
}

bool CEditHost::SaveEditedImage()
{
    return m_host.Get<CEditSaving>().Save(CEditSaving::Kind::Save);
}

// ---- Other files

void CEditHost::AddImageFileAsLayer(const QString& path, int index)
{
    if (m_pastedFiles.isEmpty())
        m_port.Post([this, index] { AddFilesAsLayers(std::exchange(m_pastedFiles, {}), index); });
    m_pastedFiles << path;
}

void CEditHost::AddFilesAsLayers(const QStringList& paths, int index)
{
    LoadFiles(paths, [this, index](const Pictures& pictures) { InsertLayers(pictures, index); });
}

void CEditHost::OpenFilesAsLayers(const QStringList& paths)
{
    LoadFiles(paths, [this](Pictures pictures) {
        if (m_session.Layers().InsertImagesAsLayers(std::move(pictures)))
            m_session.Worker().WhenIdle([&history = m_session.History()] {
                if (!history.IsModified())
                    return;
                history.ResetUndoStack();
                history.MarkUnsaved();
            });
    });
}

void CEditHost::LoadFiles(const QStringList& paths, std::function<void(Pictures)> use)
{
    if (paths.size() > MostFilesAtOnce)
        return ShowError(Str(32587, "You can add at most 50 pictures at once."));
    const auto pictures = std::make_shared<Pictures>();
    const auto open = [=, this, &data = *m_host.GetDataManager(), profile = m_source.profile](
                          CPreviewWorker::Job& job) -> std::function<void()> {
        QStringList failures;
        for (int i = 0; i < paths.size() && !job.IsStopped(); ++i) {
            const QString name = ToDisplayName(GetFileNamePart(paths[i]));
            const DirEntryRefCountPtr entry = FollowLink(data.GetEntryForPath(paths[i]));
            if (!entry || !IsEditable(*entry))
                failures << Str(129010, "“%1” is no picture, and wasn't added.").arg(name);
            else if (const auto loaded = LoadLayer(*entry, profile, job.GetProgress(i, int(paths.size()))))
                pictures->push_back({loaded->pixels, name, loaded->source.camera});
            else
                failures << DescribeLoadFailure(name, loaded.error());
        }
        if (failures.size() > MostNamedFailures)
            failures = failures.first(MostNamedFailures) << u"…"_s;
        return [this, failures] {
            if (!failures.isEmpty())
                ShowError(failures.join(u'\n'));
        };
    };
    m_session.Worker().WhenIdle([=, this] {
        if (!paths.isEmpty() && IsIdle() && m_session.History().PrepareStep())
            m_session.Worker().Run(Str(32589, "Opening pictures…"), open, [=](CPreviewWorker::Outcome outcome) {
                if (outcome == CPreviewWorker::Outcome::Done)
                    use(std::move(*pictures));
            });
    });
}

void CEditHost::InsertLayers(const Pictures& pictures, int index)
{
    CEditHistory& history = m_session.History();
    for (const NewLayerImage& picture : pictures) {
        // A selection that was made for another layer would silently limit what is done with this one.
        const bool deselects = m_session.Selection().HasSelection();
        if (deselects) {
            history.BeginGroup();
            m_session.Selection().Deselect();
        }
        const bool isAdded = m_session.Layers().InsertImageLayer(picture, index);
        if (deselects)
            isAdded ? history.EndGroup(CUndoRedoParamAddLayer(Str(29541, "Add pictures as layers")))
                    : history.CancelGroup();
        if (!isAdded)
            return;
        index = -1; // above the one before, which is selected
    }
}

QString CEditHost::GetFileExtension() const
{
    const DirEntryRefCountPtr file = GetFile();
    return file ? QFileInfo(file->GetName()).suffix() : QString();
}

QString CEditHost::FormatMetadataText(const QString& text) const
{
    const DirEntryRefCountPtr file = GetFile();
    return file ? ExpandFieldPlaceholders(text, *file) : text;
}

QString CEditHost::PickMetadataFields()
{
    const auto staying = Listing().Stay();
    CMultiplePropertyPickerDialog picker(&Frame(), Str(122731, "Insert properties"), [](const auto&) { return true; });
    QStringList placeholders;
    if (picker.exec() == QDialog::Accepted)
        for (const METADATA_TAG field : picker.GetFields())
            placeholders << GetFieldPlaceholder(field);
    return placeholders.join(u' ');
}
