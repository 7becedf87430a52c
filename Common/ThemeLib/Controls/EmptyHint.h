// What a list says while it has no rows. Clicks and drops go through it to the list, which has its model already.
#pragma once

class QAbstractItemView;
class QString;
class QWidget;

void ShowWhenEmpty(QAbstractItemView& list, const QString& sentence);
void ShowWhenEmpty(QAbstractItemView& list, QWidget* hint); // such as an EmptyState; the list takes it
