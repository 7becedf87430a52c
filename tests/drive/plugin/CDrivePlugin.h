// CDrivePlugin: tells an end-to-end test where things are on the screen. It never acts itself.
//
// Loaded into the unchanged programs by QT_QPA_GENERIC_PLUGINS=drive:<socket>. The test sends one JSON object a
// line and gets one back:
//   {"find": NAME}          widgets, actions of open menus and tool buttons whose object name, text or tip is NAME
//   {"row": TEXT}           rows of trees, lists and the file list that show TEXT
//   {"state": true}         is the program busy, which windows are there, and how many clicks have come
//   {"hold": true}          the longest time for which the window didn't answer since this was last asked
//   {"pause": MS}           two clicks that are no further apart than this are a double click
//   {"lose": true}          the next key that the program sends to itself doesn't arrive
// A place is {"x", "y"} (middle, in screen pixels), with what else is worth knowing of it.
#pragma once

#include "HoldMeter.h"

#include <QGenericPlugin>
#include <QJsonObject>
#include <QLocalServer>

class CDrivePlugin : public QGenericPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "drive.json")

public:
    QObject* create(const QString& key, const QString& specification) override;

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    void Serve();
    QJsonObject Answer(const QJsonObject& question);

    QLocalServer m_server;
    HoldMeter m_holds;
    int m_clicks = 0;
};
