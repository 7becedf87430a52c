#include "Products/Mirell/App/ModeRegistry.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"

#include <QApplication>
#include <QPointer>

std::shared_ptr<CAssociatedModes> ModeRegistry::FindGroup(const IModeInterface* frame) const
{
    const auto found = std::ranges::find_if(m_groups, [&](const auto& group) { return group->Contains(frame); });
    return found == m_groups.end() ? nullptr : *found;
}

void ModeRegistry::CloseGroup(const IModeInterface* frame)
{
    const auto group = FindGroup(frame);
    if (!group)
        return;
    std::erase(m_groups, group);
    // The frames that were opened from others go first.
    const auto frames = group->GetFrames();
    for (auto each = frames.rbegin(); each != frames.rend(); ++each) {
        group->Remove(*each);
        CModeFrameWnd* window = (*each)->GetFrameWnd();
        window->hide();
        window->deleteLater();
        // A window saves its settings last of all, into options that the group owns.
        QObject::connect(window, &QObject::destroyed, [group] {});
    }
    if (onGroupClosed)
        onGroupClosed();
}

void ModeRegistry::CloseAllModeFrames()
{
    ForEachModeFrame([](IModeInterface& frame) { frame.GetFrameWnd()->close(); });
}

void ModeRegistry::ForEachModeFrame(const std::function<void(IModeInterface&)>& call) const
{
    std::vector<std::pair<QPointer<CModeFrameWnd>, IModeInterface*>> frames;
    for (const auto& group : m_groups)
        for (IModeInterface* frame : group->GetFrames())
            frames.emplace_back(frame->GetFrameWnd(), frame);
    for (const auto& [window, frame] : frames)
        if (window && FindGroup(frame))
            call(*frame);
}

void ModeRegistry::ForEachBrowser(const std::function<void(IBrowser&)>& call) const
{
    ForEachModeFrame([&](IModeInterface& frame) {
        if (auto* browser = dynamic_cast<IBrowser*>(&frame))
            call(*browser);
    });
}

void ModeRegistry::BringModeFramesToFront() const
{
    ForEachModeFrame([](IModeInterface& frame) {
        CModeFrameWnd* window = frame.GetFrameWnd();
        if (!window->isVisible())
            return;
        if (window->isMinimized())
            window->showNormal();
        window->raise();
        window->activateWindow();
    });
}

IBrowser* ModeRegistry::FindManageWindowForCommand() const
{
    IBrowser* found = nullptr;
    for (const auto& group : m_groups) {
        if (group->mode != AppMode::Manage)
            continue;
        for (IModeInterface* frame : group->GetFrames()) {
            auto* browser = dynamic_cast<IBrowser*>(frame);
            const QWidget* window = frame->GetFrameWnd();
            if (!browser || !window->isVisible() || !window->isEnabled())
                continue;
            if (window->isActiveWindow())
                return browser;
            if (!found)
                found = browser;
        }
    }
    return found;
}
