// CLayerEffectsDlg: switches the six effects of the selected layer and sets them up. It stays open beside the picture,
// which shows every change at once, and follows the document by itself.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

#include <QTimer>

class QListWidget;
class QStackedWidget;

namespace orv {

class CEditMgr;
class CLayerEffectsSettingsBase;

class CLayerEffectsDlg : public CMirellDialog {
public:
    CLayerEffectsDlg(QWidget* owner, CEditMgr& session, const std::function<void()>& showHelp);

private:
    void UpdateControlStates();

    CEditMgr& m_session;
    QListWidget* m_list;
    QStackedWidget* m_stack; // the pages, then the one for layers that can have no effects
    std::vector<CLayerEffectsSettingsBase*> m_pages;
    QPushButton *m_reset, *m_copy, *m_paste;
    QTimer m_refresh;
    bool m_isUpdating = false;
};

} // namespace orv
