// An action pack (".orvapk"): a ZIP archive that holds action files, and one document with their categories. Actions
// travel with it from one person to another.
//
// Both functions wait for the disk.
#pragma once

#include "Products/Mirell/Actions/CActionScriptManager.h"

struct ActionPackImport {
    QStringList added;         // GUIDs
    int skipped = 0;           // that were there already
    QStringList failed;        // names with the reason, a sentence each
    QString categoriesProblem; // they are added, but filed nowhere
};
// Without a category, that of the pack counts. Cancelled (ECANCELED), it takes back what it has added.
[[nodiscard]] orv::Result<ActionPackImport> ImportActionPack(CActionScriptManager& actions, const QString& path,
    const std::optional<QString>& category, const orv::Progress& progress = {});

enum class PackCategories { Without, With };
// Answers the names of those whose files are gone. Never replaces a file: EEXIST.
[[nodiscard]] orv::Result<QStringList> ExportActionPack(CActionScriptManager& actions, const QStringList& guids,
    const QString& path, PackCategories categories, const orv::Progress& progress = {});
