// CDBInterfaceBase: what the interface objects of a catalog connection have in common.
//
// Every request on a catalog is one call of one method of one of them. They answer Success, or the code of the first
// step that failed, and leave what was written before it. BadArgument comes before everything else, then ReadOnly for
// methods that change something over a read-only connection. A connection, and so its interfaces, serves one thread
// at a time.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"

class CDBConnectionCore;
class CDBTableManager;

class CDBInterfaceBase {
public:
    explicit CDBInterfaceBase(CDBConnectionCore& core)
        : m_core(core)
    {
    }
    virtual ~CDBInterfaceBase() = default;
    CDBInterfaceBase(const CDBInterfaceBase&) = delete;
    CDBInterfaceBase& operator=(const CDBInterfaceBase&) = delete;

protected:
    [[nodiscard]] CDBTableManager& Tables() const;
    [[nodiscard]] CatalogResult CheckWritable() const; // ReadOnly when nothing may be changed

    CDBConnectionCore& m_core;
};
