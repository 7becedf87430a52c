// Pictures come from cards, discs and folders: the commands, and the word about a card that was put in.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Presets/CToolPreset.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/ShortList.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CNoticeBar.h"
#include "Products/Mirell/Devices/Cameras/CWPDDeviceManager.h"
#include "Products/Mirell/Import/Commands.h"
#include "Products/Mirell/Import/Dialog/ChooseImportSource.h"
#include "Products/Mirell/Import/Dialog/CImportDialog.h"
#include "Products/Mirell/Import/ImportFrom.h"
#include "Products/Mirell/Import/KnownCard.h"
#include "Products/Mirell/Import/Progress/CImportSmallDlg.h"
#include "Products/Mirell/Import/Run/CImportHistory.h"
#include "Products/Mirell/Import/Source/CFolderImportController.h"
#include "Products/Mirell/Import/Source/CWPDController.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/Shell/Switches.h"

#include <QRegularExpression>
#include <QUrl>

#include <cerrno>
#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using orv::Str;

namespace {

FindKnownCard s_findKnownCard;

// One import at a time. True: there is one, and the person sees its window.
bool ShowRunningImport()
{
    auto* const engine = CBackgroundEngine::Instance();
    const std::vector<int> running = engine ? engine->GetTaskIds(BackgroundTaskType::Import) : std::vector<int>();
    return !running.empty() && engine->ActivateTask(running.front());
}

std::shared_ptr<IImportController> OpenSource(CDataManager& data, const ImportSource& source)
{
    if (source.kind != ImportSource::Kind::Device)
        return std::make_shared<CFolderImportController>(data, source.path);
    for (const ImportDevices& devices : GetImportDevices())
        if (auto controller = devices.open(data, source))
            return controller;
    return {};
}

// Nothing when there is nothing to choose from; the person knows why.
std::optional<FoundForImport> ListSource(
    QWidget* owner, CDataManager& data, const ImportSource& source, const FindKnownCard& findCard)
{
    FoundForImport found{data, source, nullptr, {}};
    orv::Error error{"it isn't connected", ENODEV};
    QStringList unreadable;
    const auto listed = CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(21534, "Import from %1").arg(source.name),
            .text = Str(220, "Preparing the import…"),
            .work = [&](MP_Callbacks& progress) {
                found.controller = OpenSource(data, source);
                auto listing = found.controller
                    ? found.controller->CollectItems([&](int) { return !progress.IsCancelled(); })
                    : tl::unexpected(error);
                if (listing) {
                    found.items = std::move(listing->items);
                    unreadable = std::move(listing->unreadable);
                    CImportHistory(data, source).MarkImported(found.items);
                    found.card = findCard ? findCard(data, source) : std::nullopt;
                    if (found.card && found.card->deletes.value_or(false))
                        OfferWhatMayGo(found.items, found.card->deletion, source);
                } else {
                    error = listing.error();
                    if (error.code == ENOENT) // it is no file, but a card that was pulled out
                        error.code = ENODEV;
                }
                return listing.has_value();
            }});
    if (listed == ORV_ProgressMarqueeResult::Cancelled)
        return {};
    if (listed == ORV_ProgressMarqueeResult::Failed) {
        MirellMessageBox(owner,
            error.code == 0 ? ExplainImportError(error)
                            : Str(263117, "“%1” can't be read. %2").arg(source.name, ExplainImportError(error)));
        return {};
    }
    if (!unreadable.isEmpty()) {
        std::ranges::transform(unreadable, unreadable.begin(), orv::ToDisplayName);
        MirellMessageBox(owner,
            Str(263118, "Some of “%1” can't be read, so the pictures there are missing from the import:")
                .arg(source.name, orv::ShortList(unreadable)));
    }
    if (!found.items.empty())
        return found;
    if (unreadable.isEmpty())
        MirellMessageBox(owner, Str(263110, "“%1” holds no pictures.").arg(source.name), MessageButtons::Ok,
            MessageIcon::Information);
    return {};
}

class CImportFeature final : public IManageFeature {
public:
    explicit CImportFeature(IManageHost& host)
        : m_host(host)
    {
        On(Cmd::ImportFromCard, [this] { Import(ImportSource::Kind::Card); });
        On(Cmd::ImportFromDisc, [this] { Import(ImportSource::Kind::Disc); });
        On(Cmd::ImportFromFolder, [this] { ImportFolder(); });
    }

    // The window of the import goes with this one.
    bool MayClose() override
    {
        const auto* const engine = CBackgroundEngine::Instance();
        if (!engine || !engine->HasTasks(BackgroundTaskType::Import)
            || !m_host.GetFrameWnd()->findChild<CImportSmallDlg*>(QString(), Qt::FindDirectChildrenOnly))
            return true;
        return MirellMessageBox(m_host.GetFrameWnd(), Str(21547, "An import is still running. Stop it?"),
                   MessageButtons::YesNo, MessageIcon::Question,
                   {.action = Str(263100, "Stop"),
                       .defaultAnswer = MessageAnswer::No,
                       .refusal = Str(263101, "Continue")})
            == MessageAnswer::Yes;
    }

private:
    void Import(ImportSource::Kind kind)
    {
        if (ShowRunningImport())
            return;
        if (const auto source = ChooseImportSource(m_host.GetFrameWnd(), kind))
            ImportFrom(m_host, *source);
    }
    void ImportFolder()
    {
        if (ShowRunningImport())
            return;
        const DirEntryRefCountPtr shown = m_host.GetSingleFolder();
        const QString folder = orv::BrowseForFolderDialog(
            m_host.GetFrameWnd(), shown ? shown->GetPath() : QString(), Str(21655, "Choose the folder to import from"));
        if (!folder.isEmpty())
            ImportFrom(m_host, DescribeImportSource(folder));
    }

    IManageHost& m_host;
};

// Says in the Manage window that a card was put in or a camera plugged in, until it is taken out.
class CCardNotices final : public CNewsListener {
public:
    explicit CCardNotices(IApplication& application)
        : m_application(application)
    {
        m_watch.Start([this](const Volumes& arrived, const Volumes& removed) {
            m_application.Port().Post([this, removed] {
                for (const orv::Volume& volume : removed)
                    TakeBack(volume.mountPoint);
            });
            for (const orv::Volume& volume : arrived) // none waits for another one that is slow, or stays silent
                m_looks.Start(
                    u"Look for a card"_s, [port = m_application.Port(), place = volume.mountPoint](auto& quit) {
                        if (!orv::WaitForDisk(place, quit.GetStopToken()))
                            return;
                        const ImportSource source = DescribeImportSource(place);
                        if (source.kind == ImportSource::Kind::Card && HoldsPictures(source.path))
                            port.Post([source] {
                                if (auto* const notices = Service<CCardNotices>())
                                    notices->Tell(source);
                            });
                    });
        });
    }

    // Cameras come and go as volumes do.
    void OnVolumeChanged(const orv::Volume& volume, bool isThere) override
    {
        for (const ImportSource& camera : FindCameras())
            if (isThere && camera.folder == volume.mountPoint)
                Tell(camera);
        if (!isThere)
            TakeBack(volume.mountPoint);
    }

    void TakeBack(const ImportSource& card) { TakeBack(GetPlace(card)); } // somebody has begun to import it

private:
    using Volumes = std::vector<orv::Volume>;

    static const QString& GetPlace(const ImportSource& card)
    {
        return card.kind == ImportSource::Kind::Device ? card.folder : card.path;
    }

    void Tell(const ImportSource& card)
    {
        IManageHost* host = m_application.GetModeRegistry().FindManageWindowForCommand();
        m_application.GetModeRegistry().ForEachBrowser([&](IBrowser& browser) {
            if (!host) // who is in another mode sees it on the way back
                host = dynamic_cast<IManageHost*>(&browser);
        });
        const bool isCamera = card.kind == ImportSource::Kind::Device;
        const QString& place = GetPlace(card);
        if (!host || m_notices.value(place))
            return;
        const QString text = isCamera ? Str(265013, "“%1” is connected.").arg(card.name)
                                      : Str(263111, "“%1” was put in. It holds pictures.").arg(card.name);
        m_notices[place] = new CNoticeBar(
            host->GetFrameWnd(), text, Str(263112, "Import…"), [host, card] { ImportFrom(*host, card); });
    }

    void TakeBack(const QString& card)
    {
        if (const QPointer<CNoticeBar> notice = m_notices.take(card))
            notice->deleteLater(); // its button may be at work
    }

    IApplication& m_application;
    QHash<QString, QPointer<CNoticeBar>> m_notices; // by the place of the card
    orv::CThreadStore m_looks;
    orv::CVolumeWatch m_watch; // last
};

// A camera by its name, number or "[port]". When none has it, the only one that is connected is meant.
std::optional<ImportSource> FindDetectedCamera(QWidget* owner, const QString& name)
{
    static bool s_isLooking = false; // desktops may tell of each memory of a phone
    if (std::exchange(s_isLooking, true))
        return {};
    const auto done = qScopeGuard([] { s_isLooking = false; });
    const auto isMeant = [&](const ImportSource& camera) {
        const auto device = CWPDDeviceManager::Get().FindDevice(camera.folder);
        return camera.name.compare(name, Qt::CaseInsensitive) == 0 || camera.path == name
            || (device && name == u"[%1]"_s.arg(QString::fromStdString(device->GetIdentity().port)));
    };
    std::vector<ImportSource> cameras;
    const auto looked = CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(263080, "Import"),
            .text = Str(25838, "Looking for connected devices…"),
            .work = [&](MP_Callbacks& progress) {
                CWPDDeviceManager::Get().WaitForFirstLook();
                // The desktop tells of it as soon as it is plugged in. Until it answers takes a moment, and a phone may
                // have been there before.
                const auto end = std::chrono::steady_clock::now() + 5s;
                while (std::ranges::none_of(cameras = FindCameras(), isMeant) && !progress.IsCancelled()
                    && std::chrono::steady_clock::now() < end)
                    std::this_thread::sleep_for(100ms);
                return true;
            }});
    if (looked != ORV_ProgressMarqueeResult::Succeeded)
        return {};
    for (const ImportSource& camera : cameras)
        if (cameras.size() == 1 || isMeant(camera))
            return camera;
    MirellMessageBox(owner, Str(29838, "No scanner or camera was found. Check that it is switched on and connected."),
        MessageButtons::Ok, MessageIcon::Information);
    return {};
}

// The name in "wia:EOS 5D", or the one that desktops give a camera: "gphoto2://Canon_EOS_5D_0123/", or where they show
// its files, "/run/user/1000/gvfs/gphoto2:host=Canon_EOS_5D_0123". Of folders and cards: nothing.
QString FindCameraName(const QString& detected)
{
    static const QRegularExpression s_camera(u"(?|^wia:(.+)|^\\w+://([^/]+)|/gvfs/(?:gphoto2|mtp):host=([^/]+))"_s,
        QRegularExpression::CaseInsensitiveOption);
    return QUrl::fromPercentEncoding(s_camera.match(detected).captured(1).toUtf8());
}

// The desktop has found a card or camera: "--detect /media/anna/EOS", "--detect=wia:EOS 5D".
CModeFrameWnd* ImportDetected(const CDirRefTable& entries, const QString& value)
{
    IApplication& application = *Application();
    IManageHost* host = application.GetModeRegistry().FindManageWindowForCommand();
    if (!host)
        host = application.OpenManageWindow();
    const QString path = entries.IsEmpty() ? value : entries[0]->GetPath();
    if (!host || path.isEmpty())
        return nullptr;
    CModeFrameWnd* const frame = host->GetFrameWnd();
    const QString camera = FindCameraName(path);
    frame->Port().Post([=] {
        const auto source
            = camera.isEmpty() ? std::optional(DescribeImportSource(path)) : FindDetectedCamera(frame, camera);
        if (source)
            ImportFrom(*host, *source);
    });
    return frame;
}

} // namespace

bool ImportFrom(IManageHost& host, const ImportSource& source, const FindKnownCard& findCard)
{
    static bool s_isOpen = false;
    if (ShowRunningImport() || std::exchange(s_isOpen, true))
        return false;
    bool hasBegun = false;
    QWidget* const frame = host.GetFrameWnd();
    if (auto found = ListSource(frame, *host.GetDataManager(), source, findCard ? findCard : s_findKnownCard)) {
        PlaceholderStyle placeholders(*host.GetOptions()->Get<orv::CBrowserOptions>().Lock());
        if (!placeholders.dates)
            placeholders.dates = {u"yyyy-MM-dd"_s, {}}; // so that names sort by it
        CImportDialog dialog(frame, std::move(*found), placeholders);
        hasBegun = dialog.exec() == QDialog::Accepted;
        if (hasBegun) {
            CImportSmallDlg::Start(host, dialog.MakeSession());
            if (auto* const notices = Service<CCardNotices>())
                notices->TakeBack(source);
        }
    }
    s_isOpen = false;
    return hasBegun;
}

void SetKnownCards(FindKnownCard find)
{
    s_findKnownCard = std::move(find);
}

void JoinImport()
{
    const auto findCameras = [] {
        CWPDDeviceManager::Get().WaitForFirstLook();
        return FindCameras();
    };
    AddImportDevices({.find = findCameras, .open = OpenCamera});
    AddManageFeature<CImportFeature>();
    AddService<CCardNotices>();
    AddSwitch("detect", ImportDetected);
    orv::RegisterToolPresets<ImportSettings>({orv::CORVPreset::PRESET_IMPORT, u"Import"_s});
}
