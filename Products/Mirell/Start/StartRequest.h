// StartRequest: what a command line asks the program to do first.
//
//     MirellDesk                              a new Manage window
//     MirellDesk FILE...                      View mode with these pictures
//     MirellDesk FOLDER                       browses the folder
//     MirellDesk --select-images FILE         shows the picture in its folder
//     MirellDesk --view | --tray | --kill     a View window; nothing yet; end the running program
//     MirellDesk --database CATALOG.dbin      works with this catalog from now on
// With files also: --fullscreen, --slideshow, --seq:forward, --seq:reverse, --seq:random
//
// A switch may begin with "/" too, unless there is such a file: "/media" is a folder here. After "--" everything is a
// file.
#pragma once

#include <QStringList>

struct ViewerStartOptions {
    bool fullScreen = false, slideShow = false;
    enum class Order { AsSet, Forward, Reverse, Random } order = Order::AsSet;
    bool operator==(const ViewerStartOptions&) const = default;
};

struct StartRequest {
    // Of several on one line the later one here wins.
    enum class Action {
        OpenManageWindow,
        BrowseFolder,
        ViewFiles,
        SelectImages,
        OfFeature,
        Kill,
        StayHidden,
        OpenViewWindow
    };

    Action action = Action::OpenManageWindow;
    ViewerStartOptions viewer = {};
    QStringList paths = {};        // absolute, in the form of Common/Platform/FileName.h
    QString catalog = {};          // its descriptor; empty: the usual one
    QString notUnderstood = {};    // a switch; the rest of the line counts all the same
    QByteArray featureSwitch = {}; // "--name" or "--name=value", which a feature has brought along
    QString featureValue = {};
    bool hasSwitches = false;
};

// Names become absolute by the folder in which the command was given; missing files are kept,
// since the window says better what is wrong.
[[nodiscard]] StartRequest ParseCommandLine(const QList<QByteArray>& arguments, const QString& currentFolder,
    bool (*isFeatureSwitch)(const QByteArray& name) = nullptr);
