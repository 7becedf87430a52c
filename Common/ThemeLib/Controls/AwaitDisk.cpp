#include "Common/ThemeLib/Controls/AwaitDisk.h"

#include "Common/Platform/SilentDisks.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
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
