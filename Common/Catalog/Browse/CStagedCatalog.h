// CStagedCatalog: a catalog that is being made beside another one, to take its place once it is whole.
//
//     CStagedCatalog staged(catalogPath);
//     if (auto begun = staged.Begin(); !begun) ...
//     ... fill staged.GetPath() with tables ...
//     CATALOG_TRY(staged.Check(...));
//     const auto old = staged.TakePlace({});
//
// Until the last step the other catalog isn't touched, and that step is whole or not done: a program that is killed
// leaves one of the two under the name, and the next one to open it tidies up (FinishStagedCatalog).
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Records/CatalogResult.h"
#include "Common/Platform/NamedLock.h"

#include <QStringList>

#include <functional>

class CDatabaseAccess;

class CStagedCatalog {
public:
    explicit CStagedCatalog(QString catalogPath);
    ~CStagedCatalog(); // removes what didn't take its place
    CStagedCatalog(const CStagedCatalog&) = delete;
    CStagedCatalog& operator=(const CStagedCatalog&) = delete;

    // Makes the folder. EBUSY while another program makes one.
    orv::Result<> Begin();
    [[nodiscard]] const QString& GetPath() const { return m_path; }

    // Opens it, which makes the tables that may be missing, and holds its rows against each other. A million pictures
    // take a minute: `progress` gets the name of each table, and false stops it (Cancelled).
    CatalogResult Check(QStringList& faults, const std::function<bool(const std::string& table)>& progress = {});

    struct Replacement {
        // Asked when nobody else can change the old one any more: whether the new one still knows all of it.
        std::function<bool(CDatabaseAccess& old)> isUpToDate = {};
        // What this program still knows of its own catalog must not reach the new one: everybody is kept away from it
        // afterwards, and the program starts again.
        bool isOurs = true;
    };
    // Needs the old catalog to itself. It is kept, as "Default before 2026-12-24 18.00"; answers its path, empty when
    // there was none. ESTALE: it has been changed.
    orv::Result<QString> TakePlace(const Replacement& replacement);

private:
    const QString m_catalogPath, m_path;
    orv::CNamedMutex m_lock; // whoever makes one holds it
    bool m_exists = false;
};

// A replaced catalog goes to the trash: it may know ratings that the present one has given up. What else people keep in
// its folder moves to the present one.
void DropReplacedCatalog(const QString& old, const QString& present);

// Before a catalog is opened: ends what a killed program has begun.
void FinishStagedCatalog(const QString& catalogPath);
