#include "Common/XBase/Private/FileView.h"

#include "Common/XBase/Private/Layout.h"

#include <sys/mman.h>

#include <algorithm>
#include <atomic>
#include <csetjmp>
#include <csignal>
#include <map>
#include <mutex>

namespace xbase::Private {

namespace {

constexpr size_t s_pageSize = 4096;
constexpr int s_questionsBeforeMapping = 32; // most tables are opened and hardly used
constexpr size_t s_watchedPages = 509;
constexpr uint32_t s_writesBeforeTouching = 16;
constexpr int s_mostTouchedPages = 1024; // they count as memory of the program

// Reading is counted for pieces of the file. It is worth touching one when its system calls have cost about as much.
constexpr size_t s_pieceSize = 65'536; // the system maps so much around a touched page
constexpr size_t s_bytesWorthCall = 12'288;
constexpr uint8_t s_callsBeforeTouching = 16;
constexpr int s_mostPieces = (128 << 20) / s_pieceSize; // of all files together
std::atomic<int> s_shownPieces = 0;

// The system says SIGBUS when it can't supply a mapped page. While a thread copies, that ends the copy and not the
// program; any other is passed on.
thread_local sigjmp_buf* t_copying = nullptr;
struct sigaction s_formerHandler;

void OnBusError(int signal, siginfo_t* info, void* context)
{
    if (t_copying)
        siglongjmp(*t_copying, 1);
    if (s_formerHandler.sa_flags & SA_SIGINFO) {
        s_formerHandler.sa_sigaction(signal, info, context);
        return;
    }
    sigaction(SIGBUS, &s_formerHandler, nullptr);
    raise(SIGBUS);
}

bool CatchBusErrors()
{
    static const bool s_isCaught = [] {
        struct sigaction action = {};
        action.sa_sigaction = OnBusError;
        action.sa_flags = SA_SIGINFO | SA_NODEFER;
        return sigaction(SIGBUS, &action, &s_formerHandler) == 0;
    }();
    return s_isCaught;
}

// Whole numbers at once: others may look at them meanwhile.
void CopyBytes(void* to, const void* from, size_t length)
{
    if (length == sizeof(uint32_t))
        Store(to, Load<uint32_t>(from));
    else if (length == sizeof(uint64_t))
        Store(to, Load<uint64_t>(from));
    else
        std::memcpy(to, from, length);
}

} // namespace

class FileView::Mapping {
public:
    // Null when the file can't be mapped.
    static std::shared_ptr<Mapping> Of(const File& file, size_t length)
    {
        static std::mutex s_lock; // guards the map, whose old entries stay until their number is used again
        static std::map<std::pair<File::Identity, size_t>, std::weak_ptr<Mapping>> s_mappings;

        const auto identity = file.Identify();
        if (!identity || !CatchBusErrors())
            return nullptr;
        const std::scoped_lock guard(s_lock);
        auto& known = s_mappings[{*identity, length}];
        auto mapping = known.lock();
        if (mapping && !mapping->isBroken)
            return mapping;
        char* bytes = file.Map(length);
        known = mapping = bytes ? std::make_shared<Mapping>(bytes, length) : nullptr;
        return mapping;
    }

    Mapping(char* start, size_t length)
        : bytes(start)
        , m_length(length)
        , m_calls(std::min<size_t>(length / s_pieceSize, s_mostPieces))
    {
    }
    ~Mapping()
    {
        munmap(bytes, m_length);
        s_shownPieces -= static_cast<int>(std::count(m_calls.begin(), m_calls.end(), s_callsBeforeTouching));
    }

    void CountCalls(size_t piece, size_t calls)
    {
        uint8_t before = piece < m_calls.size() ? m_calls[piece].load() : s_callsBeforeTouching;
        const auto after = static_cast<uint8_t>(std::min<size_t>(before + calls, s_callsBeforeTouching));
        const bool getsShown = after == s_callsBeforeTouching;
        if (after == before || (getsShown && s_shownPieces >= s_mostPieces))
            return;
        if (m_calls[piece].compare_exchange_strong(before, after) && getsShown)
            ++s_shownPieces;
    }
    [[nodiscard]] bool IsShown(size_t piece) const
    {
        return piece < m_calls.size() && m_calls[piece].load(std::memory_order_relaxed) == s_callsBeforeTouching;
    }

    char* const bytes;
    std::atomic<bool> isBroken = false;

private:
    size_t m_length;
    std::vector<std::atomic<uint8_t>> m_calls; // for each piece
};

void FileView::Show(const File* file, size_t length)
{
    m_mapping.reset();
    m_file = file;
    m_length = length;
    m_questions = 0;
}

void FileView::Open()
{
    if (m_mapping || !m_file)
        return;
    m_mapping = Mapping::Of(*m_file, m_length);
    if (!m_mapping)
        m_file = nullptr;
}

bool FileView::Covers(uint64_t offset, size_t length)
{
    if (!m_mapping && m_file && ++m_questions > s_questionsBeforeMapping)
        Open();
    return m_mapping && offset + length <= m_length && !m_mapping->isBroken.load(std::memory_order_relaxed);
}

// `copy` may be left at any point, so it owns nothing.
template<typename Copy>
bool FileView::Guarded(Copy&& copy)
{
    sigjmp_buf failed;
    if (sigsetjmp(failed, 0) != 0) {
        t_copying = nullptr;
        m_mapping->isBroken = true;
        return false;
    }
    t_copying = &failed;
    // Others rely on the order of what is read and written here.
    std::atomic_thread_fence(std::memory_order_acq_rel);
    copy();
    std::atomic_thread_fence(std::memory_order_acq_rel);
    t_copying = nullptr;
    return true;
}

bool FileView::Read(uint64_t offset, void* to, size_t length)
{
    return Covers(offset, length) && Guarded([&] { CopyBytes(to, m_mapping->bytes + offset, length); });
}

bool FileView::Read(uint64_t offset, char* to, size_t rows, size_t rowLength, std::span<const Stripe> stripes)
{
    return Covers(offset, rows * rowLength) && Guarded([&] {
        const char* from = m_mapping->bytes + offset;
        for (const Stripe stripe : stripes)
            for (size_t at = stripe.offset; at < rows * rowLength; at += rowLength)
                CopyBytes(to + at, from + at, stripe.length);
    });
}

void FileView::Expect(uint64_t offset, size_t length) const
{
    constexpr size_t cacheLine = 64;
    if (m_mapping && offset + length <= m_length)
        for (size_t at = 0; at < length; at += cacheLine)
            __builtin_prefetch(m_mapping->bytes + offset + at);
}

void FileView::NoteReading(uint64_t offset, size_t length)
{
    if (!Covers(offset, length))
        return;
    for (const uint64_t end = offset + length; offset < end;) {
        const size_t piece = offset / s_pieceSize;
        const uint64_t next = std::min(end, (piece + 1) * s_pieceSize);
        m_mapping->CountCalls(piece, 1 + (next - offset) / s_bytesWorthCall);
        offset = next;
    }
}

bool FileView::IsReadOften(uint64_t offset, size_t length) const
{
    if (!m_mapping)
        return false;
    for (size_t piece = offset / s_pieceSize; piece * s_pieceSize < offset + length; ++piece)
        if (!m_mapping->IsShown(piece))
            return false;
    return true;
}

bool FileView::Write(uint64_t offset, const void* from, size_t length)
{
    if (!Covers(offset, length))
        return false;
    m_uses.resize(s_watchedPages);
    const auto page = static_cast<uint32_t>(offset / s_pageSize);
    PageUse& use = m_uses[page % s_watchedPages];
    if (use.page != page)
        use = {page, 0};
    if (use.writes < s_writesBeforeTouching) {
        if (++use.writes < s_writesBeforeTouching)
            return false;
        if (++m_touchedPages % s_mostTouchedPages == 0)
            madvise(m_mapping->bytes, m_length, MADV_DONTNEED); // the file keeps what they hold
    }
    m_file->CheckWriteStop(offset, length);
    return Guarded([&] { CopyBytes(m_mapping->bytes + offset, from, length); });
}

} // namespace xbase::Private
