// Fields that filter what stands below them: with a magnifying glass, a prompt, and a cross that empties them.
#pragma once

class QLineEdit;
class QListWidget;
class QString;

void MakeSearchField(QLineEdit& field, const QString& prompt);

// Shows the rows that have its text. Down or Tab leads to the first of them, where Space ticks it.
void FilterByField(QListWidget& list, QLineEdit& field);
