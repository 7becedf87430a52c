#include "Common/PImage/DIBExchange.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"

#include <QIODevice>

#include <cstring>

namespace orv {

namespace {

constexpr int MaxSide = 262'000;

// Little-endian, followed by the rows, the bottom one first.
struct SavedHeader {
    int32_t width, height, bits, rowBytes;
    uint32_t compression;
};
static_assert(sizeof(SavedHeader) == 20);

bool IsSize(int64_t width, int64_t height)
{
    return width > 0 && height > 0 && width <= MaxSide && height <= MaxSide;
}

} // namespace

QByteArray PackDIB(const CDIBPtr& dib)
{
    const CDIBPtr plain = dib && dib->GetBitCount() > 8 ? IP_ConvertPixelFormat(dib, FormatBGR24) : dib;
    if (plain.IsEmpty())
        return {};
    BitmapHeader header = plain->GetHeader();
    header.compression = 0;
    header.imageBytes = uint32_t(plain->GetPackedImageBytes());
    const qsizetype colours = qsizetype(plain->GetColorCount()) * 4;
    QByteArray bytes(qsizetype(sizeof header) + colours + qsizetype(plain->GetPackedImageBytes()), Qt::Uninitialized);
    std::memcpy(bytes.data(), &header, sizeof header);
    if (colours)
        std::memcpy(bytes.data() + sizeof header, plain->GetColorTable(), size_t(colours));
    plain->CopyPackedPixelsTo(reinterpret_cast<uint8_t*>(bytes.data()) + sizeof header + colours);
    return bytes;
}

CDIBPtr UnpackDIB(QByteArrayView bytes)
{
    BitmapHeader header;
    if (bytes.size() < qsizetype(sizeof header))
        return {};
    std::memcpy(&header, bytes.data(), sizeof header);
    const int bits = header.bitCount;
    const bool isTopDown = header.height < 0;
    const int64_t height = std::abs(int64_t(header.height));
    const bool isKnown = bits == 1 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32;
    if (!isKnown || header.compression != 0 || header.size < sizeof header || !IsSize(header.width, height))
        return {};
    const uint64_t colours = bits > 8 ? 0 : header.colorsUsed ? std::min(header.colorsUsed, 256U) : 1U << bits;
    const uint64_t start = header.size + colours * 4;
    const size_t stride = CDIB::GetPackedStride(header.width, bits);
    if (start + uint64_t(stride) * uint64_t(height) > uint64_t(bytes.size()))
        return {};

    std::vector<ColorQuad> table;
    table.resize(size_t(colours));
    if (colours)
        std::memcpy(table.data(), bytes.data() + header.size, size_t(colours) * 4);
    const CDIBPtr dib = CDIBFactory::GetInstance()->GetDIB(
        header.width, int(height), bits, int(colours), colours ? table.data() : nullptr);
    if (dib.IsEmpty())
        return {};
    dib->SetResolution(header.xPelsPerMeter, header.yPelsPerMeter);
    for (int y = 0; y < dib->GetHeight(); ++y)
        std::memcpy(dib->GetScanLine(isTopDown ? dib->GetHeight() - 1 - y : y),
            bytes.data() + start + uint64_t(y) * stride, stride);
    return dib;
}

bool WriteDIB(const CDIBPtr& dib, QIODevice& to)
{
    if (dib.IsEmpty() || dib->GetBitCount() < 8)
        return false;
    const auto rowBytes = qint64(dib->GetStride());
    const SavedHeader header{
        dib->GetWidth(), dib->GetHeight(), dib->GetBitCount(), int32_t(rowBytes), dib->GetHeader().compression};
    if (to.write(reinterpret_cast<const char*>(&header), sizeof header) != sizeof header)
        return false;
    for (int y = 0; y < dib->GetHeight(); ++y)
        if (to.write(reinterpret_cast<const char*>(dib->GetScanLine(y)), rowBytes) != rowBytes)
            return false;
    return true;
}

CDIBPtr ReadDIB(QIODevice& from)
{
    SavedHeader header{};
    if (from.read(reinterpret_cast<char*>(&header), sizeof header) != sizeof header)
        return {};
    const bool isKnown
        = header.bits == 8 || header.bits == 16 || header.bits == 24 || header.bits == 32 || header.bits == 64;
    if (!isKnown || !IsSize(header.width, header.height) || header.rowBytes <= 0
        || header.rowBytes < int64_t(header.width) * header.bits / 8
        || (!from.isSequential() && from.bytesAvailable() < int64_t(header.rowBytes) * header.height))
        return {};
    const CDIBPtr dib = CDIBFactory::GetInstance()->GetDIB(
        header.width, header.height, header.bits, 0, nullptr, nullptr, header.compression == CompressionGray16);
    if (dib.IsEmpty())
        return {};
    QByteArray row;
    for (int y = 0; y < header.height; ++y) {
        row = from.read(header.rowBytes);
        if (row.size() != header.rowBytes)
            return {};
        std::memcpy(dib->GetScanLine(y), row.constData(), std::min(dib->GetStride(), size_t(row.size())));
    }
    return dib;
}

} // namespace orv
