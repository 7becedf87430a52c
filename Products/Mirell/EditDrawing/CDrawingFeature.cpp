// The two drawing colours in Edit: their place in the tool strip, their commands and their pane.
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ZozuDez/Tools/Colours/CDrawingColours.h"
#include "Common/ZozuDez/Tools/Colours/CMirellDrawingPaletteButton.h"
#include "Common/ZozuDez/View/CEditModePage.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/CEditMode.h"
#include "Products/Mirell/EditDrawing/CColorPaletteControlBar.h"
#include "Products/Mirell/EditDrawing/Commands.h"

#include <QToolBar>

using namespace orv;

namespace {

class CDrawingFeature final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};

    explicit CDrawingFeature(IViewerHost& host)
        : CViewerFeature(host)
    {
        auto* const palette = new CMirellDrawingPaletteButton;
        QToolBar* const strip = host.Get<CEditMode>().Page().ToolStrip();
        strip->addSeparator();
        strip->addWidget(palette);
        CommandActions& commands = Frame().Actions();
        palette->TellKeysOf({commands.Get(Cmd::ForegroundColour), commands.Get(Cmd::BackgroundColour),
            commands.Get(Cmd::ResetColours), commands.Get(Cmd::SwapColours)});
        const CEMMultiLayerManager* const document = host.Get<CEditHost>().Session().Document().get();
        connect(document, &CEMMultiLayerManager::Changed, this, [=] {
            palette->ShowAsGreys(document->GetEditTarget() == EditTarget::Mask || document->IsGrayscaleDocument());
        });

        host.AddPane(new CColorPaletteControlBar(&Frame()), {{.layouts = ViewerLayout::Edit}});
        On(Cmd::ForegroundColour, [this] { CDrawingColours::Instance().Ask(&Frame(), DrawingColour::Foreground); });
        On(Cmd::BackgroundColour, [this] { CDrawingColours::Instance().Ask(&Frame(), DrawingColour::Background); });
        On(Cmd::SwapColours, [] { CDrawingColours::Instance().Swap(); });
        On(Cmd::ResetColours, [] { CDrawingColours::Instance().Reset(); });
    }
};

} // namespace

void JoinEditDrawing()
{
    AddViewerFeature<CDrawingFeature>();
}
