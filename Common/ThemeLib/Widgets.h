// Small makers for what every window needs. The widgets belong to the layout that takes them.
#pragma once

#include <QString>

class QFrame;
class QLabel;
class QPushButton;
class QToolButton;
class QWidget;

// Icon only; the tip is also its accessible name.
QToolButton* IconButton(const QString& icon, const QString& tip, int size = 28, int iconSize = 16);
QToolButton* TextButton(const QString& icon, const QString& text); // flat, icon and text
enum class ButtonKind { Normal, Default };                         // one default button in a window
QPushButton* PushButton(const QString& text, ButtonKind kind = ButtonKind::Normal);

QLabel* Heading(const QString& text);                // above a group of rows
QLabel* Note(const QString& text);                   // a quiet sentence
QWidget* IconPicture(const QString& icon, int size); // an icon that stands by itself
QFrame* Divider();                                   // one line between groups
QWidget* Gap(int width);                             // fixed room in a bar

// In the middle of an empty pane: what would be here, and how to get it.
QWidget* EmptyState(const QString& icon, const QString& what, const QString& help, QWidget* action = nullptr);
