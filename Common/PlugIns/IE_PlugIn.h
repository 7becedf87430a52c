// IE_PlugIn: a module that writes images.
#pragma once

#include "Common/Codecs/orv_plugin.h"
#include "Common/PlugIns/PlugIn.h"

#include <QByteArray>

namespace orv {

class IE_PlugIn : public PlugIn {
public:
    explicit IE_PlugIn(QString path)
        : PlugIn(std::move(path), PlugInKind::Encoder)
    {
    }

    // The options of a format, a block that starts with its size and flags; empty when there are none.
    [[nodiscard]] QByteArray GetDefaultEncodeParams(uint32_t code) const;

    // The formats of pixel buffers that the encoder takes with these options, the best first.
    [[nodiscard]] std::vector<int> GetValidPixelFormats(uint32_t code, const QByteArray& options) const;
};

} // namespace orv
