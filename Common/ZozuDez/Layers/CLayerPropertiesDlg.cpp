#include "Common/ZozuDez/Layers/CLayerPropertiesDlg.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"

namespace orv {

void CLayerPropertiesDlg::RenameSelectedLayer(QWidget* owner, CEditMgr& session)
{
    if (!IsLayerCommandEnabled(LayerCommand::Rename, session.GetCommandFacts()))
        return;
    const CEMLayer layer = *session.Document()->GetSelectedLayer();
    const auto name = AskForName(owner,
        {.title = Str(28037, "Rename layer"),
            .label = Str(146000, "Name"),
            .action = Str(146001, "Rename"),
            .name = layer.GetDisplayName()});
    if (name && *name != layer.GetDisplayName())
        session.Layers().RenameLayer(session.Document()->IndexOfLayer(layer.GetId()), *name);
}

} // namespace orv
