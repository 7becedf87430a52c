// Whole catalogs, and parts of them, to other places and back.
//
// On a worker. Whatever ends it, the open catalog and what lies at the target are as before, or the work is done.
#pragma once

#include "Common/Catalog/Interfaces/CDBMaintenanceInterface.h"
#include "Products/Mirell/Backup/Engine/OldDisks.h"

class CDatabaseAccess;

// How far a step is, up to 1; false stops the work.
using StepProgress = std::function<bool(int step, double part)>;

struct ExchangeReport {
    bool isDone = false, wasCancelled = false;
    QString failure;   // for the person
    QStringList notes; // what was done, but not whole
};

// --- Export: "Photos.dbin" with the folder "Photos", or "Photos.txt"

struct ExportChoice {
    QString folder, name;
    CatalogExport what; // its target follows from these

    [[nodiscard]] bool IsText() const { return what.parts != 0; }
    [[nodiscard]] QString GetPath() const; // of the file that people see
};
// Why it can't go there, or empty. What is there already may be replaced, when the person agrees.
[[nodiscard]] QString CheckExportTarget(const ExportChoice& choice, const QString& openCatalog);
// Steps: the copy, and the proof that it opens.
[[nodiscard]] ExchangeReport RunExport(CDatabaseAccess& database, ExportChoice choice, const StepProgress& progress);

// --- Import

struct ImportChoice {
    QString source;          // the folder of a catalog, also of an earlier version, or a text
    bool takesUnused = true; // smart collections, keywords and categories without pictures
    bool optimises = true;
    bool readsAgain = false; // the pictures that come with it, once the program has started again
};
[[nodiscard]] QString CheckImportSource(const QString& source, const QString& openCatalog);
// Steps: a look at the source, the copy of the open catalog, the import into it, its optimisation, and the exchange.
// Afterwards the program has to start again.
[[nodiscard]] ExchangeReport RunImport(
    CDatabaseAccess& database, const ImportChoice& choice, const AskForDisks& ask, const StepProgress& progress);

// Pictures, documents and so on of the person who uses this program.
[[nodiscard]] UserFolderPaths GetUserFolderPaths();
