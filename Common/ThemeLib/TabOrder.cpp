#include "Common/ThemeLib/TabOrder.h"

#include <QWidget>

QWidget* PutNextInTabOrder(QWidget* before, const QWidget& group)
{
    for (QWidget* control : group.findChildren<QWidget*>())
        if (control->focusPolicy() & Qt::TabFocus && !control->focusProxy() && control->window() == group.window()) {
            if (before)
                QWidget::setTabOrder(before, control);
            before = control;
        }
    return before;
}
