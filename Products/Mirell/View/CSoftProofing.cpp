#include "Products/Mirell/View/CSoftProofing.h"

#include "Common/PImage/Colour/CColorManager.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/CAssociatedModes.h"
#include "Products/Mirell/SubModes/Commands.h"
#include "Products/Mirell/View/CViewMode.h"

using namespace orv;

CSoftProofing::CSoftProofing(IViewerHost& host)
    : CViewerFeature(host)
{
    const auto colours = [this] { return m_host.GetOptions()->Get<CColorMgtOptions>(); };
    OnToggle(
        Cmd::SoftProofing, [colours] { return colours()->enabled.Get() && colours()->proofEnabled; },
        [this, colours](bool on) {
            colours()->proofEnabled = on;
            if (on)
                colours()->enabled = true;
            ShowScreenMessage(m_host.SubMode().Canvas(),
                Str(on ? TextId(22622, "Soft proofing is on") : TextId(22624, "Soft proofing is off")));
            ApplyColorManagementChange();
        });
    for (const auto& [id, intent] : {std::pair{Cmd::ProofPerceptual, 0}, {Cmd::ProofRelative, 1},
             {Cmd::ProofSaturation, 2}, {Cmd::ProofAbsolute, 3}})
        OnToggle(
            id, [colours, intent = intent] { return colours()->proofIntent == intent; },
            [this, colours, intent = intent](bool) {
                colours()->proofIntent = intent;
                ApplyColorManagementChange();
            });
}

void CSoftProofing::ApplyColorManagementChange()
{
    for (IModeInterface* frame : Frame().GetGroup()->GetFrames())
        if (auto* browser = dynamic_cast<IBrowser*>(frame))
            browser->OnOptionsUpdated(CViewMode::ColourOptions, false);
}
