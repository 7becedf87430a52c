// CMyDropTargetHandler: what becomes of files that are dropped on a folder, in a list or a tree.
//
// Within a volume they move, to another one they are copied. Ctrl copies, Shift moves, both together or Alt make links.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <QStringList>

class IBrowser;
class QMimeData;

class CMyDropTargetHandler {
public:
    [[nodiscard]] static Qt::DropActions GetAllowedEffects(
        const QStringList& paths, const QString& folder, Qt::DropActions offered);
    [[nodiscard]] static Qt::DropAction ChooseEffect(
        const QMimeData& data, const QString& folder, Qt::DropActions offered, Qt::KeyboardModifiers keys);
    static void OnDrop(
        IBrowser& browser, const QMimeData& data, const DirEntryRefCountPtr& folder, Qt::DropAction effect);

    // For a drag with the right button: where it lands, a menu asks what to do.
    static void AskOnDrop(QMimeData& data);

private:
    static void OnDropEx(IBrowser& browser, const QMimeData& data, const DirEntryRefCountPtr& folder);
};
