// Media mode joins the program.
#include "Common/Settings/ModeOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Media/CMediaFrameWnd.h"
#include "Products/Mirell/Media/MediaTips.h"
#include "Products/Mirell/Options/InfoItemRows.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/Switches.h"

using orv::CMediaModeOptions;
using orv::Str;

namespace {

void FillMediaMode(COptionsDlgTemplate& page)
{
    page.AddHeading(Str(222009, "The list"));
    page.AddCheck(Str(170040, "Show files that are missing"), page.Bind(&CMediaModeOptions::showOrphan));
    page.AddCheck(
        Str(170041, "Take the selection along to Manage"), page.Bind(&CMediaModeOptions::connectToManageMode));
    AddTipSettings<CMediaModeOptions>(page, GetMediaTipItems);
}

} // namespace

void JoinMedia()
{
    AddMode<CMediaFrameWnd>(AppMode::Media);
    AddOptionsPage(OptionsPage::MediaMode, FillMediaMode);
    AddSwitch("media", [](auto&, auto&) { return SwitchMode(Application()->CreateViewGroup(), AppMode::Media); });
}
