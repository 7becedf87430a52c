// What people see of the background engine: a word in the status bar, and its window.
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/BackgroundTasks/CBackgroundEngineDlg.h"
#include "Products/Mirell/BackgroundTasks/Commands.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QMenu>

using orv::Str;

namespace {

class CTaskIndicator {
public:
    explicit CTaskIndicator(CModeFrameWnd& frame)
        : m_frame(frame)
        , m_sign(new CMirellStatusBarAnimation(frame.StatusBar(), {}))
    {
        m_sign->SetClicked([this] { ShowFirst(); });
        m_sign->SetContextMenu([this](const QPoint& place) { OpenMenu(place); });
        m_sign->SetTextProvider(Describe);
        m_sign->setToolTip(Str(264080, "Background tasks"));
    }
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
    // An import has a window of its own, which was folded into this sign.
    void ShowFirst() const
    {
        auto* const engine = CBackgroundEngine::Instance();
        const std::vector<int> imports = engine ? engine->GetTaskIds(BackgroundTaskType::Import) : std::vector<int>();
        if (imports.empty() || !engine->ActivateTask(imports.front()))
            Open();
    }

    struct Waiting {
        std::optional<BackgroundTaskInfo> first; // that hasn't failed
        int others = 0;
    };
    static Waiting Look()
    {
        auto* const engine = CBackgroundEngine::Instance();
        const std::vector<int> ids = engine ? engine->GetTaskIds() : std::vector<int>();
        for (size_t i = 0; i < ids.size(); ++i)
            if (auto task = engine->GetTaskInfo(ids[i]); task && task->status != BackgroundTaskStatus::Failed)
                return {std::move(task), int(ids.size() - i) - 1};
        return {};
    }
    static QString Describe()
    {
        const auto [first, others] = Look();
        return !first    ? QString()
            : others > 0 ? Str(264082, "%1 and %2 more").arg(first->description).arg(others)
                         : first->description;
    }
    void Show()
    {
        if (const std::optional<BackgroundTaskInfo> first = Look().first)
            m_sign->SetProgress({}, first->percent, 100);
        else
            m_sign->Stop();
    }
    void OpenMenu(const QPoint& place) const
    {
        QMenu menu;
        menu.addAction(Str(264080, "Background tasks"), [this] { Open(); });
        menu.addAction(Str(264081, "Cancel all"), [] {
            if (auto* const engine = CBackgroundEngine::Instance())
                engine->CancelAllTasks();
        });
        menu.exec(place);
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
    void OnStarted() override { m_indicator.Follow(); }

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
        if (!engine || std::exchange(m_hasPaused, isActive) == isActive)
            return;
        s_windows += isActive ? 1 : -1;
        s_windows > 0 ? engine->Pause() : engine->Resume();
    }

private:
    static inline int s_windows = 0; // in which somebody edits
    bool m_hasPaused = false;
};

} // namespace

void JoinBackgroundTasks()
{
    AddManageFeature<CTasksInManage>();
    AddViewerFeature<CTasksInView>();
    AddViewerFeature<CPauseWhileEditing>();
}
