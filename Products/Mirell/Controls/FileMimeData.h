// Files on the clipboard and under the pointer, as all programs of the desktop understand them.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <QUrl>

#include <memory>

class QMimeData;

// Paths have the form of Common/Platform/FileName.h; names that are no UTF-8 survive both ways.
[[nodiscard]] QUrl ToUrl(const QString& path);
[[nodiscard]] QString FromUrl(const QUrl& url); // empty for what lies on another machine

enum class FileTransfer { Copy, Move, Extract }; // Move: cut, or dragged with Shift. Extract: what archives hold
[[nodiscard]] std::unique_ptr<QMimeData> MakeFileMimeData(
    const CDirRefTable& entries, FileTransfer transfer = FileTransfer::Copy);
[[nodiscard]] QStringList GetFilePaths(const QMimeData& data);
[[nodiscard]] FileTransfer GetFileTransfer(const QMimeData& data);

// Files or a picture. What another program put there counts until LookAtClipboard has asked it, which may take a while:
// that is done when a menu opens, not whenever a key might be pressed.
[[nodiscard]] bool ClipboardHasPasteableData();
void LookAtClipboard();
