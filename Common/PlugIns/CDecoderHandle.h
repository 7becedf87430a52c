// CDecoderHandle: one encoded image, open in a decoder. Destroying it closes the image.
//
// Answers are 0 or a PlugInError. Rows come from the top and as the file stores them: who calls turns the picture.
// A handle is used by one thread at a time.
#pragma once

#include "Common/Codecs/orv_plugin.h"

#include <QByteArray>

#include <functional>
#include <vector>

namespace orv {

enum PlugInError : int {
    PlugInOk = 0,
    PlugInFailed = -1,
    PlugInWrongState = -2,
    PlugInWrongArgument = -3,
    PlugInMissingFunction = -4,
    PlugInCantWrite = -5,
    PlugInNoFormat = -6, // no decoder accepts the file
    PlugInDamaged = -7,
    PlugInUnsupported = -8,
    PlugInNoPage = -9,
    PlugInNoMemory = -10, // also: over a limit
    PlugInCancelled = -11,
    PlugInEncoderCrashed = -12,
    PlugInDecoderCrashed = -14, // crashed, hung or not usable
};

struct PlugInBlob {
    uint32_t kind = 0; // orv_blob_kind
    uint32_t noteOffset = 0;
    QByteArray bytes;
};

// Asked several times a second while a decoder works; false stops it.
using PlugInProgress = std::function<bool(int done, int total)>;

struct DecodeOrder {
    uint32_t page = 0;
    uint32_t flags = 0;                     // orv_decode_flags
    int mode = 1;                           // of DecodeParams
    uint32_t wantWidth = 0, wantHeight = 0; // as stored; 0 = all pixels, else the smallest size that is cheap
    bool preview = false;                   // the picture inside the file instead of the main one
    PlugInProgress progress;
};

struct DecodeFrame {
    orv_frame frame{};
    uint32_t orientation = 1; // of a preview: its own
};

class CDecoderHandle {
public:
    virtual ~CDecoderHandle() = default;

    virtual int GetImageInfo(orv_image_info& info) = 0;
    virtual int GetPageInfo(uint32_t page, orv_page_info& info) = 0;

    // `kinds` holds bits 1 << orv_blob_kind.
    virtual int GetBlobs(uint32_t page, uint32_t kinds, std::vector<PlugInBlob>& blobs) = 0;

    // Begin tells size and format before any pixels exist; then Rows until all have come, then End.
    virtual int Begin(const DecodeOrder& order, DecodeFrame& frame) = 0;
    virtual int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) = 0;
    virtual void End() = 0;
};

} // namespace orv
