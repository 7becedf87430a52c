// What people see of the background engine: a word in the status bar, and its window.
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/BackgroundTasks/CBackgroundEngineDlg.h"
#include "Products/Mirell/BackgroundTasks/Commands.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

using orv::Str;

namespace {

class CTaskIndicator {
public:
    explicit CTaskIndicator(CModeFrameWnd& frame)
        : m_frame(frame)
        , m_sign(new CMirellStatusBarAnimation(frame.StatusBar(), {}))
    {
        m_sign->SetClicked([this] { Open(); });
        m_sign->setToolTip(Str(264080, "Background tasks"));
    }
    // The engine starts after the first paint.
    void Follow()
    {
        auto* const engine = CBackgroundEngine::Instance();
        if (!engine || m_isFollowing)
            return;
        m_isFollowing = true;
        QObject::connect(engine, &CBackgroundEngine::TasksChanged, m_sign, [this] { Show(); });
        Show();
    }
    void Open() const
    {
        if (auto* const engine = CBackgroundEngine::Instance())
            CBackgroundEngineDlg::Open(&m_frame, *engine);
    }

private:
    void Show()
    {
        auto* const engine = CBackgroundEngine::Instance();
        const std::vector<int> ids = engine->GetTaskIds();
        const auto first = std::ranges::find_if(ids, [&](int id) {
            const auto task = engine->GetTaskInfo(id);
            return task && task->status != BackgroundTaskStatus::Failed;
        });
        const auto task = first == ids.end() ? std::nullopt : engine->GetTaskInfo(*first);
        if (!task)
            return m_sign->Stop();
        const int others = int(ids.end() - first) - 1;
        m_sign->SetProgress(
            others > 0 ? Str(264082, "%1 and %2 more").arg(task->description).arg(others) : task->description,
            task->percent, 100);
    }

    CModeFrameWnd& m_frame;
    CMirellStatusBarAnimation* m_sign; // the status bar's
    bool m_isFollowing = false;
};

class CTasksInManage final : public IManageFeature {
public:
    explicit CTasksInManage(IManageHost& host)
        : m_indicator(*host.GetFrameWnd())
    {
        On(Cmd::ShowBackgroundTasks, [this] { m_indicator.Open(); });
    }
    void OnStarted() override { startTimer(1000); }

protected:
    void timerEvent(QTimerEvent* event) override
    {
        if (CBackgroundEngine::Instance()) {
            killTimer(event->timerId());
            m_indicator.Follow();
        }
    }

private:
    CTaskIndicator m_indicator;
};

class CTasksInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CTasksInView(IViewerHost& host)
        : CViewerFeature(host)
        , m_indicator(Frame())
    {
        On(Cmd::ShowBackgroundTasks, [this] { m_indicator.Open(); });
    }
    void OnActive(bool isActive) override
    {
        if (isActive)
            m_indicator.Follow();
    }

private:
    CTaskIndicator m_indicator;
};

// Edit and Develop need the machine for what the person does.
class CPauseWhileEditing final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit, AppMode::Develop};
    using CViewerFeature::CViewerFeature;
    ~CPauseWhileEditing() override { OnActive(false); }

    void OnActive(bool isActive) override
    {
        auto* const engine = CBackgroundEngine::Instance();
        if (!engine || std::exchange(m_isActive, isActive) == isActive)
            return;
        isActive ? engine->Pause() : engine->Resume();
    }

private:
    bool m_isActive = false;
};

} // namespace

void JoinBackgroundTasks()
{
    AddManageFeature<CTasksInManage>();
    AddViewerFeature<CTasksInView>();
    AddViewerFeature<CPauseWhileEditing>();
}
