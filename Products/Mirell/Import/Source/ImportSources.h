// The cards and discs that are there, and how people know them.
#pragma once

#include "Common/Platform/Volumes.h"

struct ImportSource {
    enum class Kind : int { Card = 2, Disc = 5, Device = 16, Folder = 17 };
    Kind kind = Kind::Folder;
    QString path;
    QString name; // for people

    // Cards are wiped by their camera, and get the same names again: everything on them counts as new.
    [[nodiscard]] bool HasHistory() const { return kind == Kind::Folder || kind == Kind::Device; }
};

// Cameras put their pictures below this folder. Built-in readers don't tell that their cards can be taken out.
[[nodiscard]] bool IsCameraCard(const QString& folder);

// Those with pictures, also when nobody has mounted them yet. Asks the disks: on a worker.
[[nodiscard]] std::vector<ImportSource> FindImportSources(ImportSource::Kind kind);
[[nodiscard]] ImportSource DescribeImportSource(const QString& folder);
