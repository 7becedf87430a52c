// IE_PlugIn: a module that writes images. Its code is loaded on first use.
#pragma once

#include "Common/PlugIns/CDecoderHandle.h"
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
    [[nodiscard]] std::unique_ptr<CEncoderHandle> MakeHandle(int descriptor, uint32_t outputFlags = 0) const;

    // Turns the picture in an open file with its samples as they are, into another one. PlugInUnsupported when that
    // would lose something, as when the sides of a JPEG aren't full blocks. Runs in a helper, since the bytes come from
    // outside.
    enum class Turning { None, Mirror, Flip, Transpose, Transverse, Right, Around, Left };
    int Transform(int from, int to, Turning turning, const PlugInProgress& progress = {}) const;

    // Copies a file with other metadata and the same pixels, in a helper too. An empty block removes its kind.
    int SetBlobs(
        uint32_t code, int from, int to, std::span<const PlugInBlob> blobs, const PlugInProgress& progress) const;

private:
    [[nodiscard]] const orv_encoder* GetTable() const;
};

// Of a helper that wrote a file.
[[nodiscard]] inline int AsEncoderResult(int result)
{
    return result == CodecLease::Crashed ? int(PlugInEncoderCrashed) : result;
}

} // namespace orv
