#include "Common/Faces/Engine/CFaceModels.h"

#include "Common/PImage/CDIB.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Threads/ThreadLib.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Vision/VisionModule.h"

#include <malloc.h>
#include <unistd.h>

#include <atomic>
#include <future>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

QString GetModelFolder()
{
    return orv::GetProgramFolder() + u"/Models"_s;
}

using FoundFaces = orv::Result<std::vector<orv::FoundFace>>;

// One search of a page, on a thread of its own.
struct Pass {
    std::shared_ptr<orv::IFaceNetworks> networks;
    orv::CDIBPtr page;
    std::atomic<bool> isWanted = true;
    std::promise<FoundFaces> found{};

    void Run()
    {
        ++s_running;
        FoundFaces result = networks->Detect(orv::ToVisionImage(page), [this](int, int) { return isWanted.load(); });
        --s_running;
        found.set_value(std::move(result));
    }
    static inline std::atomic<int> s_running = 0;
};

// The program may end before the pass does. What the pass still uses mustn't be taken down then, and everything of
// value has been written before `main` returned.
void LeaveAlone(Pass& pass)
{
    pass.isWanted = false;
    on_exit(
        [](int status, void*) {
            if (Pass::s_running == 0)
                return;
            std::fflush(nullptr);
            _exit(status);
        },
        nullptr);
}

} // namespace

orv::Result<std::vector<DetectedFace>> CFaceDetection::DetectFaces(const orv::CDIBPtr& page, const Cancelled& cancelled)
{
    const auto pass = std::make_shared<Pass>(m_networks, page);
    auto answer = pass->found.get_future();
    const orv::ThreadId thread = orv::ThreadLib::Create([pass] { pass->Run(); }, u"Faces of a page"_s);
    orv::ThreadLib::SetPriority(thread, orv::ThreadPriority::BelowNormal);
    if (!orv::ThreadLib::Resume(thread))
        return orv::Failure("there is no thread for the search");
    while (answer.wait_for(20ms) != std::future_status::ready)
        if (IsCancelled(cancelled)) {
            LeaveAlone(*pass);
            m_networks.reset();
            return orv::Failure("stopped", orv::IVision::Stopped);
        }
    const FoundFaces found = answer.get();
    if (!found)
        return tl::unexpected(found.error());
    std::vector<DetectedFace> faces;
    const double width = page->GetWidth(), height = page->GetHeight();
    for (const orv::FoundFace& face : *found)
        faces.push_back({{.x = face.x / width,
                             .y = (height - face.y - face.height) / height,
                             .width = face.width / width,
                             .height = face.height / height},
            face});
    return faces;
}

orv::Result<orv::FaceDescriptor> CFaceDetection::GetFaceDescriptor(const orv::CDIBPtr& page, const DetectedFace& face)
{
    return m_networks->Describe(orv::ToVisionImage(page), face.found);
}

CFaceModels::CFaceModels(std::function<void()> problemChanged)
    : m_problemChanged(std::move(problemChanged))
{
}

CFaceModels::~CFaceModels() = default;

QString CFaceModels::GetProblem() const
{
    {
        const std::lock_guard lock(m_lock);
        if (!m_problem.isEmpty())
            return m_problem;
    }
    return orv::FileExists(GetModelFolder() + u"/ssd_mobilenetv1_model.bin"_s)
        ? QString()
        : orv::Str(172001, "No faces can be found: the models for it are missing.");
}

void CFaceModels::SetProblem(const QString& problem)
{
    {
        const std::lock_guard lock(m_lock);
        if (m_problem == problem)
            return;
        m_problem = problem;
    }
    m_problemChanged();
}

std::shared_ptr<CFaceDetection> CFaceModels::Borrow()
{
    std::unique_ptr<CFaceDetection> detection;
    {
        const std::lock_guard lock(m_lock);
        if (!m_free.empty()) {
            detection = std::move(m_free.back());
            m_free.pop_back();
        }
    }
    if (!detection) {
        const QString folder = GetModelFolder();
        const auto vision = orv::GetVision();
        if (!vision) {
            qWarning("%s", vision.error().message.c_str());
            SetProblem(orv::Str(172003, "No faces can be found: “%1” can't be loaded.").arg(u"Vision"_s));
            return {};
        }
        auto networks = (*vision)->LoadFaceNetworks(orv::ToFileBytes(folder));
        if (!networks) {
            qWarning("%s", networks.error().message.c_str());
            const bool isThere = orv::FileExists(folder + u"/ssd_mobilenetv1_model.bin"_s);
            SetProblem(isThere ? orv::Str(172002, "No faces can be found: the models in “%1” are damaged.").arg(folder)
                               : orv::Str(172001, "No faces can be found: the models for it are missing."));
            return {};
        }
        SetProblem({});
        detection = std::make_unique<CFaceDetection>(std::move(*networks));
    }
    return {detection.release(), [this](CFaceDetection* lent) { GiveBack(std::unique_ptr<CFaceDetection>(lent)); }};
}

void CFaceModels::GiveBack(std::unique_ptr<CFaceDetection> detection)
{
    if (!detection->IsUsable())
        return;
    const std::lock_guard lock(m_lock);
    m_free.push_back(std::move(detection));
    m_lastUse = std::chrono::steady_clock::now();
    if (!m_watch.joinable())
        m_watch = std::jthread([this](const std::stop_token& quit) { LetGoWhenIdle(quit); });
    m_changed.notify_all();
}

void CFaceModels::LetGoWhenIdle(const std::stop_token& quit)
{
    std::unique_lock lock(m_lock);
    while (!quit.stop_requested()) {
        m_changed.wait(lock, quit, [this] { return !m_free.empty(); });
        const auto end = m_lastUse + IdleTime;
        if (m_changed.wait_until(lock, quit, end, [&] { return m_lastUse + IdleTime > end; }) || quit.stop_requested())
            continue;
        auto idle = std::exchange(m_free, {});
        lock.unlock();
        idle.clear();
        malloc_trim(0); // gives back what the networks had
        lock.lock();
    }
}
