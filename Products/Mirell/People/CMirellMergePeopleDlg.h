// CMirellMergePeopleDlg: asks under which name several people become one: one of theirs, or another.
#pragma once

#include <QStringList>

class QWidget;

class CMirellMergePeopleDlg {
public:
    static QString Ask(QWidget* owner, const QStringList& names); // empty: cancelled
};
