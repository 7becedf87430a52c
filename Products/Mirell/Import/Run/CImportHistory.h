// CImportHistory: the catalog remembers what was imported from a folder or camera, so that the next import offers only
// what is new. Asks the catalog: on a worker.
#pragma once

#include "Products/Mirell/Devices/IImportController.h"
#include "Products/Mirell/Import/Source/ImportSources.h"

class CDatabaseAccess;

class CImportHistory {
public:
    CImportHistory(CDataManager& dataManager, const ImportSource& source);

    void MarkImported(std::vector<ImportItem>& items);
    bool Add(const ImportItem& item); // false: the catalog refused. True where there is no history

private:
    [[nodiscard]] QString GetKey(const ImportItem& item) const;
    int64_t ObtainRoot(); // 0: this source has no history

    CDatabaseAccess* const m_database; // null without a catalog
    const ImportSource m_source;
    QString m_rootKey, m_mountPoint;
    int64_t m_rootID = 0;
};
