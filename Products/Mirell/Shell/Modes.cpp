#include "Products/Mirell/Shell/Modes.h"

#include "Common/Catalog/Folders/CVirtualFolder.h"
#include "Common/DesktopParts/KeysAhead.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <map>

using orv::Str;

namespace {

std::map<AppMode, ModeInfo>& Modes()
{
    static std::map<AppMode, ModeInfo> modes;
    return modes;
}

CModeFrameWnd* GetOrMakeFrame(const std::shared_ptr<CAssociatedModes>& group, AppMode mode)
{
    for (IModeInterface* each : group->GetFrames())
        if (const auto* frame = dynamic_cast<IModeFrame*>(each); frame && frame->GetFrameMode() == mode)
            return each->GetFrameWnd();
    if (!HasMode(mode))
        return nullptr;
    CModeFrameWnd* frame = MakeFrame(mode, group);
    group->Add(frame);
    return frame;
}

} // namespace

CModeFrameWnd* GetSeenFrame(const CAssociatedModes& group)
{
    for (IModeInterface* frame : group.GetFrames())
        if (frame->GetFrameWnd()->isVisible())
            return frame->GetFrameWnd();
    return nullptr;
}

void AddMode(ModeInfo mode)
{
    Modes()[mode.mode] = mode;
}

bool HasMode(AppMode mode)
{
    return Modes().contains(mode);
}

CModeFrameWnd* MakeFrame(AppMode mode, const std::shared_ptr<CAssociatedModes>& group)
{
    return Modes().at(mode).makeFrame(group);
}

bool MayOpenMode(AppMode mode, CModeFrameWnd& from)
{
    const auto found = Modes().find(mode);
    return found == Modes().end() || !found->second.mayOpen || found->second.mayOpen(from);
}

bool CanOpenIn(AppMode mode, const DirEntryRefCountPtr& entry)
{
    const auto found = Modes().find(mode);
    return entry && found != Modes().end() && (!found->second.canOpen || found->second.canOpen(entry));
}

void TellThatItCantOpen(AppMode mode, const DirEntryRefCountPtr& entry, CModeFrameWnd& from)
{
    const auto found = Modes().find(mode);
    const bool canExplain = found != Modes().end() && found->second.explain;
    if (const QString reason = canExplain ? found->second.explain(entry) : QString(); !reason.isEmpty()) {
        MirellMessageBox(&from, reason);
        return;
    }
    const auto folder = entry->GetParent() ? entry->GetParent()->GetFolder() : nullptr;
    MirellMessageBox(&from,
        Str(114500, "“%1” can't be opened in %2.").arg(entry->GetDisplayName(), CommandName(ModeCommand(mode)))
            + (folder && !folder->IsFileSystem() ? u' ' + Str(265015, "Copy it into a folder first.") : QString()));
}

AppMode FrameModeOf(AppMode mode)
{
    return mode == AppMode::Edit || mode == AppMode::Develop ? AppMode::View : mode;
}

CModeFrameWnd* SwitchMode(const std::shared_ptr<CAssociatedModes>& group, AppMode mode, ModeHandOver handOver)
{
    CModeFrameWnd* const frame = GetOrMakeFrame(group, FrameModeOf(mode));
    if (!frame)
        return nullptr;
    CModeFrameWnd* const left = GetSeenFrame(*group);
    handOver.from = left ? group->mode : AppMode::None;
    handOver.to = mode;
    handOver.isNew = !frame->IsActivated();
    frame->Activate();
    if (!left)
        RestoreModeWindowPlacement(*frame);
    else if (left != frame && !frame->isFullScreen())
        TakePlaceOf(*frame, left->isFullScreen() && !handOver.isNew ? *frame : *left);

    group->mode = FrameModeOf(mode);
    dynamic_cast<IModeFrame&>(*frame).TakeOver(handOver);
    frame->show();
    frame->activateWindow();
    if (left && left != frame) {
        orv::LeadKeysTo(*frame);
        HideFrame(*left);
        if (auto* browser = dynamic_cast<IBrowser*>(left))
            browser->Notify(orv::Notification::BeforeModeHandOver);
    }
    return frame;
}
