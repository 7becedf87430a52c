// CScreenColorPicker: the eyedropper. Takes the colour of any place on the screen.
//
// Under X11 it holds mouse and keyboard meanwhile: the arrow keys move the pointer, a click or Enter keeps the colour,
// Escape doesn't. Under Wayland a program can't see the screen, and the desktop is asked to do it.
#pragma once

#include <QPointer>
#include <QWidget>

class CScreenColorPicker : public QObject {
    Q_OBJECT

public:
    explicit CScreenColorPicker(QWidget* owner); // a visible widget, which takes the mouse

    void Start();

Q_SIGNALS:
    void Hovered(const QColor& color);
    void Ended(bool keeps); // whether the last colour counts

protected:
    bool eventFilter(QObject* owner, QEvent* event) override;

private:
    void AskDesktop();
    void Look(QPoint place);
    void TakeKey(const QKeyEvent& event);
    void End(bool keeps);

    QWidget* m_owner;
    bool m_isPicking = false;
    bool m_tracked = false; // the owner's own setting
};
