#include "Common/ZozuDez/Filters/Host/CPSFilterTask.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/FileName.h"
#include "Common/ZozuDez/Filters/Host/CFilterHelper.h"
#include "Common/ZozuDez/Filters/Host/FilterJob.h"

#include <sys/mman.h>
#include <unistd.h>

namespace orv {

namespace {

// The memory that is shared with the helper. The filter may write anywhere in it: nothing there is believed afterwards
// but the result's colours.
class CJobMemory {
public:
    CJobMemory(QSize picture, const std::vector<double>& numbers)
    {
        const auto roundUp = [](int side) {
            return (uint32_t(side) + FilterJob::SideStep - 1) / FilterJob::SideStep * FilterJob::SideStep;
        };
        FilterJob job{roundUp(picture.width()), roundUp(picture.height()), {}};
        std::copy_n(numbers.begin(), std::min(numbers.size(), FilterJob::MostNumbers), job.numbers);
        m_padded = QSize(int(job.width), int(job.height));
        m_pictureBytes = job.PictureBytes();
        m_size = sizeof(FilterJob) + 2 * m_pictureBytes;
        m_file = CPassedFile(memfd_create("orv-filter", MFD_CLOEXEC));
        if (!m_file || ftruncate(m_file.Get(), off_t(m_size)) != 0)
            return;
        if (void* memory = mmap(nullptr, m_size, PROT_READ | PROT_WRITE, MAP_SHARED, m_file.Get(), 0);
            memory != MAP_FAILED)
            m_memory = new (memory) FilterJob(job);
    }
    ~CJobMemory()
    {
        if (m_memory)
            munmap(m_memory, m_size);
    }
    CJobMemory(const CJobMemory&) = delete;
    CJobMemory& operator=(const CJobMemory&) = delete;

    explicit operator bool() const { return m_memory; }
    [[nodiscard]] int GetFile() const { return m_file.Get(); }
    [[nodiscard]] QSize GetPaddedSize() const { return m_padded; }

    [[nodiscard]] uint8_t* SourceRow(int y) const
    {
        return reinterpret_cast<uint8_t*>(m_memory + 1) + size_t(y) * size_t(m_padded.width()) * 4;
    }
    [[nodiscard]] const uint8_t* ResultRow(int y) const { return SourceRow(y) + m_pictureBytes; }

private:
    CPassedFile m_file;
    QSize m_padded;
    size_t m_pictureBytes = 0, m_size = 0;
    FilterJob* m_memory = nullptr;
};

// What the sides are longer than the picture repeats its edge.
void Fill(const CJobMemory& memory, const QImage& picture)
{
    const auto [width, height] = memory.GetPaddedSize();
    for (int y = 0; y < height; ++y) {
        uint8_t* const row = memory.SourceRow(y);
        std::memcpy(row, picture.constScanLine(std::min(y, picture.height() - 1)), size_t(picture.width()) * 4);
        for (int x = picture.width(); x < width; ++x)
            std::memcpy(row + x * 4, row + (picture.width() - 1) * 4, 4);
    }
}

// Some of these filters leave the transparency empty.
bool MakesAlpha(const CJobMemory& memory, QSize size)
{
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x)
            if (memory.ResultRow(y)[x * 4 + 3])
                return true;
    return false;
}

// The filters know 8 bits. A picture of 16 gets their change, so that it stays as smooth as it was.
QImage TakeResult(const CJobMemory& memory, const QImage& given, QImage picture)
{
    constexpr int Step = 257; // from 8 to 16 bits
    const int channels = MakesAlpha(memory, picture.size()) ? 4 : 3;
    const bool isDeep = picture.format() == QImage::Format_RGBA64;
    for (int y = 0; y < picture.height(); ++y) {
        const uint8_t *const before = given.constScanLine(y), *const after = memory.ResultRow(y);
        uint8_t* const row = picture.scanLine(y);
        for (int x = 0; x < picture.width() * 4; x += 4)
            for (int i = x; i < x + channels; ++i)
                if (isDeep) {
                    auto& value = reinterpret_cast<uint16_t*>(row)[i];
                    value = uint16_t(std::clamp(value + (after[i] - before[i]) * Step, 0, 65535));
                } else {
                    row[i] = after[i];
                }
    }
    return picture;
}

} // namespace

CDIBPtr CPSFilterTask::Run(const CDIBPtr& source, const Progress& progress) const
{
    QImage picture = ToQImage(source);
    if (picture.isNull())
        return {};
    const bool isDeep = picture.depth() == 64 || picture.format() == QImage::Format_Grayscale16;
    const CJobMemory memory(picture.size(), m_numbers);
    const QImage given = picture.convertToFormat(QImage::Format_RGBA8888);
    if (!memory || given.isNull())
        return {};
    Fill(memory, given);
    CFilterHelper helper(ToFileBytes(m_path), memory.GetFile());
    const std::optional<QByteArray> said = helper.Read(1, progress);
    if (!said)
        return {};
    if (*said != QByteArray(1, FilterJob::Done)) {
        qWarning("the filter %s has failed", qPrintable(m_path));
        return {};
    }
    picture = picture.convertToFormat(isDeep ? QImage::Format_RGBA64 : QImage::Format_RGBA8888);
    return IP_ConvertPixelFormat(FromQImage(TakeResult(memory, given, std::move(picture))), source->GetPixelFormat());
}

} // namespace orv
