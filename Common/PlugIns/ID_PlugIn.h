// ID_PlugIn: a module that reads images.
#pragma once

#include "Common/PlugIns/CDecoderHandle.h"
#include "Common/PlugIns/PlugIn.h"

#include <memory>

namespace orv {

class ID_PlugIn : public PlugIn {
public:
    explicit ID_PlugIn(QString path)
        : PlugIn(std::move(path), PlugInKind::Decoder)
    {
    }

    // RAW modules develop or carry develop settings; their formats keep metadata in sidecars.
    [[nodiscard]] bool IsRaw() const;

    // What the module says about an error that only it knows: of codes below -999. Else empty. Waits for a helper.
    [[nodiscard]] QString GetErrorText(int code) const;
};

} // namespace orv
