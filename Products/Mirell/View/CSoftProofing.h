// CSoftProofing: the commands that show, in every sub-mode, how a printer would make the colours.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

class CSoftProofing final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View, AppMode::Edit, AppMode::Develop};
    explicit CSoftProofing(IViewerHost& host);

private:
    void ApplyColorManagementChange();
};
