#include "Products/Mirell/DevelopMode/CDevelopMode.h"

#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/GetShotInfo.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/Develop/Lenses/CXMLLensMappingSettings.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/ToQImage.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/Image.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/DevelopMode/CDevelopDisplay.h"
#include "Products/Mirell/DevelopMode/CDevelopSaving.h"
#include "Products/Mirell/DevelopMode/Commands.h"
#include "Products/Mirell/Edit/EditSource.h"
#include "Products/Mirell/Originals/Commands.h"
#include "Products/Mirell/Originals/Originals.h"
#include "Products/Mirell/Shell/Modes.h"
#include "Products/Mirell/SubModes/Commands.h"

#include <QKeyEvent>
#include <QMenu>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

bool HasLayers(const IDirEntry& entry)
{
    return PlugInManager::GetInstance().GetFormatIdForPath(entry.GetName()) == FormatId("ORVC");
}

// Saving replaces the file by one flat picture.
Result<PictureToDevelop> LoadPicture(const DirEntryRefCountPtr& file, const std::stop_token& stop)
{
    const std::shared_ptr<Image> image = file->GetImage();
    if (image && image->IsLayeredDocument())
        return Failure(Str(22868, "Pictures with layers can't be developed.").toStdString());
    if (image && image->CanOpen() && file->CanSave() && image->GetPageCount() > 1)
        return Failure(Str(22107, "Pictures with several pages can't be developed.").toStdString());
    return CImageProxyUtil::Load(file, [&](int, int) { return !stop.stop_requested(); });
}

DevelopPicture WithLens(const PictureToDevelop& loaded, const IDirEntry& file)
{
    const ShotInfo shot = GetShotInfo(file);
    CDevelopLensDistortionParams lens;
    lens.IsAutoCorrectionEnabled = true;
    ApplyLensProfileDefaults(shot, lens);
    const auto mapping = CXMLLensMappingSettings::GetInstance().GetMapping(LensProfileMapping::Key::Of(shot));
    return {loaded.source.pixels, loaded.source.raw, loaded.settings, loaded.snapshots, shot, lens.Auto,
        mapping && mapping->autoApply, loaded.losesEdits || CImageProxyUtil::ShowsSettings(file)};
}

} // namespace

CDevelopMode::CDevelopMode(IViewerHost& host)
    : CViewerFeature(host)
    , m_pCanvas(new CViewTabManager)
    , m_pPreview(std::make_unique<CDevelopPreview>(m_session, *m_pCanvas))
    , m_loading(new CMirellStatusBarAnimation(Frame().StatusBar(), [this] { m_host.EndSubMode(); }))
{
    TakeFileCommands();
    connect(&m_pCanvas->View(), &CEditDIBView::ContextMenuRequested, this, &CDevelopMode::ShowContextMenu);
    connect(m_pPreview.get(), &CDevelopPreview::Failed, this, [this] {
        Frame().StatusBar()->ShowNotice(
            Str(150205, "There isn't enough memory to show the picture with these settings."));
    });
    connect(&m_session, &CDevelopSession::Settled, &Frame().Actions(), &CommandActions::ScheduleUpdate);
    connect(&m_session.Snapshots(), &CSnapshotController::Changed, &Frame().Actions(), &CommandActions::ScheduleUpdate);
}

CDevelopMode::~CDevelopMode()
{
    m_port.Close();
    m_pPreview.reset();
    delete m_pCanvas;
}

void CDevelopMode::TakeFileCommands()
{
    const auto hasFile = [this](CmdUI& ui) { ui.enabled = m_session.IsOpen() && !Listing().IsCurrentGone(); };
    On(Cmd::LeaveDevelop, [this] { m_host.EndSubMode(); });
    On(
        Cmd::ReloadPicture,
        [this] { Listing().Leave(LeaveReason::OtherPicture, [this] { Load(Listing().GetCurrent()); }); }, hasFile);
    On(
        Cmd::RestoreOriginal,
        [this] {
            Listing().Leave(LeaveReason::OtherPicture, [this] {
                m_port.Post([this] {
                    const auto staying = Listing().Stay();
                    if (m_session.IsOpen() && !RestoreOriginals(m_host, CDirRefTable({GetFile()})).IsEmpty())
                        Load(Listing().GetCurrent());
                });
            });
        },
        [=, this](CmdUI& ui) {
            hasFile(ui);
            ui.enabled = ui.enabled && !m_session.IsRaw();
        });
}

QWidget* CDevelopMode::Canvas()
{
    return m_pCanvas;
}

DirEntryRefCountPtr CDevelopMode::GetFile() const
{
    return FollowLink(Listing().GetCurrent());
}

QByteArray CDevelopMode::GetColourProfile() const
{
    return m_session.IsRaw()
        ? GetDevelopColorProfile(SerializeDevelopParams(m_session.GetParams(), {DevelopGroup::ColorProfile}))
        : m_source.profile;
}

// ---- Coming and going

bool CDevelopMode::CanOpen(const DirEntryRefCountPtr& entry) const
{
    return entry && IsEditable(*entry) && !HasLayers(*entry);
}

QString CDevelopMode::ExplainRefusal(const DirEntryRefCountPtr& entry)
{
    if (!IsEditable(*entry) || !HasLayers(*entry))
        return {};
    return Str(
        147003, "“%1” has several pages or layers, which developing would lose. Save a flat copy and develop that.")
        .arg(entry->GetDisplayName());
}

void CDevelopMode::Enter(AppMode /*from*/, const CDIBPtr& shown)
{
    m_shownBefore = shown;
}

void CDevelopMode::Leave()
{
    StopLoading();
    m_source = {};
    m_session.Close();
}

void CDevelopMode::StopLoading()
{
    m_threads.QuitAll(false);
    m_loading->Stop();
    m_isOpening = false;
    if (std::exchange(m_whenOpen, {}).empty())
        return;
    const auto group = Frame().GetGroup(); // Manage may have taken this window's place by now
    if (CModeFrameWnd* const seen = group ? GetSeenFrame(*group) : nullptr)
        seen->StatusBar()->ShowNotice(
            Str(150284, "You left the picture before it was open. What you asked for wasn't done there."));
}

void CDevelopMode::WhenOpen(std::function<void()> then)
{
    if (m_isOpening)
        m_whenOpen.push_back(std::move(then));
    else if (m_session.IsOpen())
        then();
}

void CDevelopMode::Load(const DirEntryRefCountPtr& entry)
{
    Leave();
    // What View or the film strip has of the picture is there at once.
    const CDIBPtr standIn = m_shownBefore ? std::exchange(m_shownBefore, {}) : FromQImage(m_host.GetCurrentThumbnail());
    const int side = std::max<int>(entry->GetWidth().value_or(0), entry->GetHeight().value_or(0));
    if (standIn)
        m_pCanvas->SetTabImage(ViewTab::Current,
            {standIn, standIn->GetSize().scaled(side, side, Qt::KeepAspectRatio).expandedTo(standIn->GetSize())});
    m_host.Get<CDevelopDisplay>().ResetZoom();

    m_isOpening = true;
    Frame().Actions().ScheduleUpdate();
    m_loading->SetProgress(Str(21210, "Opening…"));
    m_threads.Start(u"Open for developing"_s, [this, port = m_port, entry](CThreadStore::CQuitThread& quit) {
        const DirEntryRefCountPtr file = FollowLink(entry);
        const std::stop_token stop = quit.GetStopToken();
        const auto info = GetFileInfo(file->GetPath()); // first: what is written meanwhile then counts as a change
        const CRunDrives drives = NoteDrives(file->GetPath());
        const Result<PictureToDevelop> loaded = LoadPicture(file, stop);
        const auto metadata = Image(file->GetPath()).GetMetadataList();
        port.Post([=, this, picture = loaded ? WithLens(*loaded, *file) : DevelopPicture()] {
            if (stop.stop_requested())
                return;
            const auto asked = std::exchange(m_whenOpen, {});
            StopLoading();
            if (!loaded)
                return Refuse(QString::fromStdString(loaded.error().message));
            m_source = {loaded->source.colourProfile, metadata, info ? std::make_shared<CKnownFile>(*info) : nullptr,
                loaded->settings, loaded->snapshots, drives};
            if (!m_session.Open(picture))
                Frame().StatusBar()->ShowNotice(
                    Str(150206, "The settings of “%1” can't be read. They stay until you save new ones.")
                        .arg(file->GetDisplayName()));
            else if (loaded->losesEdits)
                Frame().StatusBar()->ShowNotice(Str(
                    150207, "Developing starts from the original, without what was done in Edit or another program."));
            for (const auto& then : asked)
                if (m_session.IsOpen() && Listing().GetCurrent() == entry) // one before it may have asked a question
                    then();
        });
    });
}

void CDevelopMode::Refuse(const QString& why)
{
    m_host.SwitchTo(AppMode::View);
    MirellMessageBox(&Frame(), why, MessageButtons::Ok, MessageIcon::Error);
}

void CDevelopMode::ConfirmLeave(LeaveReason reason, std::function<void(bool)> answer)
{
    answer(m_host.Get<CDevelopSaving>().ConfirmLeave(reason));
}

void CDevelopMode::WhenIdle(std::function<void()> then)
{
    m_pCanvas->View().EndGesture();
    m_session.Settle();
    then();
}

// ---- What no widget has taken

bool CDevelopMode::TakeKey(const QKeyEvent& event)
{
    const bool isOnCanvas = m_pCanvas->isAncestorOf(Frame().focusWidget());
    if (event.key() == Qt::Key_Escape && !event.isAutoRepeat()) {
        if (!m_pPreview->EndTool())
            isOnCanvas ? m_host.EndSubMode() : m_pCanvas->setFocus();
        return true;
    }
    const int direction = event.key() == Qt::Key_Right || event.key() == Qt::Key_Down ? 1
        : event.key() == Qt::Key_Left || event.key() == Qt::Key_Up                    ? -1
                                                                                      : 0;
    if (isOnCanvas && direction && !m_pCanvas->View().ScrollByKey(event))
        m_host.Step(direction);
    return isOnCanvas && direction;
}

void CDevelopMode::ShowContextMenu(QPoint globalPosition)
{
    QMenu* const menu = Frame().Actions().MakeMenu(u"Developing.Picture"_s, &Frame());
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(globalPosition);
}

// It stays until one is chosen: what the commands mean is what is selected now.
void CDevelopMode::ShowStripMenu(QPoint globalPosition)
{
    const std::unique_ptr<QMenu> menu(Frame().Actions().MakeMenu(u"Developing.Strip"_s, &Frame()));
    menu->exec(globalPosition);
}
