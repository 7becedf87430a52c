// CActionKeys: keys that play an action, in one window. They are kept with the action's options.
#pragma once

#include "Products/Mirell/Actions/CActionScriptManager.h"

#include <QKeySequence>

class CModeFrameWnd;
class CORVKeyboardCustomize;
class QAction;

class CActionKeys final : public QObject {
public:
    CActionKeys(CModeFrameWnd& frame, std::function<void(const ActionPtr& action)> play);

    void OfferIn(CORVKeyboardCustomize& page);
    void Update(); // the window's commands have other keys

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Read(); // others may have changed them

    CModeFrameWnd& m_frame;
    const std::function<void(const ActionPtr&)> m_play;
    std::map<QString, QKeySequence> m_keys; // by the action's name
    std::vector<QAction*> m_actions;
};
