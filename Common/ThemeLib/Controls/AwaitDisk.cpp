#include "Common/ThemeLib/Controls/AwaitDisk.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <thread>

bool AwaitDisk(QWidget* owner, const QString& title, const QString& path)
{
    if (!orv::IsSilent(path))
        return true;
    const auto wait = [&](MP_Callbacks& progress) {
        while (!progress.IsCancelled() && orv::IsSilent(path))
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        return true;
    };
    return CMirellMarqueeProgressDialog::Run(
               owner, {.title = title, .text = orv::Str(295623, "Looking for the folder…"), .work = wait})
        == ORV_ProgressMarqueeResult::Succeeded;
}

bool AwaitTarget(QWidget* owner, const QString& title, const QString& folder)
{
    if (!AwaitDisk(owner, title, folder))
        return false;
    if (!orv::IsDiskAway(folder))
        return true;
    MirellMessageBox(
        owner, orv::Str(111003, "“%1” lies on a drive that isn't connected.").arg(orv::ToDisplayName(folder)));
    return false;
}
