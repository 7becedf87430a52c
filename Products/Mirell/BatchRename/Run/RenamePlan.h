// RenamePlan: every single renaming in an order in which the new name is always free.
//
// Files that shift or exchange their names form chains: only one of a chain's names has no file, and that tells how far
// it has come, also after the program was killed. A ring of names has no free one: first one of its files gets a name
// for the time being, in a stage of its own. Which stage is in work is written down (CRenameRun).
#pragma once

#include "Common/Base/Values.h"
#include "Common/Catalog/Model/LinksToRenamed.h"

#include <QJsonObject>
#include <QStringList>

#include <optional>
#include <vector>

struct RenameStep {
    QString from, to;
    bool operator==(const RenameStep&) const = default;
};

struct RenameStage {
    enum class Kind { Rename, Copy } kind = Kind::Rename;
    // The first name is free: it goes to the file of the second, whose own goes to that of the third, …
    std::vector<QStringList> chains = {};

    [[nodiscard]] std::vector<RenameStep> GetSteps() const;
    [[nodiscard]] size_t CountDone(orv::FileTime since) const; // by what is on the disk. `since`: when the run began
};

struct RenamePlan {
    std::vector<RenameStage> stages;
    std::vector<LinkChange> links; // when all stages are done

    [[nodiscard]] int CountSteps() const;
    [[nodiscard]] QJsonObject ToJson() const;
    [[nodiscard]] static std::optional<RenamePlan> FromJson(const QJsonObject& object);
};

struct RenameMoves {
    std::vector<RenameStep> files;   // neighbours stay together, such as a picture and its sidecar
    std::vector<RenameStep> copies;  // afterwards: of a sidecar that two pictures shared
    std::vector<RenameStep> folders; // then these, what lies deeper first
};
[[nodiscard]] RenamePlan MakeRenamePlan(const RenameMoves& moves);
