#include "Products/Mirell/PeopleService/CPeopleService.h"

#include "Common/Faces/FaceThresholds.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CScannerOptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Shell/Services.h"

#include <QLocale>

using namespace std::chrono_literals;

namespace {

FaceSettings ReadSettings(const IApplication& application)
{
    FaceSettings settings = MakeFaceSettings(*application.GetOptions()->Get<orv::CFaceDetectionOptions>().Lock());
    settings.takesNames = application.GetOptions()->Get<orv::CScannerOptions>()->importFaceData;
    return settings;
}

} // namespace

CPeopleService::CPeopleService(IApplication& application)
    : m_application(application)
    , m_people(std::make_shared<CCatalogPeople>(application.GetDataManager(), ReadSettings(application)))
{
    connect(&m_progressTimer, &QTimer::timeout, this, &CPeopleService::ShowProgress);
    m_people->Detection().AddListener({.started = [this](const DirEntryJob&, ORVThread::JobBackgroundEngineJobId) {
        m_port.Post([this] {
            if (!m_progressTimer.isActive())
                m_progressTimer.start(500ms);
        });
    }});
    m_people->Start();
}

CPeopleService::~CPeopleService()
{
    m_port.Close();
    m_threads.QuitAll(true);
    m_people->Stop();
    for (const auto& [frame, progress] : m_progress)
        delete progress;
}

void CPeopleService::SetPaused(bool paused)
{
    if (paused)
        return m_people->Suspend();
    m_threads.Start(QStringLiteral("Read persons"), [this](auto&) {
        m_people->Persons().Reload(); // the work may have changed everything
        m_people->Resume();
    });
}

void CPeopleService::OnOptionsSaved()
{
    m_people->SetSettings(ReadSettings(m_application));
}

void CPeopleService::CancelDetection()
{
    if (std::exchange(m_isCancelling, true))
        return;
    ShowProgress();
    m_threads.Start(QStringLiteral("Cancel faces"), [this](auto&) {
        m_people->CancelDetection();
        m_port.Post([this] { m_isCancelling = false; });
    });
}

void CPeopleService::ShowProgress()
{
    const CCatalogPeople::Progress work = m_people->GetProgress();
    if (work.waiting == 0 && !m_isCancelling) {
        m_progressTimer.stop();
        m_total = 0;
        for (const auto& [frame, progress] : std::exchange(m_progress, {}))
            if (progress)
                progress->End();
        return;
    }
    m_total = std::max(m_total, work.waiting);
    const QString text = m_isCancelling ? orv::Str(41035, "Stopping the search for faces…")
        : work.isLoading
        ? orv::Str(41011, "Preparing to look for faces…")
        : orv::Str(32206, "Looking for faces: %1 left").arg(QLocale().toString(static_cast<qulonglong>(work.waiting)));
    m_application.GetModeRegistry().ForEachModeFrame([&](IModeInterface& mode) {
        CModeFrameWnd* const frame = mode.GetFrameWnd();
        if (!mode.IsActivated() || !frame->StatusBar())
            return;
        QPointer<CMirellStatusBarAnimation>& progress = m_progress[frame];
        if (!progress) {
            progress = new CMirellStatusBarAnimation(frame->StatusBar(), [this] { CancelDetection(); });
            progress->setObjectName("FaceSearch");
        }
        progress->SetProgress(text, static_cast<int>(m_total - work.waiting), static_cast<int>(m_total));
    });
}

void JoinPeopleService()
{
    AddService<CPeopleService>(ServiceStart::BeforeWindows); // the first scan asks for it; it only begins to wait
    OnOptionsSaved([](const OptionsChange& change) {
        if (auto* const service = Service<CPeopleService>();
            service && (change.wasReset || change.mask & OptionsChanged::FaceDetection))
            service->OnOptionsSaved();
    });
}
