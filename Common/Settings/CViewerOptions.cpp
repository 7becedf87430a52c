#include "Common/Settings/CViewerOptions.h"

namespace orv {

Option<bool>& CViewerOptions::SwitchOf(ViewerPane pane)
{
    switch (pane) {
    case ViewerPane::Toolbar:
        return showToolbar;
    case ViewerPane::StatusBar:
        return showStatusbar;
    case ViewerPane::PageView:
        return showPageView;
    case ViewerPane::Histogram:
        return showHistogram;
    case ViewerPane::Navigator:
        return showSurvey;
    case ViewerPane::Magnifier:
        return showMagnify;
    case ViewerPane::Properties:
        return showProperties;
    case ViewerPane::FilmStrip:
        return showFilmstrip;
    case ViewerPane::InfoPalette:
        break;
    }
    return showInfoPalette;
}

void CViewerOptions::SetDefaults()
{
    COptionsTemplate::SetDefaults();
    showFilmstrip = false; // unlike at the very first start
}

} // namespace orv
