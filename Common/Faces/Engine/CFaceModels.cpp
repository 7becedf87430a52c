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
#include <optional>
#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

QString GetModelFolder()
{
    return orv::GetProgramFolder() + u"/Models"_s;
}

std::atomic<int> s_leftErrands = 0; // that go on, though nobody waits for them any more

// Has a thread of its own do work that can't be stopped for seconds on a busy machine, and leaves it alone when it was
// cancelled: nothing then. So the work holds all that it needs.
template<class Work>
auto Await(Work work, const Cancelled& cancelled) -> std::optional<std::invoke_result_t<Work>>
{
    // Those that were left alone end first: on a busy machine they would pile up, each with its picture and networks.
    while (s_leftErrands > 0) {
        if (IsCancelled(cancelled))
            return {};
        std::this_thread::sleep_for(20ms);
    }
    auto errand = std::make_shared<std::packaged_task<std::invoke_result_t<Work>()>>(std::move(work));
    auto answer = errand->get_future();
    const auto isLastToGo = [isOver = std::make_shared<std::atomic<bool>>(false)] { return isOver->exchange(true); };
    const orv::ThreadId thread = orv::ThreadLib::Create(
        [errand = std::move(errand), isLastToGo]() mutable {
            (*errand)();
            errand.reset(); // with networks that nobody takes: they must be gone before the program may end
            if (isLastToGo())
                --s_leftErrands;
        },
        u"Face networks"_s);
    orv::ThreadLib::SetPriority(thread, orv::ThreadPriority::BelowNormal);
    if (!orv::ThreadLib::Resume(thread))
        return {};
    while (answer.wait_for(20ms) != std::future_status::ready)
        if (IsCancelled(cancelled)) {
            answer = {};
            ++s_leftErrands;
            if (isLastToGo()) // it has ended just now
                --s_leftErrands;
            // The program may end before the work does. What it still uses mustn't be taken down then, and everything
            // of value has been written before `main` returned.
            on_exit(
                [](int status, void*) {
                    if (s_leftErrands == 0)
                        return;
                    std::fflush(nullptr);
                    _exit(status);
                },
                nullptr);
            return {};
        }
    return answer.get();
}

} // namespace

orv::Result<std::vector<DetectedFace>> CFaceDetection::DetectFaces(const orv::CDIBPtr& page, const Cancelled& cancelled)
{
    const auto isWanted = std::make_shared<std::atomic<bool>>(true);
    const auto answer = Await(
        [=, networks = m_networks] {
            return networks->Detect(orv::ToVisionImage(page), [=](int, int) { return isWanted->load(); });
        },
        cancelled);
    if (!answer) {
        *isWanted = false;
        m_networks.reset();
        return orv::Failure("stopped", orv::IVision::Stopped);
    }
    const auto& found = *answer;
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

std::shared_ptr<CFaceDetection> CFaceModels::Borrow(const Cancelled& cancelled)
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
        const auto vision = Await([] { return orv::GetVision(); }, cancelled);
        if (!vision)
            return {};
        if (!*vision) {
            qWarning("%s", vision->error().message.c_str());
            SetProblem(orv::Str(172003, "No faces can be found: “%1” can't be loaded.").arg(u"Vision"_s));
            return {};
        }
        auto loaded = Await([=] { return (**vision)->LoadFaceNetworks(orv::ToFileBytes(folder)); }, cancelled);
        if (!loaded)
            return {};
        auto& networks = *loaded;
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
