// CScanStore: makes files of scanned pages.
//
// Each page is a whole file as soon as it is scanned; no file is lost for another one, and none is left half.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PlugIns/CodecLease.h"

#include <QStringList>

#include <functional>

class CDataManager;

struct ScanTarget {
    QString folder;
    QString nameTemplate; // without an extension
    uint32_t format = 0;
    QByteArray options; // of its encoder
    PlaceholderStyle style{};
};

class CScanStore {
public:
    enum class IfTaken { KeepBoth, Skip, Replace };
    // May ask a person; nothing: the page stays under the name that it has now.
    using Decide = std::function<std::optional<IfTaken>(const QString& path)>;

    CScanStore(CDataManager& dataManager, ScanTarget target, int number, Decide decide)
        : m_dataManager(dataManager)
        , m_target(std::move(target))
        , m_number(number)
        , m_decide(std::move(decide))
    {
    }

    [[nodiscard]] int GetNextNumber() const { return m_number; }

    // On a worker. The path of the new file; empty: the one that has the name was kept in its place.
    orv::Result<QString> StorePage(const orv::CDIBPtr& page);
    // One file of all; they stay.
    orv::Result<QString> StoreTogether(const QStringList& pages, const orv::PlugInProgress& progress);

private:
    orv::Result<QString> Store(const std::function<orv::Result<>(const QString& path)>& write);
    orv::Result<QString> GiveName(const QString& path);

    CDataManager& m_dataManager;
    const ScanTarget m_target;
    int m_number;
    const Decide m_decide;
};
