// Fields that filter what stands below them: with a magnifying glass, a prompt, and a cross that empties them.
#pragma once

class QLineEdit;
class QString;

void MakeSearchField(QLineEdit& field, const QString& prompt);
