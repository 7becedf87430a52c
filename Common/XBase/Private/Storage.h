// Storage: the three files of one table, and the rule that every change to them is whole or not there.
//
// The header of the .dbf has a counter: even while the table is at rest, odd while a change is under way. The .cdx
// holds the counter that it belongs to, its stamp. A change goes
//
//   WriteNew    at once to its place: bytes that nothing refers to yet
//   Overwrite   kept in memory
//   Commit      counter odd; everything that is overwritten, with the next stamp, into the redo area of the .cdx
//               (from here on the change exists); the same to its places; counter even
//
// Whoever finds an odd counter and gets the change lock knows that its writer is dead, and finishes or forgets the
// change. Readers take no lock: what they read counts when the counter has not moved meanwhile; otherwise TableMoved
// sends Consistently back to its start.
//
// Who has the table to himself writes everything at once and leaves the counter odd and the stamp 0 until Settle;
// after a kill the index is made anew. Temporary tables have no counter.
#pragma once

#include "Common/XBase/Private/Failure.h"
#include "Common/XBase/Private/File.h"
#include "Common/XBase/Private/FileView.h"
#include "Common/XBase/Private/Layout.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

namespace xbase::Private {

enum class Sharing { Shared, ReadOnly, Alone, Temporary };

// Bytes of the .dbf that are locked; all lie far behind its end.
namespace LockByte {
constexpr uint64_t Presence = uint64_t{1} << 62; // shared by everybody who has the table open
constexpr uint64_t Change = Presence + 1;
constexpr uint64_t Claim = Presence + 2;
constexpr uint64_t Append = Presence + 16; // row r has the byte Append + r
constexpr uint64_t AppendAndRows = (uint64_t{1} << 32) + 1;
} // namespace LockByte

class Storage {
public:
    enum Part : uint32_t { Data, Index, Memo };

    Storage(Sharing sharing, std::shared_ptr<File> data);

    [[nodiscard]] Sharing Mode() const { return m_sharing; }
    [[nodiscard]] bool IsAlone() const { return m_sharing == Sharing::Alone || m_sharing == Sharing::Temporary; }
    [[nodiscard]] bool IsWritable() const { return m_sharing != Sharing::ReadOnly; }
    void SetFile(Part part, std::shared_ptr<File> file);
    [[nodiscard]] File& At(Part part) const { return *m_files[part]; }
    [[nodiscard]] std::shared_ptr<File> Common(Part part) const { return m_files[part]; }
    [[nodiscard]] bool Has(Part part) const { return m_files[part] != nullptr; }

    // As the files have it at the last look, with what the change under way has made of it.
    DataHeader header;

    // Rises when pages that somebody keeps may have other contents now.
    [[nodiscard]] uint64_t Epoch() const { return m_epoch; }
    void Forget() { ++m_epoch; }

    // False: somebody has the table to himself, or has it open when we want that.
    bool TakePresence();

    // --- Reading

    // Runs `body` on contents that belong together; it may run several times.
    template<typename Body>
    auto Consistently(Body&& body);
    // The same without a look at the counter: as long as only what is in memory is read, it costs no system call.
    template<typename Body>
    auto Lightly(Body&& body);
    // For what never changes while the table exists: its list of tags.
    template<typename Body>
    auto WithoutLooking(Body&& body);
    // Answers how many bytes there were; the rest is zeros.
    size_t Read(Part part, uint64_t offset, void* to, size_t length);
    // Of the bytes of the rows at least these stripes. After PrepareThreads several threads may call it.
    void ReadRows(uint64_t offset, char* to, size_t rows, std::span<const Stripe> stripes = {});
    // False: it would take a system call, which may as well bring the rows behind it.
    bool ReadRowAtHand(uint64_t offset, char* to, bool goesOn);
    void PrepareThreads() { m_views[Data].Open(); }
    void ReadPieces(Part part, uint64_t offset, std::span<uint8_t* const> pieces, size_t pieceLength);

    // --- Changing

    // Waits for the change lock and looks at the header. May be nested.
    void Begin();
    void WriteNew(Part part, uint64_t offset, const void* bytes, size_t length);
    void Overwrite(Part part, uint64_t offset, const void* bytes, size_t length);
    // Whether a change that appends rows and overwrites so many blocks of the index fits into the redo area.
    [[nodiscard]] static bool FitsRedoArea(size_t indexBlocks);
    void Commit();
    void Cancel(); // after a failure: the files are as they were at Begin
    void End();    // lets go of the change lock

    // Alone: the index has been written, the files belong together again.
    void Settle();
    void Sync(); // to the disk, when something was written since the last time

    // --- Opening, recovery, closing

    // Makes the index anew from the rows, between BeginRebuild and EndRebuild. Set before Check.
    std::function<void()> rebuild;
    uint32_t indexHead = 0; // bytes at the start of the .cdx that a rebuild keeps
    // Compares counter, stamp and length, and heals what a kill or a power failure has left.
    void Check();
    void UseIndexInMemory(); // until somebody changes the table; reading only
    void BeginRebuild();     // the index belongs to nothing; everything is written at once
    void EndRebuild();
    void CancelRebuild(); // after a failure: the next one who looks makes it again
    // The last one to close a table notes that it was closed in good order.
    void Close();

private:
    struct Patch {
        Part part;
        uint64_t offset;
        std::vector<char> bytes;
    };

    Sharing m_sharing;
    std::array<std::shared_ptr<File>, 3> m_files;
    std::array<FileView, 3> m_views; // of the header and the rows; of the index, for changes only
    uint64_t m_epoch = 1;

    int m_changeLocks = 0; // Begin without End
    bool m_withoutLooking = false;
    bool m_withoutLocks = false; // reading only, from a file system that has none
    bool m_reading = false;      // inside Consistently
    bool m_readLocked = false;   // and it has the shared change lock
    bool m_rebuilding = false;
    bool m_unsettled = false; // alone: the counter is odd, the stamp 0
    bool m_unsynced = false;
    uint32_t m_syncedCounter = 0; // everything up to it is on the disk, whoever wrote it
    bool m_markedRunning = false;
    bool m_wentDown = false;       // the machine, while the table was open
    DataHeader m_before;           // at Begin
    std::vector<char> m_redo;      // the area's header, then entries for rows and memos
    std::vector<char> m_indexRedo; // entries for the index
    // Reading only, and a change is unfinished: its bytes are laid over what is read, and when the index is
    // damaged one in memory takes its place.
    std::vector<Patch> m_patches;
    std::shared_ptr<File> m_damagedIndex;

    [[nodiscard]] bool IsStable() const { return m_changeLocks > 0 || m_readLocked || m_withoutLooking || IsAlone(); }
    [[nodiscard]] DataHeader ReadHeader() const;
    void CheckLengths(const DataHeader& now) const;
    void Look(const DataHeader& now);
    void Refresh();
    void LockChanges(File::Lock kind);
    void LockForReading();
    void UnlockForReading();
    [[nodiscard]] bool HasCounterMoved();
    void CheckWhatWasRead();
    [[nodiscard]] bool ShowsRows() const;
    void WriteInPlace(Part part, uint64_t offset, const void* bytes, size_t length);
    bool CountRowsInPlace();
    void Unsettle();
    void WriteCounter(uint32_t counter);
    [[nodiscard]] uint32_t ReadStamp() const;
    void WriteStamp(uint32_t stamp);
    [[nodiscard]] bool FilesFit(uint32_t stamp) const;
    [[nodiscard]] bool HasAllRows() const;
    void Heal();
    void HealInMemory();
    std::vector<char> ReadRedo(uint32_t counter) const;
    void ClearRedo();
    void Apply(const std::vector<char>& entries, size_t from);
    void MarkRunning();
    void WriteThroughRedo(Part part, uint64_t offset, const void* bytes, size_t length);
    void CutUnfinishedRows();

    struct ReadingScope {
        Storage& storage;
        ~ReadingScope() { storage.UnlockForReading(); }
    };
};

// The counter after a change that is under way or about to begin; 0 is left out.
constexpr uint32_t NextCounter(uint32_t counter)
{
    const uint32_t next = (counter | 1) + 1;
    return next == 0 ? 2 : next;
}

template<typename Body>
auto Storage::Consistently(Body&& body)
{
    if (m_reading || IsStable())
        return body();

    constexpr int triesWithoutLock = 3;
    for (int attempt = 1;; ++attempt) {
        const ReadingScope scope{*this};
        try {
            if (attempt > triesWithoutLock)
                LockForReading();
            m_reading = true;
            Refresh();
            return body();
        } catch (const TableMoved&) {
            Forget();
        }
    }
}

template<typename Body>
auto Storage::WithoutLooking(Body&& body)
{
    struct Scope {
        bool& flag;
        ~Scope() { flag = false; }
    };
    m_withoutLooking = true;
    const Scope scope{m_withoutLooking};
    return body();
}

template<typename Body>
auto Storage::Lightly(Body&& body)
{
    if (m_reading || IsStable())
        return body();
    try {
        const ReadingScope scope{*this};
        m_reading = true;
        return body();
    } catch (const TableMoved&) {
        Forget();
    }
    return Consistently(body);
}

} // namespace xbase::Private
