// CLayerCommands: the menu Layer. The work is the session's; the layers pane follows the document by itself.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

class CEditHost;

namespace orv {
class CEditMgr;
enum class LayerCommand;
} // namespace orv

class CLayerCommands final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};
    explicit CLayerCommands(IViewerHost& host);

private:
    // `run` gets the selected layer.
    void Take(int id, orv::LayerCommand rule, std::function<void(int layer)> run, Update more = {});
    void TakeNewLayers();
    void TakeStackCommands();
    void TakeMaskCommands();
    void AskForPictures();
    void AskForName();
    void AddText();

    CEditHost& m_edit;
    orv::CEditMgr& m_session;
};
