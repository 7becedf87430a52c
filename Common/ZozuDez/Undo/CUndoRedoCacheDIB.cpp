#include "Common/ZozuDez/Undo/CUndoRedoCacheDIB.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/DIBExchange.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Masks.h"
#include "Common/Platform/Files.h"
#include "Common/Threads/ReleaseLater.h"

#include <QHashFunctions>

#include <atomic>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// The file keeps no colour table.
bool CanBeWritten(PixelFormat format)
{
    return format == FormatBGR24 || format == FormatBGRA32 || format == FormatRGBA64 || format == FormatGray8
        || format == FormatGray16;
}

uint64_t CheckSum(const CDIB& pixels)
{
    const size_t rowBytes = size_t(pixels.GetWidth()) * size_t(pixels.GetBytesPerPixel());
    size_t sum = size_t(pixels.GetWidth());
    for (int y = 0; y < pixels.GetHeight(); ++y)
        sum = qHashBits(pixels.GetScanLine(y), rowBytes, sum | 1);
    return sum;
}

bool WriteFile(const CDIBPtr& pixels, const QString& path)
{
    const auto file = OpenFile(path, QIODevice::WriteOnly);
    if (file && WriteDIB(pixels, **file) && (*file)->flush())
        return true;
    (void)DeleteFile(path);
    return false;
}

} // namespace

CUndoRedoCacheDIB::CUndoRedoCacheDIB(CDIBPtr pixels)
    : m_byteSize(pixels->GetImageBytes())
    , m_header(pixels->GetHeader())
    , m_flags(pixels->GetFlags())
    , m_pixels(std::move(pixels))
{
}

CUndoRedoCacheDIB::~CUndoRedoCacheDIB()
{
    // While a file is on its way to the disk, deleting it can take a second. What stays goes with the session's folder.
    if (m_stored && !m_stored->path.isEmpty())
        ReleaseLater({nullptr, [path = m_stored->path](void*) { (void)DeleteFile(path); }});
}

bool CUndoRedoCacheDIB::IsInMemory() const
{
    const std::lock_guard guard(m_lock);
    return bool(m_pixels);
}

Result<CDIBPtr> CUndoRedoCacheDIB::Get()
{
    std::unique_lock guard(m_lock);
    if (m_pixels)
        return m_pixels;
    const Stored stored = *m_stored;
    guard.unlock();

    Result<CDIBPtr> pixels = Load(stored);
    if (pixels) {
        (*pixels)->SetResolution(m_header.xPelsPerMeter, m_header.yPelsPerMeter);
        (*pixels)->AddFlags(m_flags);
        guard.lock();
        m_pixels = *pixels;
    }
    return pixels;
}

Result<CDIBPtr> CUndoRedoCacheDIB::Load(const Stored& stored) const
{
    if (stored.grey >= 0) {
        const CDIBPtr mask = CDIBFactory::GetInstance()->GetGrayDIB(m_header.width, m_header.height);
        const auto grey = uint8_t(stored.grey);
        if (mask && IP_Fill(mask, {grey, grey, grey}))
            return mask;
        return Failure("no memory for a mask");
    }
    const auto file = OpenFile(stored.path);
    if (!file)
        return tl::unexpected(file.error());
    const CDIBPtr pixels = ReadDIB(**file);
    if (!pixels || pixels->GetHeight() != m_header.height || CheckSum(*pixels) != stored.checkSum)
        return Failure("an undo file is damaged, or there is no memory for it");
    return pixels;
}

void CUndoRedoCacheDIB::WriteToDisk(const QString& folder)
{
    std::unique_lock guard(m_lock);
    const CDIBPtr pixels = m_pixels; // the last handle goes after the lock
    std::optional<Stored> stored = m_stored;
    guard.unlock();
    if (!pixels || folder.isEmpty() || !CanBeWritten(pixels->GetPixelFormat()))
        return;

    // Who cleans the user's cache meanwhile mustn't make us drop the only copy.
    if (!stored || (stored->grey < 0 && !FileExists(stored->path))) {
        stored = Stored{.grey = pixels->GetPixelFormat() == FormatGray8 ? IP_GetUniformGrayValue(pixels) : -1};
        if (stored->grey < 0) {
            static std::atomic<uint64_t> s_count;
            stored->path = folder + u"/Orv%1.tmp"_s.arg(++s_count);
            stored->checkSum = CheckSum(*pixels);
            if (!CreateFolders(folder) || !WriteFile(pixels, stored->path))
                return;
        }
    }
    guard.lock();
    m_stored = stored;
    m_pixels = {};
    guard.unlock();
}

CacheDIBPtr KeepPixels(CDIBPtr pixels)
{
    return pixels ? std::make_shared<CUndoRedoCacheDIB>(std::move(pixels)) : nullptr;
}

Result<CDIBPtr> GetKeptPixels(const CacheDIBPtr& kept)
{
    return kept ? kept->Get() : Result<CDIBPtr>(CDIBPtr());
}

} // namespace orv
