// ModeRegistry: all window groups, in the order in which they were opened, and the walks over their frames.
//
// News about files goes to every window that may show them, whatever group it belongs to. User-interface thread
// only; what workers report comes through the callbacks of HostCallbacks.cpp.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/Shell/CAssociatedModes.h"

#include <functional>

class IBrowser;
class IManageHost;
class QWidget;

void BringToFront(QWidget& window);                     // also out of the task bar, as large as it was
[[nodiscard]] bool TakesRequests(const QWidget& frame); // it is seen, and nothing holds it up

class ModeRegistry {
public:
    // A new group with its first frame, which isn't built or shown yet.
    template<class Frame>
    Frame* CreateGroup(CDataManager& dataManager, std::shared_ptr<orv::COptions> options, AppMode mode)
    {
        auto group = std::make_shared<CAssociatedModes>(dataManager, std::move(options));
        group->mode = mode;
        auto* frame = new Frame(group, &group->GetOptions());
        group->Add(frame);
        m_groups.push_back(std::move(group));
        return frame;
    }

    [[nodiscard]] std::shared_ptr<CAssociatedModes> FindGroup(const IModeInterface* frame) const;
    [[nodiscard]] const std::vector<std::shared_ptr<CAssociatedModes>>& GetGroups() const { return m_groups; }

    void CloseGroup(const IModeInterface* frame); // all windows of the frame's group
    std::function<void()> onGroupClosed;
    void CloseAllModeFrames(); // each window may refuse

    // Frames are collected first: one that closes meanwhile doesn't disturb the walk.
    void ForEachModeFrame(const std::function<void(IModeInterface&)>& call) const;
    void ForEachBrowser(const std::function<void(IBrowser&)>& call) const; // frames that browse
    void BringModeFramesToFront() const;

    // The Manage window that has the focus, else the first that is seen; null when there is none.
    [[nodiscard]] IManageHost* FindManageWindowForCommand() const;

private:
    std::vector<std::shared_ptr<CAssociatedModes>> m_groups;
};
