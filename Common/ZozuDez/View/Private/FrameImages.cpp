#include "Common/ZozuDez/View/Private/FrameImages.h"

#include "Common/PImage/CDIB.h"

#include <deque>
#include <mutex>

namespace orv {

namespace {

constexpr size_t Megabyte = 1 << 20, MostSpare = 3;

struct Memory {
    size_t bytes = 0;
    std::unique_ptr<uint8_t, void (*)(uint8_t*)> pixels{CDIB::AllocatePixels(bytes), CDIB::FreePixels};
};

std::mutex s_lock; // guards the one below
std::deque<std::unique_ptr<Memory>> s_spare;

std::unique_ptr<Memory> Take(size_t bytes)
{
    const std::lock_guard guard(s_lock);
    const auto fits = std::ranges::find_if(
        s_spare, [&](const auto& one) { return one->bytes >= bytes && one->bytes <= 2 * bytes; });
    if (fits == s_spare.end())
        return std::make_unique<Memory>(Memory{(bytes + Megabyte - 1) / Megabyte * Megabyte});
    std::unique_ptr<Memory> memory = std::move(*fits);
    s_spare.erase(fits);
    return memory;
}

void GiveBack(void* memory)
{
    const std::lock_guard guard(s_lock);
    s_spare.emplace_back(static_cast<Memory*>(memory));
    if (s_spare.size() > MostSpare)
        s_spare.pop_front();
}

} // namespace

QImage MakeFrameImage(QSize size)
{
    constexpr QImage::Format Format = QImage::Format_ARGB32_Premultiplied;
    const size_t bytes = size.isEmpty() ? 0 : size_t(size.width()) * size_t(size.height()) * 4;
    if (bytes < Megabyte)
        return {size, Format};
    std::unique_ptr<Memory> memory = Take(bytes);
    uint8_t* const pixels = memory->pixels.get();
    return pixels ? QImage(pixels, size.width(), size.height(), Format, GiveBack, memory.release()) : QImage();
}

void ReleaseSpareFrameImages()
{
    const std::lock_guard guard(s_lock);
    s_spare.clear();
}

} // namespace orv
