// CTwainFileList: the pages that were scanned, in the order in which they will stand in one document.
#pragma once

#include "Products/Mirell/FileList/CCollectedFileList.h"

class CTwainFileList : public CCollectedFileList {
public:
    using CCollectedFileList::CCollectedFileList;

    [[nodiscard]] QStringList GetPaths() const;
    void MoveSelectionBy(int places); // -1: one earlier

    // Nothing comes here but from the scanner.
    [[nodiscard]] Qt::DropAction ChooseDropAction(
        const QMimeData&, int, Qt::DropActions, Qt::KeyboardModifiers) const override
    {
        return Qt::IgnoreAction;
    }

protected:
    [[nodiscard]] bool TakesRepeated() const override { return false; }
};
