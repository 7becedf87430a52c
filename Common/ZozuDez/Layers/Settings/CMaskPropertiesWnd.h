// CMaskPropertiesWnd: feathers, shows, switches and inverts the mask of the selected layer.
#pragma once

#include "Common/ZozuDez/Layers/LiveControls.h"

class QCheckBox;
class QPushButton;

namespace orv {

struct LayerProperties;

class CMaskPropertiesWnd : public QWidget {
public:
    explicit CMaskPropertiesWnd(CEditMgr& session);
    void Refresh(const LayerProperties& layer);

private:
    SliderRow* m_feathering;
    QCheckBox* m_shown;
    QPushButton* m_switch;
};

} // namespace orv
