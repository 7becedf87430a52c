#include "Common/ZozuDez/Filters/Host/CPSFilterTask.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/FileName.h"
#include "Common/PlugIns/HelperProcess.h"
#include "Common/ZozuDez/Filters/Host/FilterJob.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/mman.h>
#include <unistd.h>

namespace orv {

namespace {

constexpr int LookEveryMs = 30;

// The memory that is shared with the helper.
class CJobMemory {
public:
    explicit CJobMemory(QSize picture)
    {
        const auto roundUp = [](int side) {
            return (uint32_t(side) + FilterJob::SideStep - 1) / FilterJob::SideStep * FilterJob::SideStep;
        };
        const FilterJob job{roundUp(picture.width()), roundUp(picture.height()), {}};
        m_size = sizeof(FilterJob) + 2 * job.PictureBytes();
        m_file = CPassedFile(memfd_create("orv-filter", MFD_CLOEXEC));
        if (!m_file || ftruncate(m_file.Get(), off_t(m_size)) != 0)
            return;
        if (void* memory = mmap(nullptr, m_size, PROT_READ | PROT_WRITE, MAP_SHARED, m_file.Get(), 0);
            memory != MAP_FAILED)
            m_job = new (memory) FilterJob(job);
    }
    ~CJobMemory()
    {
        if (m_job)
            munmap(m_job, m_size);
    }
    CJobMemory(const CJobMemory&) = delete;
    CJobMemory& operator=(const CJobMemory&) = delete;

    explicit operator bool() const { return m_job; }
    [[nodiscard]] int GetFile() const { return m_file.Get(); }
    [[nodiscard]] FilterJob& Job() { return *m_job; }

    [[nodiscard]] uint8_t* SourceRow(int y)
    {
        return reinterpret_cast<uint8_t*>(m_job + 1) + size_t(y) * m_job->width * 4;
    }
    [[nodiscard]] uint8_t* ResultRow(int y) { return SourceRow(y) + m_job->PictureBytes(); }

private:
    CPassedFile m_file;
    size_t m_size = 0;
    FilterJob* m_job = nullptr;
};

// What the sides are longer than the picture repeats its edge.
void Fill(CJobMemory& memory, const QImage& picture)
{
    const int width = int(memory.Job().width), height = int(memory.Job().height);
    for (int y = 0; y < height; ++y) {
        uint8_t* const row = memory.SourceRow(y);
        std::memcpy(row, picture.constScanLine(std::min(y, picture.height() - 1)), size_t(picture.width()) * 4);
        for (int x = picture.width(); x < width; ++x)
            std::memcpy(row + x * 4, row + (picture.width() - 1) * 4, 4);
    }
}

// Some of these filters leave the transparency empty.
bool MakesAlpha(CJobMemory& memory, QSize size)
{
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x)
            if (memory.ResultRow(y)[x * 4 + 3])
                return true;
    return false;
}

// The filters know 8 bits. A picture of 16 gets their change, so that it stays as smooth as it was.
QImage TakeResult(CJobMemory& memory, QImage picture)
{
    constexpr int Step = 257; // from 8 to 16 bits
    const int channels = MakesAlpha(memory, picture.size()) ? 4 : 3;
    const bool isDeep = picture.format() == QImage::Format_RGBA64;
    for (int y = 0; y < picture.height(); ++y) {
        const uint8_t *const before = memory.SourceRow(y), *const after = memory.ResultRow(y);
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
    CJobMemory memory(picture.size());
    if (!memory)
        return {};
    Fill(memory, picture.convertToFormat(QImage::Format_RGBA8888));
    std::copy_n(m_numbers.begin(), std::min(m_numbers.size(), FilterJob::MostNumbers), memory.Job().numbers);

    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        return {};
    const CPassedFile answer(ends[0]);
    const pid_t helper = [&] {
        const CPassedFile theirs(ends[1]);
        return StartHelper("orv-filter", {{theirs.Get(), FilterJob::Answer}, {memory.GetFile(), FilterJob::Memory}},
            ToFileBytes(m_path).c_str(), HelperErrors::AreDropped);
    }();
    if (helper == 0)
        return {};
    for (pollfd event{answer.Get(), POLLIN, 0}; poll(&event, 1, LookEveryMs) <= 0;)
        if (progress && !progress(0, 1)) {
            KillHelper(helper);
            return {};
        }
    char said = 0;
    const bool isDone = read(answer.Get(), &said, 1) == 1 && said == FilterJob::Done;
    BuryHelper(helper);
    if (!isDone) {
        qWarning("the filter %s has failed", qPrintable(m_path));
        return {};
    }
    picture = picture.convertToFormat(isDeep ? QImage::Format_RGBA64 : QImage::Format_RGBA8888);
    return IP_ConvertPixelFormat(FromQImage(TakeResult(memory, std::move(picture))), source->GetPixelFormat());
}

} // namespace orv
