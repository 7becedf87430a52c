// CEncoderHandle: one image file that an encoder writes. Destroying it without Finish gives the file up.
//
// Encoding runs in this process: what goes in are our own pixels. Answers are 0 or a PlugInError.
#pragma once

#include "Common/Codecs/orv_plugin.h"
#include "Common/PlugIns/CodecLease.h"

#include <QByteArray>

namespace orv {

class CEncoderHandle {
public:
    // Writes into this open file, from its start on; the descriptor stays the caller's.
    CEncoderHandle(const orv_encoder& table, int descriptor, uint32_t outputFlags);
    ~CEncoderHandle();
    CEncoderHandle(const CEncoderHandle&) = delete;
    CEncoderHandle& operator=(const CEncoderHandle&) = delete;

    int Start(uint32_t format, uint32_t pages);
    // `options`: a block of the format, or empty for its defaults.
    int WritePage(const orv_page& page, const QByteArray& options, const PlugInProgress& progress);
    int Finish();

private:
    const orv_encoder& m_table;
    orv_output m_output{};
    void* m_job = nullptr;
};

} // namespace orv
