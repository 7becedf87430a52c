// Whether the desktop opens pictures with this program, when a person clicks one in the file manager.
#pragma once

class QWidget;

[[nodiscard]] bool IsDefaultViewer();
void BecomeDefaultViewer(QWidget* owner); // tells when it can't
void AskForFileTypes(QWidget* owner);     // the person ticks what shall open here
