// ColorLUT: a table that gives each point of a lattice of colours a new colour, and its files (".cube", ".3dl").
#pragma once

#include "Common/Base/Result.h"
#include "Common/Threads/Parallel.h"

#include <QSize>
#include <QString>

#include <vector>

namespace orv {

struct ColorLUT {
    static constexpr int s_largestSize = 256;

    int size = 0;              // points along each axis
    std::vector<float> values; // red, green, blue of each point, about 0 to 1; the blue index runs fastest
    QString title;

    [[nodiscard]] static ColorLUT Identity(int size);
    [[nodiscard]] size_t IndexOf(int red, int green, int blue) const
    {
        return ((size_t(red) * size + green) * size + blue) * 3;
    }
    [[nodiscard]] bool IsValid() const
    {
        return size >= 2 && size <= s_largestSize && values.size() == IndexOf(size, 0, 0);
    }
    bool operator==(const ColorLUT&) const = default;
};

// Error::code of all that follows.
enum LUTStatus : int { LUTFileFailed = 1, LUTBadFormat = 2, LUTUnknownExtension = 3, LUTCancelled = 4 };

[[nodiscard]] Result<ColorLUT> ReadLUTFile(const QString& path, const Progress& progress = {}); // by its extension
[[nodiscard]] Result<ColorLUT> ReadCubeLUT(const QString& path, const Progress& progress = {});
[[nodiscard]] Result<ColorLUT> Read3dlLUT(const QString& path, const Progress& progress = {});

// A file that is there is replaced whole or not at all. The note goes into its first line.
Result<> WriteCubeLUT(const QString& path, const ColorLUT& table, const QString& note, const Progress& progress = {});
Result<> Write3dlLUT(const QString& path, const ColorLUT& table, const QString& note, const Progress& progress = {});

// Columns and rows in which the slices of a lattice lie side by side in one picture.
[[nodiscard]] QSize ComputeLUTTileGrid(int slices);

} // namespace orv
