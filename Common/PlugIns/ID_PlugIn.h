// ID_PlugIn: a module that reads images.
#pragma once

#include "Common/PlugIns/CDecoderHandle.h"
#include "Common/PlugIns/PlugIn.h"

#include <memory>

namespace orv {

// The encoded bytes that a decoder reads: an open file, or memory.
struct DecoderInput {
    QString name;        // for the extension and for messages
    int descriptor = -1; // read with pread; stays the caller's
    const uint8_t* data = nullptr;
    uint64_t size = 0;
};

class ID_PlugIn : public PlugIn {
public:
    explicit ID_PlugIn(QString path)
        : PlugIn(std::move(path), PlugInKind::Decoder)
    {
    }

    // RAW modules develop or carry develop settings; their formats keep metadata in sidecars.
    [[nodiscard]] bool IsRaw() const;
};

} // namespace orv
