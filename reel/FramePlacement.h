// Where frames lie on the screens, and how large they are.
#pragma once

#include <QList>
#include <QPoint>
#include <QRect>

using Monitors = QList<QRect>; // what panels leave free of each screen; the first screen first

[[nodiscard]] QSize GetFrameSize(int size);

// The place nearest to this one where the frame is wholly on a screen; the first screen when it is on none.
[[nodiscard]] QPoint FitRectToMonitors(const QRect& frame, const Monitors& monitors);
// Edges of the screen that are near draw the frame to them.
[[nodiscard]] QPoint SnapToMonitorEdges(const QRect& frame, const Monitors& monitors);

// The first frame of a person's life lies at the upper right, others side by side from the upper left.
[[nodiscard]] QPoint PlaceNewFrame(QSize size, const QList<QRect>& frames, const Monitors& monitors);
