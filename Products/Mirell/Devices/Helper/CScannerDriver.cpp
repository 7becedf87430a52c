#include "Products/Mirell/Devices/Helper/CScannerDriver.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <functional>
#include <thread>

using namespace orv;
using namespace std::chrono_literals;

namespace {

int Explain(SANE_Status status)
{
    switch (status) {
    case SANE_STATUS_GOOD:
        return 0;
    case SANE_STATUS_CANCELLED:
        return ECANCELED;
    case SANE_STATUS_DEVICE_BUSY:
        return DeviceIsTaken;
    case SANE_STATUS_INVAL:
        return EINVAL;
    case SANE_STATUS_JAMMED:
        return ScannerIsJammed;
    case SANE_STATUS_NO_DOCS:
        return ScannerIsEmpty;
    case SANE_STATUS_COVER_OPEN:
        return ScannerIsOpen;
    case SANE_STATUS_ACCESS_DENIED:
        return EACCES;
    case SANE_STATUS_NO_MEM:
        return ENOMEM;
    default:
        return EIO;
    }
}

const char* TextOf(SANE_String_Const text)
{
    return text ? text : "";
}

bool WriteAll(int file, const uint8_t* bytes, size_t count)
{
    while (count > 0) {
        const ssize_t written = write(file, bytes, count);
        if (written <= 0)
            return false;
        bytes += written;
        count -= size_t(written);
    }
    return true;
}

ScannerValueKind KindOf(SANE_Value_Type type)
{
    switch (type) {
    case SANE_TYPE_BOOL:
        return ScannerValueKind::Switch;
    case SANE_TYPE_INT:
        return ScannerValueKind::Whole;
    case SANE_TYPE_FIXED:
        return ScannerValueKind::Fraction;
    case SANE_TYPE_STRING:
        return ScannerValueKind::Text;
    case SANE_TYPE_BUTTON:
        return ScannerValueKind::Button;
    default:
        return ScannerValueKind::Group;
    }
}

double ToNumber(SANE_Value_Type type, SANE_Word word)
{
    return type == SANE_TYPE_FIXED ? SANE_UNFIX(word) : word;
}

SANE_Word ToWord(SANE_Value_Type type, double number)
{
    constexpr double Most = 2147483647.0;
    return SANE_Word(std::clamp(type == SANE_TYPE_FIXED ? number * (1 << SANE_FIXED_SCALE_SHIFT) : number, -Most, Most)
        + (number < 0 ? -0.5 : 0.5));
}

constexpr uint64_t LargestPage = 16ULL << 30;

} // namespace

CScannerDriver::~CScannerDriver()
{
    if (m_scanner) {
        EndScan();
        sane_close(m_scanner);
        sane_exit();
    }
}

int CScannerDriver::Find(CPacket& answer)
{
    const SANE_Device** devices = nullptr;
    SANE_Status status = sane_init(nullptr, nullptr);
    if (status == SANE_STATUS_GOOD)
        status = sane_get_devices(&devices, SANE_FALSE);
    if (status != SANE_STATUS_GOOD)
        return Explain(status);
    CPacket scanners;
    uint32_t count = 0;
    for (; devices && devices[count]; ++count) {
        const SANE_Device& device = *devices[count];
        scanners.PutText(device.name).PutText(TextOf(device.vendor)).PutText(TextOf(device.model));
        scanners.PutText(TextOf(device.type));
    }
    answer.Put(count).PutRest(scanners.GetRest());
    return 0;
}

int CScannerDriver::Open(CPacket& question, CPacket& answer)
{
    SANE_Status status = sane_init(nullptr, nullptr);
    if (status == SANE_STATUS_GOOD)
        status = sane_open(question.GetText().c_str(), &m_scanner);
    if (status != SANE_STATUS_GOOD)
        return status == SANE_STATUS_INVAL ? ENODEV : Explain(status);
    return GetOptions(answer);
}

// ---- options

int CScannerDriver::GetOptions(CPacket& answer)
{
    SANE_Word total = 0;
    if (const SANE_Status status = sane_control_option(m_scanner, 0, SANE_ACTION_GET_VALUE, &total, nullptr))
        return Explain(status);
    CPacket options;
    uint32_t count = 0;
    for (SANE_Int i = 1; i < total; ++i) {
        const SANE_Option_Descriptor* const from = sane_get_option_descriptor(m_scanner, i);
        if (!from)
            continue;
        ScannerOption option{.index = uint32_t(i),
            .kind = KindOf(from->type),
            .unit = uint32_t(from->unit),
            .isActive = SANE_OPTION_IS_ACTIVE(from->cap),
            .isSettable = SANE_OPTION_IS_SETTABLE(from->cap),
            .isAdvanced = (from->cap & SANE_CAP_ADVANCED) != 0,
            .count = 1};
        std::string text;
        const bool hasValue = from->type != SANE_TYPE_BUTTON && from->type != SANE_TYPE_GROUP;
        if (hasValue && from->type != SANE_TYPE_STRING)
            option.count = uint32_t(from->size) / sizeof(SANE_Word);
        if (hasValue && option.isActive && from->size > 0) {
            std::vector<SANE_Word> value(size_t(from->size) / sizeof(SANE_Word) + 2); // whole words, and a last zero
            if (sane_control_option(m_scanner, i, SANE_ACTION_GET_VALUE, value.data(), nullptr) == SANE_STATUS_GOOD) {
                if (from->type == SANE_TYPE_STRING)
                    text = reinterpret_cast<const char*>(value.data());
                else
                    option.value = ToNumber(from->type, value[0]);
            }
        }
        if (from->constraint_type == SANE_CONSTRAINT_RANGE && from->constraint.range) {
            option.hasRange = 1;
            option.minimum = ToNumber(from->type, from->constraint.range->min);
            option.maximum = ToNumber(from->type, from->constraint.range->max);
            option.step = ToNumber(from->type, from->constraint.range->quant);
        }
        options.Put(option).PutText(TextOf(from->name)).PutText(TextOf(from->title)).PutText(TextOf(from->desc));
        options.PutText(text);
        if (from->constraint_type == SANE_CONSTRAINT_STRING_LIST) {
            uint32_t choices = 0;
            while (from->constraint.string_list[choices])
                ++choices;
            options.Put(choices);
            for (uint32_t n = 0; n < choices; ++n)
                options.PutText(from->constraint.string_list[n]);
        } else if (from->constraint_type == SANE_CONSTRAINT_WORD_LIST) {
            const auto choices = uint32_t(std::max(from->constraint.word_list[0], 0));
            options.Put(choices);
            for (uint32_t n = 1; n <= choices; ++n)
                options.Put(ToNumber(from->type, from->constraint.word_list[n]));
        } else {
            options.Put(uint32_t(0));
        }
        ++count;
    }
    answer.Put(count).PutRest(options.GetRest());
    return 0;
}

int CScannerDriver::SetOption(CPacket& question, CPacket& answer)
{
    const auto index = SANE_Int(question.Get<uint32_t>());
    const auto kind = question.Get<ScannerValueKind>();
    const SANE_Option_Descriptor* const option = sane_get_option_descriptor(m_scanner, index);
    if (!option || KindOf(option->type) != kind)
        return EINVAL;
    std::vector<SANE_Word> value(size_t(std::max(option->size, 0)) / sizeof(SANE_Word) + 2);
    if (kind == ScannerValueKind::Text) {
        const std::string text = question.GetText();
        std::memcpy(value.data(), text.data(), std::min(text.size(), size_t(std::max(option->size - 1, 0))));
    } else if (kind != ScannerValueKind::Button) {
        value[0] = ToWord(option->type, question.Get<double>());
    }
    SANE_Int info = 0;
    const SANE_Status status = sane_control_option(m_scanner, index, SANE_ACTION_SET_VALUE, value.data(), &info);
    answer.Put(uint32_t(info != 0));
    return Explain(status);
}

const SANE_Option_Descriptor* CScannerDriver::FindOption(std::string_view name, SANE_Int& index) const
{
    for (index = 1;; ++index) {
        const SANE_Option_Descriptor* const option = sane_get_option_descriptor(m_scanner, index);
        if (!option || (option->name && name == option->name && SANE_OPTION_IS_ACTIVE(option->cap)))
            return option;
    }
}

double CScannerDriver::GetResolution() const
{
    SANE_Int index = 0;
    const SANE_Option_Descriptor* const option = FindOption("resolution", index);
    SANE_Word value = 0;
    if (!option || option->size != sizeof value
        || sane_control_option(m_scanner, index, SANE_ACTION_GET_VALUE, &value, nullptr) != SANE_STATUS_GOOD)
        return 0;
    return ToNumber(option->type, value);
}

bool CScannerDriver::IsFeeder() const
{
    SANE_Int index = 0;
    const SANE_Option_Descriptor* const option = FindOption("source", index);
    if (!option || option->type != SANE_TYPE_STRING || option->size <= 0)
        return false;
    std::string source(size_t(option->size) + 1, '\0');
    if (sane_control_option(m_scanner, index, SANE_ACTION_GET_VALUE, source.data(), nullptr) != SANE_STATUS_GOOD)
        return false;
    return strcasestr(source.c_str(), "feeder") || strcasestr(source.c_str(), "adf")
        || strcasestr(source.c_str(), "duplex");
}

// ---- pages

int CScannerDriver::EndScan()
{
    if (std::exchange(m_hasBegun, false))
        sane_cancel(m_scanner);
    return 0;
}

int CScannerDriver::Start()
{
    const SANE_Status status = sane_start(m_scanner);
    m_hasBegun |= status == SANE_STATUS_GOOD;
    return Explain(status);
}

// Until the driver says that the frame has ended: some don't know before how long it gets.
int CScannerDriver::ReadFrame(const SANE_Parameters& frame, const std::function<bool(const Rows&)>& take)
{
    const auto total = uint64_t(std::max(frame.lines, 0)) * uint64_t(frame.bytes_per_line);
    Rows block;
    for (uint64_t done = 0;;) {
        block.resize(1 << 18);
        SANE_Int count = 0;
        const SANE_Status status = sane_read(m_scanner, block.data(), SANE_Int(block.size()), &count);
        if (status == SANE_STATUS_EOF)
            return 0;
        if (status != SANE_STATUS_GOOD)
            return Explain(status);
        block.resize(size_t(std::clamp(count, 0, SANE_Int(block.size()))));
        done += block.size();
        if (!m_talk.GoOn(done, total))
            return ECANCELED;
        if (done > LargestPage)
            return EFBIG;
        if (!take(block))
            return ENOSPC;
    }
}

int CScannerDriver::ReadInOnePass(SANE_Parameters frame, int target, ScannedPage& page)
{
    page.channels = frame.format == SANE_FRAME_RGB ? 3 : 1;
    const bool isSpread = frame.depth == 1 && page.channels == 3; // a byte of each colour has eight pixels: we want
                                                                  // pixels of three bytes
    page.bits = isSpread ? 8 : uint32_t(frame.depth);
    page.bytesPerRow = isSpread ? page.width * 3 : uint32_t(frame.bytes_per_line);
    uint64_t written = 0;
    Rows row, left;
    const int result = ReadFrame(frame, [&](const Rows& block) {
        if (!isSpread) {
            written += block.size();
            return WriteAll(target, block.data(), block.size());
        }
        left.insert(left.end(), block.begin(), block.end());
        size_t at = 0;
        for (; left.size() - at >= size_t(frame.bytes_per_line); at += size_t(frame.bytes_per_line)) {
            row.assign(page.bytesPerRow, 0);
            for (uint32_t x = 0; x < page.width; ++x)
                for (uint32_t colour = 0; colour < 3; ++colour)
                    if (left[at + size_t(x / 8) * 3 + colour] & (0x80 >> (x % 8)))
                        row[x * 3 + colour] = 255;
            written += row.size();
            if (!WriteAll(target, row.data(), row.size()))
                return false;
        }
        left.erase(left.begin(), left.begin() + ptrdiff_t(at));
        return true;
    });
    page.height = uint32_t(written / std::max(page.bytesPerRow, 1U));
    return result;
}

// Older scanners see one colour at a time.
int CScannerDriver::ReadInThreePasses(SANE_Parameters frame, int target, ScannedPage& page)
{
    Rows colours[3];
    const size_t bytes = frame.depth == 16 ? 2 : 1;
    for (int pass = 0;; ++pass) {
        Rows& colour = colours[std::clamp(int(frame.format) - int(SANE_FRAME_RED), 0, 2)];
        colour.clear();
        const int result = ReadFrame(frame, [&](const Rows& block) {
            colour.insert(colour.end(), block.begin(), block.end());
            return true;
        });
        if (result != 0)
            return result;
        if (frame.last_frame || pass == 2)
            break;
        if (const int started = Start())
            return started;
        if (const SANE_Status status = sane_get_parameters(m_scanner, &frame))
            return Explain(status);
    }
    page.channels = 3;
    page.bits = uint32_t(bytes) * 8;
    page.bytesPerRow = uint32_t(page.width * 3 * bytes);
    const auto stride = size_t(frame.bytes_per_line);
    page.height
        = uint32_t(std::min({colours[0].size(), colours[1].size(), colours[2].size()}) / std::max<size_t>(stride, 1));
    Rows row(page.bytesPerRow);
    for (uint32_t y = 0; y < page.height; ++y) {
        for (uint32_t x = 0; x < page.width; ++x)
            for (size_t colour = 0; colour < 3; ++colour) {
                const uint8_t* const from = &colours[colour][y * stride];
                uint8_t* const to = &row[(size_t(x) * 3 + colour) * bytes];
                if (frame.depth == 1)
                    *to = from[x / 8] & (0x80 >> (x % 8)) ? 255 : 0;
                else
                    std::memcpy(to, from + x * bytes, bytes);
            }
        if (!WriteAll(target, row.data(), row.size()))
            return ENOSPC;
    }
    return 0;
}

int CScannerDriver::Scan(CPacket& question, CPacket& answer)
{
    // Many drivers kill the thread that reads, and wait for ever when it was still reserving its memory.
    constexpr auto UntilItReads = 100ms;
    if (question.files.empty())
        return EINVAL;
    const int target = question.files.front().Get();
    if (const double resolution = GetResolution(); resolution > 0) // between the pages of a feeder some don't tell it
        m_resolution = resolution;
    if (const int started = Start())
        return started;
    SANE_Parameters frame{};
    if (const SANE_Status status = sane_get_parameters(m_scanner, &frame)) {
        EndScan();
        return Explain(status);
    }
    ScannedPage page{.width = uint32_t(std::max(frame.pixels_per_line, 0)), .resolution = m_resolution};
    const bool isUsual = page.width > 0 && frame.bytes_per_line > 0
        && (frame.depth == 1 || frame.depth == 8 || frame.depth == 16) && frame.format <= SANE_FRAME_BLUE;
    const int result = !isUsual                                             ? ENOTSUP
        : frame.format == SANE_FRAME_GRAY || frame.format == SANE_FRAME_RGB ? ReadInOnePass(frame, target, page)
                                                                            : ReadInThreePasses(frame, target, page);
    page.mayHaveMore = result == 0 && IsFeeder();
    if (result != 0)
        std::this_thread::sleep_for(UntilItReads);
    if (!page.mayHaveMore)
        EndScan();
    answer.Put(page);
    return result;
}
