// Where the windows of the modes stand. To people they are one window: each takes the place of the one before, and
// the next start finds it again.
#pragma once

#include <QByteArray>

class CModeFrameWnd;
class QWidget;

// For a frame that is about to be shown; `other` may be that one itself. Of one that fills the screen it takes the
// place that it has otherwise.
void TakePlaceOf(QWidget& frame, const QWidget& other);

void HideFrame(CModeFrameWnd& frame); // its panes will have the same sizes when it comes back

// Of a hidden frame: its panes will have the sizes that they have now when it fills the screen.
void KeepPaneSizes(CModeFrameWnd& frame);

void SaveWindowPlacement(const QByteArray& geometry); // of QWidget::saveGeometry
void RestoreModeWindowPlacement(QWidget& frame);      // maximised at first; never in full screen
