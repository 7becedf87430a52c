// FilterMenuItem: the line by which a filter page joins the list in the edit panel.
#pragma once

#include <QStringView>

namespace orv {

enum class FilterGroup { Repair, Add, Geometry, LightAndColour, Detail, PlugIns };

struct FilterMenuItem {
    FilterGroup group;
    QStringView kind; // and the variant: as CFilterSession::BeginFilter takes them
    const char* icon;
    int name; // the number of a text
    int variant = -1;
    int command = 0; // of the window, where it has one
};

} // namespace orv
