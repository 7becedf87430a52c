// Saves a picture file under another name, in the same format or another one.
#pragma once

#include "Common/PlugIns/CodecLease.h"

#include <QByteArray>
#include <QString>

namespace orv {

class IOriginalsController;

struct SaveAsParams {
    QString source, target;
    uint32_t format = 0; // of the target
    QByteArray options;  // of its encoder; empty: the defaults
    bool keepMetadata = true;
    bool keepProfile = true; // without it the colours are turned into the usual ones
    IOriginalsController* originals = nullptr;
    PlugInProgress progress;
};

// Takes as long as decoding and encoding do: not for the thread of the windows. All pages where the format holds them.
// Answers 0 or a PlugInError; an existing target is replaced whole or not at all.
int SaveImageAs(const SaveAsParams& params);

} // namespace orv
