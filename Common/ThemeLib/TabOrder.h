// TabOrder: controls that come into a window later than what follows them.
#pragma once

class QWidget;

// Tab goes from `before` on through the controls inside `group`, in the order in which they were put there.
void PutNextInTabOrder(QWidget* before, const QWidget& group);
