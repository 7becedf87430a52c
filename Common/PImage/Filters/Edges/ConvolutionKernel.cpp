#include "Common/PImage/Filters/Edges/ConvolutionKernel.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QStringList>

namespace orv {

namespace {

struct KnownKernel {
    int nameId, size;
    std::array<int8_t, 49> cells;
    int factor = 1, bias = 0;
};

constexpr KnownKernel Filled(int nameId, int size, int8_t around, int8_t centre, int factor = 1)
{
    KnownKernel kernel{nameId, size, {}, factor};
    std::fill_n(kernel.cells.begin(), size * size, around);
    kernel.cells[size_t(size * size / 2)] = centre;
    return kernel;
}

// Presets and actions hold the places in this table.
// clang-format off
constexpr std::array<KnownKernel, ConvolutionKernel::KnownCount> s_known{{
    Filled(8102, 3, 1, 1), Filled(8103, 5, 1, 1), Filled(8101, 7, 1, 1), Filled(8104, 3, -1, 8),
    {8105, 3, {-1, -1, -1, 2, 2, 2, -1, -1, -1}},
    {8106, 3, {-1, 2, -1, -1, 2, -1, -1, 2, -1}},
    {8107, 3, {2, -1, -1, -1, 2, -1, -1, -1, 2}},
    {8108, 3, {-1, -1, 2, -1, 2, -1, 2, -1, -1}},
    {8109, 3, {-1, -2, -1, 0, 0, 0, 1, 2, 1}},
    {8110, 3, {-1, 0, 1, -2, 0, 2, -1, 0, 1}},
    {8111, 3, {1, 0, -1, 2, 0, -2, 1, 0, -1}},
    {8112, 3, {1, 2, 1, 0, 0, 0, -1, -2, -1}},
    {8113, 3, {-1, -2, 1, 0, -1, 2, 1, 0, 0}},
    {8114, 3, {0, 1, 2, -1, 0, 1, -2, -1, 0}},
    {8115, 3, {-2, -1, 0, -1, 0, 1, 0, 1, 2}},
    {8116, 3, {2, 1, 0, 1, 0, -1, 0, -1, -2}},
    {8117, 3, {0, -1, 0, -1, 4, -1, 0, -1, 0}},
    Filled(8118, 5, -1, 24),
    {8119, 3, {1, 2, 1, 2, 4, 2, 1, 2, 1}},
    {8121, 5, {1, 1, 1, 1, 1, 1, 4, 4, 4, 1, 1, 4, 12, 4, 1, 1, 4, 4, 4, 1, 1, 1, 1, 1, 1}},
    Filled(8122, 3, -1, 9),
    {8123, 5, {0, -1, -1, -1, 0, -1, 2, -4, 2, -1, -1, -4, 13, -4, -1, -1, 2, -4, 2, -1, 0, -1, -1, -1, 0}},
    {8120, 3, {1, 2, 1, 2, 4, 2, 1, 2, 1}},
    {8124, 5, {2, 7, 12, 7, 2, 7, 31, 52, 31, 7, 15, 52, 127, 52, 15, 7, 31, 52, 31, 7, 2, 7, 12, 7, 2}},
    {8125, 7, {1, 1, 2, 2, 2, 1, 1, 1, 2, 2, 4, 2, 2, 1, 2, 2, 4, 8, 4, 2, 2, 2, 4, 8, 16, 8, 4, 2,
               2, 2, 4, 8, 4, 2, 2, 1, 2, 2, 4, 2, 2, 1, 1, 1, 2, 2, 2, 1, 1}},
    Filled(8126, 3, 1, -7),
    {8127, 7, {1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 0, 0, -13, 0, 0, 0,
               1, 0, 0, 0, 0, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1}},
    {8128, 7, {1, 1, 1, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 1, 1, 0, 0, 0, 0, 0, 1, 1, 0, 0, -23, 0, 0, 1,
               1, 0, 0, 0, 0, 0, 1, 1, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1, 1, 1}},
    {8129, 5, {1, 1, 1, 1, 1, 1, -3, -3, -3, 1, 1, -3, 10, -3, 1, 1, -3, -3, -3, 1, 1, 1, 1, 1, 1}},
    {8130, 5, {1, 0, -1, 0, 1, 0, 0, 1, 0, 0, -1, 1, 1, 1, -1, 0, 0, 1, 0, 0, 1, 0, -1, 0, 1}},
    {8131, 3, {-1, 0, 1, -1, 0, 1, -1, 0, 1}, 1, 128},
    Filled(8132, 3, 1, 1, 30),
    {8133, 3, {-1, 0, 0, 0, 0, 0, 0, 0, -1}},
    {8842, 3, {1, 0, -1, 1, 0, -1, 1, 0, -1}},
    {8843, 3, {-1, -1, -1, 0, 0, 0, 1, 1, 1}},
}};
// clang-format on

bool IsKnown(int id)
{
    return id >= 0 && id < ConvolutionKernel::KnownCount;
}

} // namespace

ConvolutionKernel::ConvolutionKernel(Known known)
{
    GetConvolutionKernel(*this, known);
}

QString ConvolutionKernel::Name() const
{
    return name.isEmpty() && IsKnown(id) ? Str(s_known[size_t(id)].nameId) : name;
}

void ConvolutionKernel::Clamp()
{
    size = std::clamp(size, 1, 7) | 1;
    for (int& cell : matrix)
        cell = std::clamp(cell, -9999, 9999);
    factor = std::clamp(factor, -99999, 99999);
    bias = std::clamp(bias, -9999, 9999);
}

bool ConvolutionKernel::operator==(const ConvolutionKernel& other) const
{
    return std::ranges::equal(Cells(), other.Cells()) && factor == other.factor && bias == other.bias && id == other.id;
}

bool GetConvolutionKernel(ConvolutionKernel& kernel, int id)
{
    if (!IsKnown(id))
        return false;
    const KnownKernel& known = s_known[size_t(id)];
    kernel.name.clear();
    std::ranges::copy(known.cells, kernel.matrix.begin());
    kernel.size = known.size;
    kernel.factor = known.factor;
    kernel.bias = known.bias;
    kernel.id = id;
    return true;
}

QString ConvolutionKernelToText(const ConvolutionKernel& kernel)
{
    QStringList words{kernel.Name().replace(u',', u' '), QString::number(kernel.size)};
    for (const int cell : kernel.Cells())
        words << QString::number(cell);
    return (words << QString::number(kernel.factor) << QString::number(kernel.bias)).join(u',');
}

bool ConvolutionKernelFromText(const QString& text, ConvolutionKernel& kernel)
{
    ConvolutionKernel read;
    read.id = kernel.id;
    read.name = text.section(u',', 0, 0).left(259);
    const QStringList numbers = text.section(u',', 1).split(u',', Qt::SkipEmptyParts);
    read.size = numbers.value(0).toInt();
    const auto count = qsizetype(read.Cells().size());
    if (count == 0 || numbers.size() < count + 3)
        return false;
    for (qsizetype i = 0; i < count; ++i)
        read.matrix[size_t(i)] = numbers[i + 1].toInt();
    read.factor = numbers[count + 1].toInt();
    read.bias = numbers[count + 2].toInt();
    read.Clamp();
    kernel = read;
    return true;
}

} // namespace orv
