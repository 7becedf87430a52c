// CStagedCatalog: a catalog that is being made beside another one, to take its place once it is whole.
//
//     CStagedCatalog staged(catalogPath);
//     if (auto begun = staged.Begin(); !begun) ...
//     ... fill staged.GetPath() with tables ...
//     CATALOG_TRY(staged.Check(...));
//     const auto old = staged.TakePlace(u"Default before 2026-12-24 18.00"_s);
//
// Until the last step the other catalog isn't touched, and that step is whole or not done: a program that is killed
// leaves one of the two under the name, and the next one to open it tidies up (FinishStagedCatalog).
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Records/CatalogResult.h"
#include "Common/Platform/NamedLock.h"

#include <QStringList>

#include <functional>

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

    // Needs the old catalog to itself, and keeps everybody in this program away from it afterwards: what is still known
    // of it must not reach the new one. The program starts again then. Answers where the old one lies now; empty when
    // there was none.
    orv::Result<QString> TakePlace(const QString& nameOfOld);

private:
    const QString m_catalogPath, m_path;
    orv::CNamedMutex m_lock; // whoever makes one holds it
    bool m_exists = false;
};

// Before a catalog is opened: ends what a killed program has begun.
void FinishStagedCatalog(const QString& catalogPath);
