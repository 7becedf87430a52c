// CMirellPaneExtBar: a pane of the Manage window that a plug-in module paints.
#pragma once

#include "Common/Codecs/orv_pane.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Shell/IManageHost.h"

class CMirellPaneExtBar : public CMirellDockingControlBar {
    Q_OBJECT
public:
    static constexpr int FirstId = 288200, LastId = 288263; // the places in stored layouts

    CMirellPaneExtBar(int id, IManageHost& host, const orv_pane& table, uint32_t index);

protected:
    void OnFirstShow() override;

private:
    IManageHost& m_host;
    const orv_pane& m_table;
    uint32_t m_index;
};
