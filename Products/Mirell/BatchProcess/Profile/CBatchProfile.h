// CBatchProfile: all settings of a batch process: which operations run and how, and what becomes of the results.
//
// A plain value: the wizard edits one, a run gets a copy of its own. As a document it is XML, one element for each
// operation, whose attributes follow from the operation's rows. What isn't there keeps its default.
#pragma once

#include "Common/Base/Result.h"
#include "Products/Mirell/BatchProcess/Operations/BatchOperation.h"

#include <QStringList>

class IDirEntry;

struct CBatchProfile {
    struct Step {
        bool isActive = false;
        orv::FilterValues values;

        bool operator==(const Step&) const = default;
    };

    CBatchProfile(); // the defaults, and no operation active

    [[nodiscard]] Step& operator[](BatchOperationId id) { return steps[size_t(id)]; }
    [[nodiscard]] const Step& operator[](BatchOperationId id) const { return steps[size_t(id)]; }
    [[nodiscard]] std::vector<BatchOperationId> GetActive() const; // in the order in which they run

    [[nodiscard]] QString ToXml() const;
    // Refuses what isn't a profile, or comes from a later version. `problems` gets a line for each single value that
    // can't be used; that one has its default then.
    [[nodiscard]] static orv::Result<CBatchProfile> FromXml(const QString& text, QStringList* problems = nullptr);

    bool operator==(const CBatchProfile&) const = default;

    std::array<Step, BatchOperationCount> steps;
    orv::FilterValues output; // see OutputSettings.h
};

// A text on the pictures has this one's metadata where it names fields. Reads the file.
[[nodiscard]] CBatchProfile FilledInFor(CBatchProfile profile, const IDirEntry& picture);
