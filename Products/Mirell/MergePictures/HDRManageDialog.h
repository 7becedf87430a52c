// HDRManageDialog: asks for the style of an HDR merge of files.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ZozuDez/Layers/Combine/CHDRLook.h"

class HDRManageDialog final : public CMirellDialog {
public:
    HDRManageDialog(QWidget* owner, const std::vector<orv::CDIBPtr>& pictures);

    [[nodiscard]] std::optional<orv::LayerFusion::ToneStyle> GetStyle() const { return m_look->GetStyle(); }

private:
    orv::CHDRLook* m_look;
};
