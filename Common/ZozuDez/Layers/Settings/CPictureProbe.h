// CPictureProbe: a button that makes the picture a control of a settings window, for as long as it is on.
//
// It borrows the view's tool, and goes off when another tool is chosen or it is no longer seen.
#pragma once

#include <QPointer>
#include <QToolButton>

namespace orv {

class CEditMgr;
class CEditViewTool;
class CToolHost;
struct DragToolEvent;

class CPictureProbe : public QToolButton {
    Q_OBJECT

public:
    enum class Kind { Colour, BlackPoint, GreyPoint, WhitePoint, Drag };

    CPictureProbe(CEditMgr& session, Kind kind, const QString& tip);
    ~CPictureProbe() override;

Q_SIGNALS:
    void Picked(const QColor& colour);  // for Kind::Drag: taken hold of
    void Dragged(double upwards);       // pixels of the screen since then
    void Ended();                       // the mouse button is up
    void Hovered(const QColor& colour); // invalid beside the picture

protected:
    void hideEvent(QHideEvent* event) override;

private:
    void Start();
    void Stop();
    void OnDragEvent(const DragToolEvent& event);

    const Kind m_kind;
    QPointer<CToolHost> m_pTools;
    QPointer<CEditViewTool> m_pTool;
    bool m_isHolding = false;
};

} // namespace orv
