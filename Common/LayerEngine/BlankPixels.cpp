#include "Common/LayerEngine/BlankPixels.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Fill.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cstring>

namespace orv {

namespace {

struct Blanks {
    std::mutex lock; // guards the list
    std::vector<std::pair<CDIBPtr, Blank>> list;

    void ReleaseUnused()
    {
        std::erase_if(list, [](const auto& entry) { return !CDIBFactory::IsShared(entry.first); });
    }
};

Blanks& TheBlanks()
{
    static auto* blanks = new Blanks; // outlives the layers that are left at the program's end
    return *blanks;
}

// Pages that are handed back read as zeros, and take no memory until they are written to.
void Clear(CDIB& dib)
{
    const auto page = size_t(sysconf(_SC_PAGESIZE));
    size_t handedBack = reinterpret_cast<uintptr_t>(dib.GetBits()) % page == 0 ? dib.GetImageBytes() / page * page : 0;
    if (handedBack > 0 && madvise(dib.GetBits(), handedBack, MADV_DONTNEED) != 0)
        handedBack = 0;
    std::memset(dib.GetBits() + handedBack, 0, dib.GetImageBytes() - handedBack);
}

} // namespace

CDIBPtr MakeClearPixels(QSize size, PixelFormat format)
{
    const int bits = format == FormatBGR24 ? 24
        : format == FormatBGRA32           ? 32
        : format == FormatRGBA64           ? 64
                                           : format & 31;
    if (size.isEmpty() || bits == 0 || format == FormatRGB555)
        return {};
    CDIBPtr dib = CDIBFactory::GetInstance()->GetDIB(
        size.width(), size.height(), bits, 0, nullptr, nullptr, format == FormatGray16);
    if (dib)
        Clear(*dib);
    return dib;
}

CDIBPtr GetBlankPixels(QSize size, PixelFormat format, Blank kind)
{
    Blanks& blanks = TheBlanks();
    const std::lock_guard guard(blanks.lock);
    for (const auto& [dib, itsKind] : blanks.list)
        if (itsKind == kind && dib->GetSize() == size && dib->GetPixelFormat() == format)
            return dib;
    blanks.ReleaseUnused();
    CDIBPtr dib = MakeClearPixels(size, format);
    if (!dib)
        return {};
    if (kind == Blank::White)
        std::memset(dib->GetBits(), 0xFF, dib->GetImageBytes());
    blanks.list.emplace_back(dib, kind);
    return dib;
}

std::optional<Blank> WhichBlank(const CDIBPtr& pixels)
{
    Blanks& blanks = TheBlanks();
    const std::lock_guard guard(blanks.lock);
    for (const auto& [dib, kind] : blanks.list)
        if (dib == pixels)
            return kind;
    return {};
}

void ReleaseUnusedBlankPixels()
{
    const std::lock_guard guard(TheBlanks().lock);
    TheBlanks().ReleaseUnused();
}

CDIBPtr CopyPart(const CDIBPtr& source, const QRect& part)
{
    if (!source || part.isEmpty())
        return {};
    CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(*source, part.width(), part.height());
    if (result && !source->GetRect().contains(part))
        Clear(*result);
    return IP_CopyRect(source, part, result, {}) ? result : CDIBPtr();
}

} // namespace orv
