// CNoticeBar: a strip below the tool bar that says what is amiss, with the button that mends it.
//
// For what lasts and can wait: it asks nothing, takes no focus, and stays until it is answered or closed.
#pragma once

#include <QToolBar>

#include <functional>

class QMainWindow;

class CNoticeBar : public QToolBar {
    Q_OBJECT
public:
    // Adds itself to the frame, which owns it.
    CNoticeBar(QMainWindow* frame, const QString& sentence, const QString& action, std::function<void()> accept);
};
