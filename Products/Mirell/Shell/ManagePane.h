// ManagePane: all that the Manage window has to know of one of its panes.
//
//     host.AddPane({.id = Cmd::MapPane,
//         .place = {Qt::RightDockWidgetArea, Cmd::PropertiesPane, PanePlace::Closed},
//         .content = [&host] { return new CMapView(host); }});
#pragma once

#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Chrome/PanePlace.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QSize>

class CMirellDockingControlBar;
class CommandTarget;

struct ManagePane {
    int id;       // the command that shows and hides it; that one's name is its caption
    int goTo = 0; // a command that gives it the keyboard, and never hides it

    // Until people move it; also in a layout that was stored before there was this pane.
    PanePlace place;
    int rank = 100;  // among those of its side, and for F6: the lowest first
    QSize size = {}; // in a new layout; 0: whatever is left

    // One of the two: what is made when the pane is first shown, or a pane that also works while it isn't seen.
    std::function<QWidget*()> content = {};
    CMirellDockingControlBar* bar = nullptr; // with the same id; the window owns it

    FocusPaneId focus = FocusPaneId::Other; // None: it is about the others, and the active pane stays the active one
    bool isFocusStop = true;                // of F6

    // While it is the active pane:
    EntrySource source = EntrySource::FileList;                       // what "the selection" means, and
    std::function<CDirRefTable(IBrowserEntries::Which)> entries = {}; // for any other source, where that comes from
    std::function<CommandTarget*()> target = {}; // is asked first. File commands that it doesn't take are switched off
    std::function<const char*()> taskContext = {}; // chooses among the groups of the menu list "Tasks"
    int helpTopic = Topic::Contents;
};
