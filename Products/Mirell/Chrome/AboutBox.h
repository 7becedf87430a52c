// The window that tells what the program is and on whose work it stands.
#pragma once

class QWidget;

void ShowAboutBox(QWidget* owner); // until the person closes it
