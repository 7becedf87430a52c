#include "Common/ThemeLib/CThemedControl.h"

#include "Common/ThemeLib/Look.h"

#include <QEvent>
#include <QPainter>

CThemedControl::CThemedControl(QWidget* parent)
    : QWidget(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    setAttribute(Qt::WA_Hover);
}

bool CThemedControl::ShowsFocus() const
{
    return hasFocus() && window()->testAttribute(Qt::WA_KeyboardFocusChange);
}

bool CThemedControl::event(QEvent* event)
{
    switch (event->type()) {
    case QEvent::PaletteChange:
        OnThemeChanged();
        [[fallthrough]];
    case QEvent::EnabledChange:
    case QEvent::FocusIn:
    case QEvent::FocusOut:
        update();
        break;
    default:
        break;
    }
    return QWidget::event(event);
}

void CThemedControl::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    PaintControl(painter);
    if (const QRectF ring = FocusRect(); ShowsFocus() && !ring.isEmpty())
        Look::Box(painter, ring, {}, Look::Accent());
}
