// CUnfinishedChanges: tells which pictures a killed program was about to change, and offers to select them.
//
// The others are changed already, and a second run over all would change them twice. Work that goes on by itself has a
// CBatchJournal of its own.
#pragma once

#include "Products/Mirell/FileOperations/Unfinished/CBatchJournal.h"
#include "Products/Mirell/FileOperations/Unfinished/CUnfinishedWork.h"

class CUnfinishedChanges final : public CUnfinishedWork {
public:
    explicit CUnfinishedChanges(IApplication& application);

    struct Picture {
        DirEntryRefCountPtr entry;
        bool keepsTime; // of the last change
    };
    // Before the first one changes. The caller ends it.
    [[nodiscard]] static CBatchJournal Note(
        CDataManager& dataManager, const QString& title, const std::vector<Picture>& pictures);

    [[nodiscard]] static std::optional<Outcome> Find(
        CDataManager& dataManager, const std::function<bool()>& isCancelled);
};
