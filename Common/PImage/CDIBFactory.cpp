#include "Common/PImage/CDIBFactory.h"

#include "Common/PImage/MemoryProbe.h"

#include <cstring>
#include <fstream>
#include <new>

namespace orv {

namespace {

constexpr uint64_t LargeBlock = 64 << 20;

uint64_t ReadNumber(const char* path, uint64_t fallback)
{
    std::ifstream file(path);
    uint64_t value;
    return file >> value ? value : fallback;
}

// Linux hands out memory that it doesn't have and kills the program when it is used.
uint64_t AvailableMemory()
{
    uint64_t available = ~uint64_t(0);
    std::ifstream file("/proc/meminfo");
    for (std::string line; std::getline(file, line);)
        if (line.starts_with("MemAvailable:"))
            available = std::stoull(line.substr(13)) * 1024;

    const uint64_t limit = ReadNumber("/sys/fs/cgroup/memory.max", ~uint64_t(0));
    const uint64_t used = ReadNumber("/sys/fs/cgroup/memory.current", 0);
    return std::min(available, limit > used ? limit - used : 0);
}

} // namespace

bool ProbeMemoryAvailability(uint64_t blockSizeInBytes, int blockCount)
{
    return blockCount > 0 && blockSizeInBytes <= AvailableMemory() / uint64_t(blockCount);
}

CDIBFactory* CDIBFactory::GetInstance()
{
    static auto* const factory = new CDIBFactory; // outlives the handles in other static objects
    return factory;
}

std::vector<CDIBPtr> CDIBFactory::BuffersAt(const uint8_t* pixels)
{
    std::vector<CDIBPtr> found; // filled under the lock, but released by the caller, who doesn't hold it
    const std::lock_guard guard(m_lock);
    for (auto [entry, end] = m_registry.equal_range(pixels); entry != end; ++entry) {
        // A buffer whose count has reached 0 is about to be freed by another thread: never revive it.
        int references = entry->second->m_references;
        while (references > 0 && !entry->second->m_references.compare_exchange_weak(references, references + 1)) { }
        if (references > 0)
            found.emplace_back().m_buffer = entry->second;
    }
    return found;
}

CDIBPtr CDIBFactory::FindDIB(const uint8_t* pixels)
{
    const auto living = BuffersAt(pixels);
    return living.empty() ? CDIBPtr() : living.front();
}

CDIBPtr CDIBFactory::GetDIB(int width, int height, int bitCount, int colorCount, const ColorQuad* colors,
    uint8_t* pixels, bool gray, uint32_t flags)
{
    const size_t stride = bitCount == 32 ? CDIB::GetStride32(width) : CDIB::GetPackedStride(width, bitCount);
    const size_t bytes = stride * size_t(std::abs(height));
    if (pixels) {
        const auto living = BuffersAt(pixels);
        for (const CDIBPtr& buffer : living)
            if (buffer->GetSize() == QSize(width, height) && buffer->GetBitCount() == bitCount)
                return buffer;
        for (const CDIBPtr& buffer : living)
            if (buffer->GetImageBytes() >= bytes)
                return GetDIBView(width, height, bitCount, colorCount, colors, gray, buffer, 0);
        if (!living.empty())
            return {}; // more than that memory holds
    }

    try {
        if (!pixels && bytes >= LargeBlock && bytes > AvailableMemory())
            throw std::bad_alloc();
        return Register(CDIBPtr(new CDIB(width, height, bitCount, colorCount, colors, pixels, gray, flags)));
    } catch (const std::bad_alloc&) {
        m_allocationFailed = true;
        qWarning("DIB allocation failed (%d x %d x %d BPP - %zu KB)", width, height, bitCount, bytes / 1024);
        DumpReport();
        return {};
    }
}

CDIBPtr CDIBFactory::GetGrayDIB(int width, int height, uint8_t* pixels)
{
    return GetDIB(width, height, 8, 0, nullptr, pixels);
}

CDIBPtr CDIBFactory::GetDIBView(int width, int height, int bitCount, int colorCount, const ColorQuad* colors, bool gray,
    const CDIBPtr& parent, size_t byteOffset)
{
    return Register(CDIBPtr(new CDIB(width, height, bitCount, colorCount, colors, gray, parent, byteOffset)));
}

CDIBPtr CDIBFactory::GetSimilarDIB(const CDIB& source, int width, int height)
{
    CDIBPtr result = GetDIB(width, height, source.GetBitCount(), source.GetColorCount(), source.GetColorTable(),
        nullptr, source.GetPixelFormat() == FormatGray16, source.GetFlags());
    if (result)
        result->SetResolution(source.GetHeader().xPelsPerMeter, source.GetHeader().yPelsPerMeter);
    return result;
}

CDIBPtr CDIBFactory::Clone(const CDIBPtr& source)
{
    if (source.IsEmpty())
        return {};
    CDIBPtr result = GetSimilarDIB(*source, source->GetWidth(), source->GetHeight());
    if (result)
        std::memcpy(result->GetBits(), source->GetBits(), source->GetImageBytes());
    return result;
}

CDIBPtr CDIBFactory::Register(CDIBPtr buffer)
{
    const std::lock_guard guard(m_lock);
    m_registry.emplace(buffer->GetBits(), buffer.Get());
    buffer->m_registered = true;
    return buffer;
}

void CDIBFactory::Forget(CDIB* buffer)
{
    const std::lock_guard guard(m_lock);
    for (auto [entry, end] = m_registry.equal_range(buffer->GetBits()); entry != end; ++entry)
        if (entry->second == buffer) {
            m_registry.erase(entry);
            return;
        }
}

void CDIBFactory::DumpReport() const
{
    const std::lock_guard guard(m_lock);
    int count = 0;
    size_t bytes = 0;
    const uint8_t* counted = nullptr; // all memory below is in the sums
    for (const auto& [pixels, buffer] : m_registry) {
        const uint8_t* end = pixels + buffer->GetImageBytes();
        count += pixels >= counted;
        bytes += size_t(std::max(end, counted) - std::max(pixels, counted));
        counted = std::max(end, counted);
    }
    qInfo("Total: %d DIBs, %.1f MB", count, double(bytes) / (1 << 20));
}

} // namespace orv
