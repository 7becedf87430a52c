// Where a pane stands until people move it.
#pragma once

#include <Qt>

struct PanePlace {
    Qt::DockWidgetArea side = Qt::RightDockWidgetArea;
    int behind = 0; // as a tab behind this pane; 0: in a place of its own
    enum { Open, Closed } state = Open;
};
