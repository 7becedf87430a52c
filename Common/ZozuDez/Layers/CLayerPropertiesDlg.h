// CLayerPropertiesDlg: asks for the name of a layer.
#pragma once

class QWidget;

namespace orv {

class CEditMgr;

class CLayerPropertiesDlg {
public:
    static void RenameSelectedLayer(QWidget* owner, CEditMgr& session);
};

} // namespace orv
