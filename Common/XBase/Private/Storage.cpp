#include "Common/XBase/Private/Storage.h"

#include "Common/XBase/Private/Checksum.h"
#include "Common/XBase/Status.h"

#include <algorithm>
#include <chrono>
#include <thread>

namespace xbase::Private {

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// The redo area: this header, then for each piece a RedoEntry and its bytes.
struct RedoHeader {
    uint32_t counter = 0;  // of the change that it finishes; 0: none
    uint32_t length = 0;   // of the entries
    uint32_t checksum = 0; // of the eight bytes above and the entries
    uint32_t unused = 0;
};
struct RedoEntry {
    uint32_t part;
    uint32_t length;
    uint64_t offset;
};
static_assert(sizeof(RedoHeader) == 16 && sizeof(RedoEntry) == 16);

constexpr size_t s_pageOfDisk = 4096; // a kill never cuts a write inside one
// A hundred thousand pictures. Of a larger table only a small part could be in memory, which helps little.
constexpr size_t s_largestInView = 128 << 20;
constexpr uint64_t s_headerStart = 1; // version and counter are never part of a change
constexpr size_t s_headerLength = offsetof(DataHeader, counter) - s_headerStart;

void AddEntry(std::vector<char>& entries, Storage::Part part, uint64_t offset, const void* bytes, size_t length)
{
    const RedoEntry entry{part, static_cast<uint32_t>(length), offset};
    const auto* head = reinterpret_cast<const char*>(&entry);
    const auto* body = static_cast<const char*>(bytes);
    entries.insert(entries.end(), head, head + sizeof entry);
    entries.insert(entries.end(), body, body + length);
}

uint32_t RedoChecksum(const RedoHeader& header, const char* entries)
{
    return Checksum(entries, header.length, Checksum(&header, 8));
}

// This run of the machine. After a power failure it is another one.
uint64_t BootId()
{
    static const uint64_t s_id = [] {
        const auto file = File::Open("/proc/sys/kernel/random/boot_id", File::Access::Read);
        uint64_t id = 0;
        if (file)
            file->Read(0, &id, sizeof id);
        return id;
    }();
    return s_id;
}

} // namespace

Storage::Storage(Sharing sharing, std::shared_ptr<File> data)
    : m_sharing(sharing)
{
    SetFile(Data, std::move(data));
}

void Storage::SetFile(Part part, std::shared_ptr<File> file)
{
    const size_t lengths[] = {s_largestInView, NoBlock, 0};
    m_views.at(part).Show(m_sharing == Sharing::Temporary ? nullptr : file.get(), lengths[part]);
    m_files[part] = std::move(file);
}

bool Storage::TakePresence()
{
    // Who closes a table as the last one has it to himself for a moment.
    constexpr auto patience = 100ms;
    const auto kind = m_sharing == Sharing::Alone ? File::Lock::Exclusive : File::Lock::Shared;
    try {
        for (const auto start = Clock::now(); !At(Data).TryLock(kind, LockByte::Presence);
             std::this_thread::sleep_for(1ms))
            if (Clock::now() - start > patience)
                return false;
    } catch (const Failure&) {
        if (IsWritable())
            throw;
        m_withoutLocks = true;
    }
    return true;
}

// --- Reading

DataHeader Storage::ReadHeader() const
{
    DataHeader now;
    if (At(Data).Read(0, &now, sizeof now) != sizeof now)
        throw Failure(NotADataFile, "The table's file has lost its header");
    CheckLengths(now);
    return now;
}

// Whoever has the table open has made room for rows of this length. It never changes in one file.
void Storage::CheckLengths(const DataHeader& now) const
{
    if (now.headerLength != header.headerLength || now.rowLength != header.rowLength)
        throw Failure(NotADataFile, "The table's file has got another header");
}

void Storage::Look(const DataHeader& now)
{
    if (now.counter == header.counter)
        return;
    Forget();
    m_patches.clear();
    if (m_damagedIndex)
        SetFile(Index, std::move(m_damagedIndex));
    header = now;
}

bool Storage::HasCounterMoved()
{
    uint32_t counter = 0;
    if (!m_views[Data].Read(offsetof(DataHeader, counter), &counter, sizeof counter))
        At(Data).Read(offsetof(DataHeader, counter), &counter, sizeof counter);
    return counter != header.counter;
}

void Storage::Refresh()
{
    if (!HasCounterMoved())
        return;
    const DataHeader now = ReadHeader();
    if (now.counter != header.counter && (now.counter & 1))
        throw TableMoved();
    Look(now);
}

size_t Storage::Read(Part part, uint64_t offset, void* to, size_t length)
{
    size_t got = At(part).Read(offset, to, length);
    for (const Patch& patch : m_patches) {
        const uint64_t from = std::max(offset, patch.offset);
        const uint64_t end = std::min(offset + length, patch.offset + patch.bytes.size());
        if (patch.part == part && from < end) {
            std::memcpy(
                static_cast<char*>(to) + (from - offset), patch.bytes.data() + (from - patch.offset), end - from);
            got = std::max<size_t>(got, end - offset);
        }
    }
    CheckWhatWasRead();
    return got;
}

bool Storage::ShowsRows() const
{
    return m_patches.empty() && uint64_t{header.rowCount} * header.rowLength <= s_largestInView;
}

bool Storage::ReadRowAtHand(uint64_t offset, char* to, bool goesOn)
{
    FileView& view = m_views[Data];
    if (!m_patches.empty() || !view.IsReadOften(offset, header.rowLength) || !view.Read(offset, to, header.rowLength))
        return false;
    if (goesOn) // the processor's own guess ends with each page
        view.Expect(offset + 3 * header.rowLength, header.rowLength);
    CheckWhatWasRead();
    return true;
}

void Storage::ReadRows(uint64_t offset, char* to, size_t rows, std::span<const Stripe> stripes)
{
    FileView& view = m_views[Data];
    const size_t length = rows * header.rowLength;
    if (!stripes.empty() && m_patches.empty() && view.IsReadOften(offset, length)
        && view.Read(offset, to, rows, header.rowLength, stripes)) {
        CheckWhatWasRead();
        return;
    }
    if (ShowsRows())
        view.NoteReading(offset, length);
    Read(Data, offset, to, length);
}

void Storage::ReadPieces(Part part, uint64_t offset, std::span<uint8_t* const> pieces, size_t pieceLength)
{
    if (m_patches.empty()) {
        At(part).ReadPieces(offset, pieces, pieceLength);
        CheckWhatWasRead();
        return;
    }
    for (size_t i = 0; i < pieces.size(); ++i)
        Read(part, offset + i * pieceLength, pieces[i], pieceLength);
}

void Storage::CheckWhatWasRead()
{
    if (IsStable())
        return;
    std::atomic_thread_fence(std::memory_order_acquire);
    if (HasCounterMoved())
        throw TableMoved();
}

void Storage::LockForReading()
{
    if (m_withoutLocks) {
        m_readLocked = true;
        HealInMemory();
        return;
    }
    for (bool canHeal = IsWritable();; canHeal = false) {
        LockChanges(File::Lock::Shared);
        m_readLocked = true;
        const DataHeader now = ReadHeader();
        if (!(now.counter & 1) || now.counter == header.counter)
            return;
        if (!canHeal) {
            HealInMemory();
            return;
        }
        UnlockForReading();
        try { // its writer is dead
            Begin();
            End();
        } catch (const Failure&) { // a full or broken disk: what is there can still be read
        }
    }
}

void Storage::UnlockForReading()
{
    if (m_readLocked && !m_withoutLocks)
        At(Data).Unlock(LockByte::Change);
    m_readLocked = m_reading = false;
}

// --- Changing

void Storage::LockChanges(File::Lock kind)
{
    // Its holder works, or is dead and has lost it: no setting makes this wait shorter.
    constexpr auto patience = 60s;
    const auto start = Clock::now();
    for (std::chrono::microseconds pause = 50us; !At(Data).TryLock(kind, LockByte::Change);
         pause = std::min<std::chrono::microseconds>(2 * pause, 10ms)) {
        if (Clock::now() - start > patience)
            throw Failure(NotLocked, "Waiting for a change of another program");
        std::this_thread::sleep_for(pause);
    }
}

void Storage::Begin()
{
    if (!IsWritable())
        throw Failure(ReadOnlyTable, "Changing a table that was opened for reading");
    if (m_changeLocks > 0) {
        ++m_changeLocks;
        return;
    }
    if (!IsAlone())
        LockChanges(File::Lock::Exclusive);
    m_changeLocks = 1;
    try {
        if (!IsAlone() && (HasCounterMoved() || (header.counter & 1))) {
            const DataHeader now = ReadHeader();
            if (now.counter & 1)
                Heal();
            else
                Look(now);
        }
    } catch (...) {
        End();
        throw;
    }
    m_before = header;
    m_redo.resize(sizeof(RedoHeader));
    m_indexRedo.clear();
}

void Storage::End()
{
    if (--m_changeLocks == 0 && !IsAlone())
        At(Data).Unlock(LockByte::Change);
}

void Storage::WriteNew(Part part, uint64_t offset, const void* bytes, size_t length)
{
    Unsettle();
    At(part).Write(offset, bytes, length);
    m_unsynced = true;
}

void Storage::Overwrite(Part part, uint64_t offset, const void* bytes, size_t length)
{
    if (IsAlone() || m_rebuilding) {
        const bool canBeCut = offset / s_pageOfDisk != (offset + length - 1) / s_pageOfDisk;
        if (m_sharing == Sharing::Alone && part == Data && canBeCut)
            WriteThroughRedo(part, offset, bytes, length);
        else
            WriteNew(part, offset, bytes, length);
        return;
    }
    AddEntry(part == Index ? m_indexRedo : m_redo, part, offset, bytes, length);
}

bool Storage::FitsRedoArea(size_t indexBlocks)
{
    constexpr size_t headers = 256; // of the area and the three files
    return headers + indexBlocks * (sizeof(RedoEntry) + BlockSize) <= RedoSize;
}

void Storage::Commit()
{
    if (m_sharing == Sharing::Temporary)
        return;

    const std::chrono::year_month_day today(std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now()));
    header.year = static_cast<uint8_t>(static_cast<int>(today.year()) % 100);
    header.month = static_cast<uint8_t>(static_cast<unsigned>(today.month()));
    header.day = static_cast<uint8_t>(static_cast<unsigned>(today.day()));
    if (IsAlone() && CountRowsInPlace())
        return;
    Overwrite(Data, s_headerStart, reinterpret_cast<const char*>(&header) + s_headerStart, s_headerLength);
    if (IsAlone())
        return;

    const uint32_t before = header.counter;
    const uint32_t after = NextCounter(before);
    AddEntry(m_indexRedo, Index, offsetof(TagHeader, stamp), &after, sizeof after);
    // A change of the index that is too big for the area is written without it: a kill then costs a rebuild.
    const bool coversIndex = m_redo.size() + m_indexRedo.size() <= RedoSize;
    if (coversIndex)
        m_redo.insert(m_redo.end(), m_indexRedo.begin(), m_indexRedo.end());
    if (m_redo.size() > RedoSize)
        throw Failure(RecordTooLong, "A row is too long to be changed safely");

    RedoHeader redo{.counter = before | 1, .length = static_cast<uint32_t>(m_redo.size() - sizeof(RedoHeader))};
    redo.checksum = RedoChecksum(redo, m_redo.data() + sizeof redo);
    Store(m_redo.data(), redo);

    MarkRunning();
    m_unsynced = true;
    try {
        WriteCounter(before | 1);
        if (!coversIndex)
            WriteStamp(0);
        WriteInPlace(Index, RedoOffset, m_redo.data(), m_redo.size());
    } catch (const Failure&) {
        // Nothing was touched yet. When even this fails, the next one to look takes the change back.
        m_before.counter = 0;
        ClearRedo();
        WriteStamp(before);
        WriteCounter(before);
        m_before.counter = before;
        throw;
    }

    m_before.counter = 0; // a failure from here on leaves the change to the next one who looks
    Apply(m_redo, sizeof redo);
    if (!coversIndex)
        Apply(m_indexRedo, 0);
    WriteCounter(after);
    header.counter = after;
}

// Alone, most changes leave the header but for the next id and the count. Either may be there without the other.
bool Storage::CountRowsInPlace()
{
    DataHeader counted = m_before;
    counted.nextId = header.nextId;
    counted.rowCount = header.rowCount;
    FileView& view = m_views[Data];
    return m_unsettled && std::memcmp(&counted, &header, sizeof header) == 0
        && view.Write(offsetof(DataHeader, nextId), &header.nextId, sizeof header.nextId)
        && view.Write(offsetof(DataHeader, rowCount), &header.rowCount, sizeof header.rowCount);
}

void Storage::Cancel()
{
    header = m_before;
    if (!IsAlone()) // else the pages have changes that are nowhere else
        Forget();
}

// For counters, the redo area and what that holds: being cut anywhere does them no harm.
void Storage::WriteInPlace(Part part, uint64_t offset, const void* bytes, size_t length)
{
    if (IsAlone() || !m_views[part].Write(offset, bytes, length))
        At(part).Write(offset, bytes, length);
}

void Storage::Apply(const std::vector<char>& entries, size_t from)
{
    while (from + sizeof(RedoEntry) <= entries.size()) {
        const auto entry = Load<RedoEntry>(entries.data() + from);
        from += sizeof entry;
        WriteInPlace(static_cast<Part>(entry.part), entry.offset, entries.data() + from, entry.length);
        from += entry.length;
    }
}

void Storage::WriteThroughRedo(Part part, uint64_t offset, const void* bytes, size_t length)
{
    Unsettle();
    std::vector<char> area(sizeof(RedoHeader));
    AddEntry(area, part, offset, bytes, length);
    RedoHeader redo{.counter = header.counter, .length = static_cast<uint32_t>(area.size() - sizeof redo)};
    redo.checksum = RedoChecksum(redo, area.data() + sizeof redo);
    Store(area.data(), redo);
    At(Index).Write(RedoOffset, area.data(), area.size());
    At(part).Write(offset, bytes, length);
    ClearRedo();
}

void Storage::Unsettle()
{
    if (m_sharing != Sharing::Alone || m_unsettled)
        return;
    MarkRunning();
    m_unsettled = true;
    header.counter |= 1;
    m_before.counter |= 1;
    WriteCounter(header.counter);
    WriteStamp(0);
}

void Storage::Settle()
{
    if (!m_unsettled)
        return;
    const uint32_t after = NextCounter(header.counter);
    WriteStamp(after);
    WriteCounter(after);
    header.counter = after;
    m_unsettled = false;
}

void Storage::Sync()
{
    if (!m_unsynced || m_sharing == Sharing::Temporary)
        return;
    const uint32_t counter = ReadHeader().counter;
    for (const auto& file : m_files)
        if (file)
            file->Sync();
    m_unsynced = false;
    m_syncedCounter = counter & 1 ? 0 : counter;
}

void Storage::WriteCounter(uint32_t counter)
{
    WriteInPlace(Data, offsetof(DataHeader, counter), &counter, sizeof counter);
}

uint32_t Storage::ReadStamp() const
{
    uint32_t stamp = 0;
    At(Index).Read(offsetof(TagHeader, stamp), &stamp, sizeof stamp);
    return stamp;
}

void Storage::WriteStamp(uint32_t stamp)
{
    At(Index).Write(offsetof(TagHeader, stamp), &stamp, sizeof stamp);
}

void Storage::MarkRunning()
{
    if (m_markedRunning || !At(Data).IsLocal())
        return;
    const uint64_t id = BootId();
    At(Index).Write(offsetof(TagHeader, bootId), &id, sizeof id);
    m_markedRunning = true;
}

// --- Opening, recovery, closing

bool Storage::FilesFit(uint32_t stamp) const
{
    return stamp == header.counter && !(header.counter & 1) && HasAllRows();
}

bool Storage::HasAllRows() const
{
    return At(Data).Size() >= header.headerLength + uint64_t{header.rowCount} * header.rowLength;
}

void Storage::Check()
{
    Look(ReadHeader());
    TagHeader directory;
    At(Index).Read(0, &directory, offsetof(TagHeader, stamp) + sizeof directory.stamp);
    uint64_t runsSince = directory.bootId;
    m_wentDown = runsSince != 0 && runsSince != BootId() && At(Data).IsLocal();
    if (!m_wentDown && FilesFit(directory.stamp))
        return;

    if (!IsWritable()) {
        // Others may be in the middle of a change: only what doesn't fit while nobody works is damaged.
        LockForReading();
        HealInMemory();
        UnlockForReading();
        return;
    }
    Begin();
    try {
        At(Index).Read(offsetof(TagHeader, bootId), &runsSince, sizeof runsSince);
        m_wentDown = m_wentDown && runsSince != BootId(); // another one may have healed it
        Heal();
        if (m_wentDown)
            MarkRunning();
        m_wentDown = false;
    } catch (...) {
        End();
        throw;
    }
    End();
}

std::vector<char> Storage::ReadRedo(uint32_t counter) const
{
    RedoHeader redo;
    At(Index).Read(RedoOffset, &redo, sizeof redo);
    if (redo.counter != counter || redo.length > RedoSize - sizeof redo)
        return {};
    std::vector<char> entries(redo.length);
    At(Index).Read(RedoOffset + sizeof redo, entries.data(), entries.size());
    if (redo.checksum != RedoChecksum(redo, entries.data()))
        return {};

    // Made by us, or by somebody who wants to write where he may not.
    for (size_t at = 0; at < entries.size();) {
        if (entries.size() - at < sizeof(RedoEntry))
            return {};
        const auto entry = Load<RedoEntry>(entries.data() + at);
        at += sizeof entry;
        if (entry.part > Memo || !Has(static_cast<Part>(entry.part)) || entry.length > entries.size() - at
            || entry.offset > LockByte::Presence)
            return {};
        at += entry.length;
    }
    return entries;
}

void Storage::ClearRedo()
{
    const uint32_t none = 0;
    At(Index).Write(RedoOffset, &none, sizeof none);
}

void Storage::Heal()
{
    header = ReadHeader();
    Forget();
    const uint32_t counter = header.counter;
    if (counter & 1) {
        const auto redo = ReadRedo(counter);
        Apply(redo, 0);
        const uint32_t stamp = ReadStamp();
        const bool done = stamp == NextCounter(counter);
        const bool untouched = redo.empty() && stamp == counter - 1;
        header = ReadHeader();
        if ((done || untouched) && !m_wentDown) {
            WriteCounter(stamp);
            header.counter = stamp;
            m_unsynced = true;
            return;
        }
    } else if (FilesFit(ReadStamp()) && !m_wentDown) {
        return;
    }
    rebuild();
}

void Storage::HealInMemory()
{
    header = ReadHeader();
    Forget();
    m_patches.clear();
    const auto redo = header.counter & 1 ? ReadRedo(header.counter) : std::vector<char>();
    for (size_t at = 0; at < redo.size();) {
        const auto entry = Load<RedoEntry>(redo.data() + at);
        at += sizeof entry;
        const auto* bytes = redo.data() + at;
        m_patches.push_back({static_cast<Part>(entry.part), entry.offset, {bytes, bytes + entry.length}});
        at += entry.length;
    }
    DataHeader healed;
    Read(Data, 0, &healed, sizeof healed);
    CheckLengths(healed);
    header = healed;
    uint32_t stamp = 0;
    Read(Index, offsetof(TagHeader, stamp), &stamp, sizeof stamp);
    const uint32_t counter = header.counter;
    const bool indexFits
        = counter & 1 ? stamp == NextCounter(counter) || (redo.empty() && stamp == counter - 1) : stamp == counter;
    if (indexFits && !m_wentDown && HasAllRows())
        return;
    UseIndexInMemory();
}

void Storage::UseIndexInMemory()
{
    std::vector<char> head(indexHead);
    Read(Index, 0, head.data(), head.size());
    std::erase_if(m_patches, [](const Patch& patch) { return patch.part == Index; });
    if (!m_damagedIndex)
        m_damagedIndex = m_files[Index];
    SetFile(Index, File::Temporary({}));
    At(Index).Write(0, head.data(), head.size());
    Forget();
    rebuild();
}

void Storage::CutUnfinishedRows()
{
    const uint64_t size = At(Data).Size();
    const uint64_t rows = size > header.headerLength ? (size - header.headerLength) / header.rowLength : 0;
    header.rowCount = static_cast<uint32_t>(std::min<uint64_t>(header.rowCount, rows));
    if (!m_wentDown)
        return;
    // The disk may have the new length without the bytes.
    for (; header.rowCount > 0; --header.rowCount) {
        char first = 0;
        Read(Data, header.headerLength + uint64_t{header.rowCount - 1} * header.rowLength, &first, 1);
        if (first == LiveRow || first == DeletedRow)
            break;
    }
}

void Storage::BeginRebuild()
{
    if (!IsWritable()) {
        m_rebuilding = true;
        CutUnfinishedRows();
        return;
    }
    Begin();
    try {
        m_rebuilding = true;
        CutUnfinishedRows();
        if (m_sharing == Sharing::Shared) {
            header.counter |= 1;
            WriteCounter(header.counter);
        }
        Unsettle();
        if (m_sharing != Sharing::Temporary) {
            std::vector<char> area(RedoSize); // names of rows that are gone don't stay in it
            At(Index).Read(RedoOffset, area.data(), area.size());
            while (!area.empty() && area.back() == 0) // a full disk has no room for what was never written
                area.pop_back();
            std::ranges::fill(area, 0);
            At(Index).Write(RedoOffset, area.data(), area.size());
        }
        if (m_sharing == Sharing::Shared) {
            WriteStamp(0);
            MarkRunning();
        }
    } catch (...) { // a copy-on-write disk that is full takes nothing, not even in place
        CancelRebuild();
        throw;
    }
}

void Storage::EndRebuild()
{
    if (IsWritable())
        Overwrite(Data, s_headerStart, reinterpret_cast<const char*>(&header) + s_headerStart, s_headerLength);
    m_rebuilding = false;
    if (!IsWritable())
        return;
    if (m_sharing == Sharing::Shared) {
        const uint32_t after = NextCounter(header.counter);
        WriteStamp(after);
        WriteCounter(after);
        header.counter = m_before.counter = after;
    }
    End();
}

void Storage::CancelRebuild()
{
    m_rebuilding = false;
    Forget();
    if (!IsWritable())
        return;
    if (m_sharing == Sharing::Shared)
        header.counter = m_before.counter = 0;
    End();
}

void Storage::Close()
{
    if (!IsWritable() || m_sharing == Sharing::Temporary)
        return;
    Sync();
    // Nobody changed it, or others still have it open.
    uint64_t running = 0;
    At(Index).Read(offsetof(TagHeader, bootId), &running, sizeof running);
    if (running != BootId() || !At(Data).TryLock(File::Lock::Exclusive, LockByte::Presence) || !At(Data).IsLocal())
        return;
    m_unsynced = ReadHeader().counter != m_syncedCounter; // perhaps by one who was killed
    Sync();
    running = 0;
    At(Index).Write(offsetof(TagHeader, bootId), &running, sizeof running);
}

} // namespace xbase::Private
