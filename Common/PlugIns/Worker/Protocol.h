// What a program and its helper say to each other.
//
// The program asks, the helper answers with an orv_result and more. Only rows come unasked: after StartRows the
// helper decodes on, into the slots of the shared memory, and goes on as slots are given back.
#pragma once

#include "Common/Codecs/orv_plugin.h"

#include <atomic>
#include <cstddef>
#include <cstdint>

namespace orv {

enum class WorkerCall : uint32_t {
    Describe,    // module file -> what it offers
    ErrorText,   // module file, a code of its own -> what it says
    Open,        // module files in the order to try, name; the image's file -> index of the module, image information
    PageInfo,    // page -> orv_page_info
    Blobs,       // page, kinds -> metadata blocks
    Begin,       // orv_decode, preview? -> orv_frame, orientation
    StartRows,   // -> RowsReady, again and again; the last one says so
    SlotFree,    // no answer
    EndRows,     // stops the decode
    Close,       // the image, or gives the new file up; no answer
    SetBlobs,    // module, format, page, blocks; old and new file
    Transform,   // module, code; old and new file -> error text
    MakerNote,   // module, the note, make, model -> its values
    StartEncode, // module, format; new file
    CopyPage,    // page; the old file
    FinishEncode,
    OpenArchive,    // module; the archive
    ListArchive,    // -> flags, members: flags, path, length, date
    ExtractMember,  // member, password; new file
    ExtractAll,     // offsets; new file
    NoteChange,     // orv_change without its pointers, path; file that is added, if any
    RewriteArchive, // module, password; new file. Applies the changes to the open archive, else makes a new one
    Sleep,          // milliseconds after which an idle helper may end; no answer
};

enum class WorkerAnswer : uint32_t { Result, RowsReady };

constexpr size_t SlotCount = 4;
constexpr size_t SlotSize = 4 << 20;

struct RowsReady {
    uint32_t slot = 0, first = 0, count = 0;
    int32_t result = 0;
    uint32_t last = 0; // no more rows follow
};

// At the start of the shared memory; the slots follow from SlotStart on.
struct SharedState {
    std::atomic<uint32_t> stop; // set by the program: leave the job soon
    std::atomic<uint32_t> beat; // counts the steps of a decoder: it is alive
    std::atomic<uint32_t> done, total;
    std::atomic<uint32_t> module; // index in the list of Open: whose fault a crash is
};
constexpr size_t SlotStart = 4096;
constexpr size_t SharedSize = SlotStart + SlotCount * SlotSize;

// The helper finds these open when it starts.
constexpr int WorkerSocket = 3, WorkerMemory = 4;

// Rows start 64-byte aligned in a slot.
constexpr size_t SlotStride(uint64_t rowBytes)
{
    return size_t((rowBytes + 63) / 64 * 64);
}

// Of a format code; 0 for one that rows can't have.
constexpr uint32_t BitsOfFormat(uint32_t format)
{
    switch (format) {
    case 40:
        return 24;
    case 296:
        return 32;
    case 48:
        return 64;
    case 37:
    case 80:
        return 16;
    case 65:
    case 129:
        return 1;
    case 68:
    case 132:
        return 4;
    case 72:
    case 136:
        return 8;
    default:
        return 0;
    }
}

} // namespace orv
