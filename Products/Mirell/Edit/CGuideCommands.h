// CGuideCommands: what measures the picture: rulers, guides, the grid, and the size of the canvas.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

class CEditHost;

namespace orv {
class CViewTabManager;
}

class CGuideCommands final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};
    explicit CGuideCommands(IViewerHost& host);

    void OnOptionsUpdated(uint64_t /*changes*/) override { ApplyRulerSettings(); }

private:
    void ApplyRulerSettings();
    void AskForCanvasSize();

    CEditHost& m_edit;
    orv::CViewTabManager& m_canvas;
};
