#include "Common/PImage/ToneCurveFile.h"

#include "Common/Platform/CFileReplacement.h"

#include <array>
#include <cerrno>

namespace orv {

Result<> WriteToneCurveFile(const CDIB& from, const CDIB& to, const QString& path, const Progress& progress)
{
    if (from.GetBitCount() != 24 || to.GetBitCount() != 24 || from.GetSize() != to.GetSize())
        return Failure("a tone curve needs two pictures of 24 bits and one size", EINVAL);

    const auto brightness
        = [](const uint8_t* pixel) { return size_t(11 * pixel[0] + 59 * pixel[1] + 30 * pixel[2]) / 100; };
    std::array<uint64_t, 256> sums{}, counts{};
    for (int y = 0; y < from.GetHeight(); ++y) {
        const uint8_t *before = from.GetScanLine(y), *after = to.GetScanLine(y);
        for (int x = 0; x < from.GetWidth(); ++x, before += 3, after += 3) {
            sums[brightness(before)] += brightness(after);
            ++counts[brightness(before)];
        }
        if (progress && !progress(y, from.GetHeight()))
            return Failure("stopped", ECANCELED);
    }

    QByteArray lines;
    uint64_t level = 0;
    for (size_t i = 0; i < 255; ++i) {
        level = counts[i] > 0 ? sums[i] / counts[i] : level;
        lines += QByteArray::number(qulonglong(level)) + '\n';
    }
    CFileReplacement file(path);
    if (auto opened = file.Open(); !opened)
        return opened;
    const Result<> written = file.Write(lines);
    return written ? file.Commit() : written;
}

} // namespace orv
