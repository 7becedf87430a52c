// The modes that the program has, and the one way from one to another.
//
//     void JoinMedia() { AddMode<CMediaFrameWnd>(AppMode::Media); }
//
// From then on every window shows its button. The frame is a CModeFrameWnd and an IModeFrame; each window group makes
// its own when it first goes there. Edit and Develop are no frames but sub-modes of View: see SubModes/.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/Shell/CAssociatedModes.h"

#include <functional>

inline constexpr AppMode AllModes[] = {AppMode::Manage, AppMode::Media, AppMode::View, AppMode::Develop, AppMode::Edit,
    AppMode::People, AppMode::Online, AppMode::Dashboard};

// What the mode that is left gives to the next.
struct ModeHandOver {
    CDirRefTable entries = {};        // the pictures to go through
    DirEntryRefCountPtr current = {}; // the one that was looked at
    DirEntryRefCountPtr folder = {};  // for a window that has none yet
    CDirRefTable chosen = {};         // selected there, too, as far as they are listed

    // Filled in on the way.
    AppMode from = AppMode::None, to = AppMode::None;
    bool isNew = false; // the frame was built for this
};

class IModeFrame {
public:
    [[nodiscard]] virtual AppMode GetFrameMode() const = 0;
    // It is built, has the place of the one that is left, and is shown afterwards.
    virtual void TakeOver(const ModeHandOver& handOver) = 0;
    // The program was told to end, and nobody may be asked: what isn't saved goes to a safe place first.
    virtual void PrepareToEnd(std::function<void()> then) { then(); }

protected:
    ~IModeFrame() = default;
};

struct ModeInfo {
    AppMode mode;
    std::function<CModeFrameWnd*(const std::shared_ptr<CAssociatedModes>&)> makeFrame; // none for a sub-mode
    std::function<bool(CModeFrameWnd& from)> mayOpen;                                  // tells the person why not
    std::function<bool(const DirEntryRefCountPtr&)> canOpen = {};                      // without: every entry
    std::function<QString(const DirEntryRefCountPtr&)> explain = {}; // why it can't be opened; empty: only that
};
void AddMode(ModeInfo mode);

template<class Frame>
void AddMode(AppMode mode, std::function<bool(CModeFrameWnd& from)> mayOpen = {})
{
    AddMode({mode, [](const auto& group) -> CModeFrameWnd* { return new Frame(group, &group->GetOptions()); },
        std::move(mayOpen)});
}

[[nodiscard]] bool HasMode(AppMode mode);
// One more, which the group doesn't know: a part of another window. See IManagePart.
[[nodiscard]] CModeFrameWnd* MakeFrame(AppMode mode, const std::shared_ptr<CAssociatedModes>& group);
[[nodiscard]] bool MayOpenMode(AppMode mode, CModeFrameWnd& from); // before that window gives anything up
[[nodiscard]] bool CanOpenIn(AppMode mode, const DirEntryRefCountPtr& entry);
void TellThatItCantOpen(AppMode mode, const DirEntryRefCountPtr& entry, CModeFrameWnd& from);
[[nodiscard]] AppMode FrameModeOf(AppMode mode); // View for its sub-modes

[[nodiscard]] CModeFrameWnd* GetSeenFrame(const CAssociatedModes& group); // null: none is seen

// The group's frame of that mode takes the place of the one that is seen, which is hidden as it is. Null, and nothing
// has changed, when the program has no such mode.
CModeFrameWnd* SwitchMode(const std::shared_ptr<CAssociatedModes>& group, AppMode mode, ModeHandOver handOver = {});
