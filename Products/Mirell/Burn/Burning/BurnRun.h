// RunBurn: writes what is planned onto a disc or into an image file. On a worker.
#pragma once

#include "Products/Mirell/Burn/Burning/BurnPlan.h"

struct BurnTarget {
    QString drive{}; // its address; empty: an image file
    QString image{};
    bool addsSession = false; // to what the image holds already
    QString label{};
    int speedKB = 0; // 0: as fast as the drive can
    bool leavesOpen = false, erases = false, verifies = true, withCatalog = true;
    QString workFolder{}; // for what has to be made or copied first
};

enum class BurnStep { Catalog, Collect, Write, Verify };
struct BurnReport {
    bool isDone = false, wasCancelled = false;
    QString failure{};
    QStringList damaged{}; // read back differently; paths on the disc
    BurnedBefore before{};
};
// `progress` gets the part of the step that is done, and ends the run with false.
BurnReport RunBurn(CDataManager& data, const BurnPlan& plan, const BurnTarget& target,
    const std::function<bool(BurnStep step, double part)>& progress);
