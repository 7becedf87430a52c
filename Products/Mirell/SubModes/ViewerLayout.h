// The layouts of the View window, and where a pane stands in one until people move it.
#pragma once

#include <QFlags>

#include <optional>

namespace orv {
enum class ViewerPane;
}

enum class ViewerLayout { View = 1, Edit = 2, Develop = 4, Filter = 8 }; // Filter: Edit while a filter is open
Q_DECLARE_FLAGS(ViewerLayouts, ViewerLayout)
Q_DECLARE_OPERATORS_FOR_FLAGS(ViewerLayouts)

struct ViewerPanePlace {
    ViewerLayouts layouts;
    Qt::DockWidgetArea side = Qt::RightDockWidgetArea;
    bool isShown = false;
    int size = 0;           // across its side; 0: what it asks for
    int below = 0, tab = 0; // the pane, added before it, under which it stands or with which it shares a place
    bool floats = false;
    std::optional<orv::ViewerPane> setting; // that tells whether it is shown, in place of the layout
};
