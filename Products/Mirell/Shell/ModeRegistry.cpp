#include "Products/Mirell/Shell/ModeRegistry.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/Shell/IManageHost.h"

#include <QApplication>
#include <QPointer>

#include <ranges>

void BringToFront(QWidget& window)
{
    if (window.isMinimized())
        window.setWindowState(window.windowState().setFlag(Qt::WindowMinimized, false));
    window.raise();
    window.activateWindow();
}

bool TakesRequests(const QWidget& frame)
{
    const QWidget* owner = QApplication::activeModalWidget();
    while (owner && owner != &frame)
        owner = owner->parentWidget();
    return frame.isVisible() && !owner;
}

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
        HideFrame(*window); // its layout is stored when it goes
        window->deleteLater();
        // A window saves its settings last of all, into options that the group owns.
        QObject::connect(window, &QObject::destroyed, [group] {});
    }
    if (onGroupClosed)
        onGroupClosed();
}

void ModeRegistry::CloseAllModeFrames()
{
    // The one that is seen speaks for its group: it knows where the window stands, and what isn't saved yet. Some only
    // bring back the one that they were opened from; so the last comes first.
    std::vector<QPointer<CModeFrameWnd>> windows;
    ForEachModeFrame([&](IModeInterface& frame) { windows.emplace_back(frame.GetFrameWnd()); });
    for (const QPointer<CModeFrameWnd>& window : std::views::reverse(windows))
        if (window && window->isVisible())
            window->close();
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
        if (frame.GetFrameWnd()->isVisible())
            BringToFront(*frame.GetFrameWnd());
    });
}

IManageHost* ModeRegistry::FindManageWindowForCommand() const
{
    IManageHost* found = nullptr;
    for (const auto& group : m_groups)
        if (auto* browser = group->Get<IManageHost>(); browser && TakesRequests(*browser->GetFrameWnd()))
            if (!found || browser->GetFrameWnd()->isActiveWindow())
                found = browser;
    return found;
}
