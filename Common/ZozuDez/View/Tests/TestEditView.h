// A canvas on a session, for the tests of tools: it is used with the mouse, in pixels of the picture.
//
//     TestEditView test({.tools = GetToolTable()});
//     test.session.Tools().CreateTool(ToolFamily::View, CropTool);
//     test.Drag({10, 10}, {50, 40});
#pragma once

#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Tests/TestSession.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CViewTabManager.h"

#include <QApplication>
#include <QMouseEvent>

namespace orv {

struct TestEditView : TestSession {
    explicit TestEditView(const EditSessionSetup& setup = {}, const CDIBPtr& picture = MakePicture({400, 300}))
        : TestSession(setup)
    {
        canvas.SetEditSession(&session);
        canvas.resize(640, 520);
        canvas.show();
        session.Open(picture);
    }

    [[nodiscard]] CEditDIBView& View() const { return canvas.View(); }

    void Send(QEvent::Type type, QPointF at, Qt::MouseButton button, Qt::KeyboardModifiers keys)
    {
        const QPointF place = View().ImageToViewPoint(at);
        QMouseEvent event(type, place, View().mapToGlobal(place), button, buttons, keys);
        QApplication::sendEvent(&View(), &event);
    }
    void Press(QPointF at, Qt::KeyboardModifiers keys = {}, Qt::MouseButton button = Qt::LeftButton)
    {
        buttons |= button;
        Send(QEvent::MouseButtonPress, at, button, keys);
    }
    void Move(QPointF to, Qt::KeyboardModifiers keys = {}) { Send(QEvent::MouseMove, to, Qt::NoButton, keys); }
    void Release(QPointF at, Qt::KeyboardModifiers keys = {}, Qt::MouseButton button = Qt::LeftButton)
    {
        buttons &= ~button;
        Send(QEvent::MouseButtonRelease, at, button, keys);
    }
    void Click(QPointF at, Qt::KeyboardModifiers keys = {}, Qt::MouseButton button = Qt::LeftButton)
    {
        Press(at, keys, button);
        Release(at, keys, button);
    }
    void Drag(QPointF from, QPointF to, Qt::KeyboardModifiers keys = {}, Qt::MouseButton button = Qt::LeftButton)
    {
        Move(from, keys);
        Press(from, keys, button);
        Move((from + to) / 2, keys);
        Move(to, keys);
        Release(to, keys, button);
    }

    // What the view shows once it is sharp, with its overlays.
    [[nodiscard]] QImage Shown() const
    {
        View().FinishDrawing();
        return View().grab().toImage();
    }
    [[nodiscard]] QColor ShownAt(QPoint pixel) const
    {
        const QPointF place = View().ImageToViewPoint(pixel + QPointF(0.5, 0.5));
        return Shown().pixelColor(int(place.x()), int(place.y()));
    }

    CViewTabManager canvas;
    Qt::MouseButtons buttons;
};

} // namespace orv
