// CArchiveHandle: an archive, open in a helper process: it may come from anybody.
//
// Answers are 0 or a PlugInError; PlugInPassword when one is missing or wrong. One thread at a time uses a handle.
#pragma once

#include "Common/Codecs/orv_archive.h"
#include "Common/PlugIns/CDecoderHandle.h"
#include "Common/PlugIns/CodecLease.h"

#include <memory>
#include <string>
#include <vector>

namespace orv {

constexpr int PlugInPassword = ORV_E_PASSWORD;

class CArchiveHandle {
public:
    CArchiveHandle();
    ~CArchiveHandle();

    [[nodiscard]] static bool HasModule(); // else nothing below works
    // An archive is in sight: soon there is a helper that has all it needs, for whoever opens one. Any thread.
    static void Expect();

    int Open(int descriptor); // stays the caller's

    struct Member {
        uint32_t flags = 0; // orv_member_flags
        std::string path;   // as the archive has it
        uint64_t length = 0;
        int64_t modified = 0; // seconds since 1970; 0: not known
    };
    int List(std::vector<Member>& members, uint32_t& flags, const PlugInProgress& progress = {}); // orv_archive_flags

    // Into an open file, from its beginning on. Members are counted as they are listed.
    int Extract(uint32_t member, const QString& password, int target, const PlugInProgress& progress = {});
    // One pass for all; see orv_archive.
    int ExtractAll(std::span<const uint64_t> offsets, int target, const PlugInProgress& progress);

    struct Change {
        uint32_t kind = 0; // orv_change_kind
        uint32_t member = 0;
        std::string path;
        int64_t modified = 0;
        int source = -1; // may be closed as soon as NoteChange returns
    };
    int NoteChange(const Change& change);
    // The open archive with the changes that were noted, or a new one of them. The handle is closed then.
    int Rewrite(const QString& password, int target, const PlugInProgress& progress);

private:
    std::unique_ptr<CodecLease> m_pLease;
};

} // namespace orv
