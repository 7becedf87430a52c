// CNoticeBar: a strip below the caption bar that says what is amiss, mostly with the button that mends it.
//
// For what lasts and can wait: it asks nothing, takes no focus, and stays until it is answered or closed.
#pragma once

#include <QPointer>
#include <QWidget>

#include <functional>

class CModeFrameWnd;
class QAbstractButton;

class CNoticeBar : public QWidget {
    Q_OBJECT
public:
    // Adds itself to the frame, which owns it. Without an action it can only be closed.
    CNoticeBar(
        CModeFrameWnd* frame, const QString& sentence, const QString& action = {}, std::function<void()> accept = {});
    void AddAction(const QString& action, std::function<void()> accept); // another way

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void AddButton(QAbstractButton* button, std::function<void()> accept);

    QPointer<QWidget> m_lastInMiddle; // of the window; what had the keyboard there
};
