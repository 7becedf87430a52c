// IManagePart: a whole Manage window as a part of another mode's window, with something of that mode beside it.
//
//     CModeFrameWnd* const local = MakeFrame(AppMode::Manage, group);
//     dynamic_cast<IManagePart&>(*local).BecomePart(u"OnlineBrowser"_s);
//     local->Activate();
//
// It has its list, panes, tool bar and commands; the window around it has the caption with the menus.
#pragma once

#include <QString>

class QWidget;
struct ManagePane;

class IManagePart {
public:
    virtual void BecomePart(const QString& section) = 0; // the key of its layout, apart from that of the Manage window

    // What stands beside it counts as one of its panes: commands go there while it has the keyboard, and its entries
    // are the selection, but never files of this computer. It tells of every change of them.
    virtual void SetNeighbour(QWidget& widget, const ManagePane& pane) = 0;
    virtual void NeighbourEntriesChanged() = 0;

protected:
    ~IManagePart() = default;
};
