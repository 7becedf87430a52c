// CDecoderHandle: one encoded image, open in a decoder. Destroying it closes the image.
//
// Answers are 0 or a PlugInError. Rows come from the top and as the file stores them: who calls turns the picture.
// A handle is used by one thread at a time.
#pragma once

#include "Common/Codecs/orv_plugin.h"
#include "Common/PlugIns/CodecLease.h"
#include "Common/PlugIns/PlugInSettings.h"

#include <QByteArray>
#include <QStringList>

#include <memory>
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
    PlugInSourceFailed = -200,  // the file can't be opened

    // Why a file can't be written, where that is known.
    PlugInDiskFull = -201,
    PlugInNotAllowed = -202,
    PlugInDiskReadOnly = -203,
    PlugInNameTaken = -204,
    PlugInChangedMeanwhile = -205,
    PlugInNoFolder = -206,
    PlugInNoTrash = -207, // for the file that has the name
    PlugInBadName = -208, // for this disk
};

struct PlugInBlob {
    uint32_t kind = 0; // orv_blob_kind
    uint32_t noteOffset = 0;
    QByteArray bytes;
};

// The encoded bytes that a decoder reads: an open file, or memory.
struct DecoderInput {
    QString name;        // for the extension and for messages
    int descriptor = -1; // read with pread; stays the caller's
    QByteArrayView data;
};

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

struct RowBlock {
    const uint8_t* pixels = nullptr;
    int64_t stride = 0;
    uint32_t first = 0, count = 0;
};

class CDecoderHandle {
public:
    // Tries these module files in this order; `chosen` gets the index of the one that was busy last.
    static int Open(const QStringList& modules, const DecoderInput& input, const DecodeLimits& limits,
        std::unique_ptr<CDecoderHandle>& handle, int& chosen);
    ~CDecoderHandle();

    void SetPatience(std::chrono::seconds patience) { m_lease.SetPatience(patience); }
    void OnCrash(std::function<void()> tell) { m_tellCrash = std::move(tell); } // also when the decoder hangs

    [[nodiscard]] const orv_image_info& GetImageInfo() const { return m_info; }
    int GetPageInfo(uint32_t page, orv_page_info& info);

    // `kinds` holds bits 1 << orv_blob_kind.
    int GetBlobs(uint32_t page, uint32_t kinds, std::vector<PlugInBlob>& blobs);

    // Begin tells size and format before any pixels exist. Then NextRows until a block is empty; one stays valid until
    // the next call. Damaged files deliver what can be read first and then their error.
    int Begin(const DecodeOrder& order, DecodeFrame& frame);
    int NextRows(RowBlock& rows);
    void End(); // only to leave in the middle

private:
    CDecoderHandle() = default;

    int Noted(int result);

    CodecLease m_lease;
    DecodeLimits m_limits;
    std::function<void()> m_tellCrash;
    orv_image_info m_info{};
    orv_page_info m_firstPage{};
    PlugInProgress m_progress; // of the decode that runs
    orv_frame m_frame{};
    RowsReady m_rows; // whose slot the caller reads
    bool m_hasBegun = false, m_isDecoding = false, m_hasSlot = false;
    int m_result = 0;
};

} // namespace orv
