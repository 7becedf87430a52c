// The window that tells what the program is and on whose work it stands.
#pragma once

#include <QString>

class QWidget;

// Of one of the small programs; without a name it is MirellDesk's.
struct AboutProgram {
    QString name, title, purpose;
};
void ShowAboutBox(QWidget* owner, const AboutProgram& program = {}); // until the person closes it
