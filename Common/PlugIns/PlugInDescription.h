// What a module offers, remembered from one start to the next so that none has to be loaded for it.
#pragma once

#include "Common/PlugIns/PlugIn.h"

#include <QVersionNumber>

namespace orv {

struct PlugInDescription {
    uint32_t kinds = 0;    // PlugInKind bits; 0: not usable
    QString name, licence; // the latter where it asks something of those who pass the module on
    QVersionNumber version;
    std::vector<PlugInFormat> reads, writes;
};

// Of all modules in the folder, by file name. New and changed ones are looked at by a helper, so that a broken module
// can't stop the program.
[[nodiscard]] std::vector<std::pair<QString, PlugInDescription>> DescribePlugIns(const QStringList& folders);

} // namespace orv
