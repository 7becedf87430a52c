// Loading and writing colour tables while a person waits: with progress, questions and messages.
#pragma once

#include "Common/PImage/Colour/ColorLUT.h"

#include <QStringList>

#include <memory>

class QWidget;

// Empty when it failed, which the person is told, or was cancelled. With `removeFromList` the message offers to take
// the file off the recent list.
[[nodiscard]] std::shared_ptr<const orv::ColorLUT> LoadLUTFile(
    QWidget* owner, const QString& path, bool* removeFromList = nullptr);

struct LUTFormats {
    bool as3dl = false, asCube = false;
};
// The path gets the extension of each format. Answers the files that were written.
QStringList ExportLUTFiles(
    QWidget* owner, const QString& path, LUTFormats formats, const orv::ColorLUT& table, const QString& note);
