#include "Common/XBase/Private/FileView.h"

#include "Common/XBase/Private/Layout.h"

#include <sys/mman.h>

#include <atomic>
#include <csetjmp>
#include <csignal>

namespace xbase::Private {

namespace {

constexpr size_t s_pageSize = 4096;
constexpr int s_questionsBeforeMapping = 32; // most tables are opened and hardly used
constexpr size_t s_watchedPages = 509;
constexpr uint32_t s_writesBeforeTouching = 4;
constexpr int s_mostTouchedPages = 1024; // they count as memory of the program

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

} // namespace

void FileView::Show(const File* file, size_t length)
{
    Close();
    m_file = file;
    m_length = length;
    m_questions = 0;
}

void FileView::Close()
{
    if (m_bytes)
        munmap(m_bytes, m_length);
    m_bytes = nullptr;
    m_file = nullptr;
}

bool FileView::Covers(uint64_t offset, size_t length)
{
    if (!m_file || offset + length > m_length)
        return false;
    if (!m_bytes && ++m_questions > s_questionsBeforeMapping) {
        m_bytes = CatchBusErrors() ? m_file->Map(m_length) : nullptr;
        if (!m_bytes)
            Close();
    }
    return m_bytes != nullptr;
}

bool FileView::Copy(void* to, const void* from, size_t length)
{
    sigjmp_buf failed;
    if (sigsetjmp(failed, 0) != 0) {
        t_copying = nullptr;
        Close();
        return false;
    }
    t_copying = &failed;
    // Others rely on the order of what is read and written here.
    std::atomic_thread_fence(std::memory_order_acq_rel);
    if (length == sizeof(uint32_t))
        Store(to, Load<uint32_t>(from));
    else if (length == sizeof(uint64_t))
        Store(to, Load<uint64_t>(from));
    else
        std::memcpy(to, from, length);
    std::atomic_thread_fence(std::memory_order_acq_rel);
    t_copying = nullptr;
    return true;
}

bool FileView::Read(uint64_t offset, void* to, size_t length)
{
    return Covers(offset, length) && Copy(to, m_bytes + offset, length);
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
            madvise(m_bytes, m_length, MADV_DONTNEED); // the file keeps what they hold
    }
    m_file->CheckWriteStop(offset, length);
    return Copy(m_bytes + offset, from, length);
}

} // namespace xbase::Private
