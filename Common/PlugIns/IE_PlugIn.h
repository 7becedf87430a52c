// IE_PlugIn: a module that writes images. Its code is loaded on first use.
#pragma once

#include "Common/PlugIns/CEncoderHandle.h"
#include "Common/PlugIns/PlugIn.h"

#include <QByteArray>

#include <memory>
#include <span>

namespace orv {

class IE_PlugIn : public PlugIn {
public:
    explicit IE_PlugIn(QString path)
        : PlugIn(std::move(path), PlugInKind::Encoder)
    {
    }

    // The options of a format, a block that starts with its size and flags; empty when there are none.
    [[nodiscard]] QByteArray GetDefaultEncodeParams(uint32_t code) const;
    [[nodiscard]] std::span<const orv_option> GetEncodeOptions(uint32_t code) const; // the fields, for a form

    // The formats of pixel buffers that the encoder takes with these options, the best first.
    [[nodiscard]] std::vector<int> GetValidPixelFormats(uint32_t code, const QByteArray& options) const;

    // Null when the module can't be loaded.
    [[nodiscard]] std::unique_ptr<CEncoderHandle> MakeHandle(int descriptor) const;

    // Turns the picture in an open file without decoding it, into another one. PlugInUnsupported when that would lose
    // something: its sides aren't full blocks. Runs in a helper, since the bytes come from outside.
    enum class Turning { None, Mirror, Flip, Transpose, Transverse, Right, Around, Left };
    int Transform(int from, int to, Turning turning) const;

private:
    [[nodiscard]] const orv_encoder* GetTable() const;
};

} // namespace orv
