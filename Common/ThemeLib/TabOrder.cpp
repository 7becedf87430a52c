#include "Common/ThemeLib/TabOrder.h"

#include <QWidget>

#include <ranges>

void PutNextInTabOrder(QWidget* before, const QWidget& group)
{
    // Backwards: Tab goes round, and Qt moves nothing that follows already, though it be from the last to the first.
    const QWidgetList controls = group.findChildren<QWidget*>();
    for (QWidget* control : std::views::reverse(controls))
        if (control->focusPolicy() & Qt::TabFocus && !control->focusProxy() && control->window() == group.window())
            QWidget::setTabOrder(before, control);
}
