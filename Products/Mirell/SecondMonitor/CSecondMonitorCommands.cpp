#include "Products/Mirell/SecondMonitor/CSecondMonitorCommands.h"

#include "Products/Mirell/SecondMonitor/Commands.h"
#include "Products/Mirell/SecondMonitor/CSecondMonitorBar.h"
#include "Products/Mirell/Shell/Services.h"

CSecondMonitorCommands::CSecondMonitorCommands(CModeFrameWnd& frame)
{
    using Mode = CSecondMonitorBar::Mode;
    for (const auto& [id, mode] : {std::pair(Cmd::PictureOnSecondScreen, Mode::Picture),
             std::pair(Cmd::ThumbnailsOnSecondScreen, Mode::Thumbnails)})
        OnToggle(
            id,
            [mode = mode] {
                const auto* const bar = Service<CSecondMonitorBar>();
                return bar && bar->IsShown(mode);
            },
            [&frame, mode = mode](bool on) {
                if (auto* const bar = Service<CSecondMonitorBar>())
                    on ? bar->Show(mode, frame) : bar->Hide();
            },
            [](CmdUI& ui) { ui.enabled = CSecondMonitorBar::HasSecondMonitor(); });
}
