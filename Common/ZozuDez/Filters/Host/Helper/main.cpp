// orv-filter: runs filters of other makers in a process of its own, so that one that crashes or hangs takes nothing
// along. They are modules of the interface frei0r.
//
//   orv-filter --scan=FOLDER   tells what is in it and below, a line for each filter and for each of its values
//   orv-filter FILE             runs this filter once; see FilterJob.h
#include "Common/PlugIns/HelperLimits.h"
#include "Common/ZozuDez/Filters/Host/FilterJob.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <frei0r.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>
#include <filesystem>
#include <string>
#include <vector>

namespace {

constexpr unsigned LongestLookSeconds = 5;
constexpr unsigned SampleSide = 64;

class CModule {
public:
    explicit CModule(const char* path)
        : m_module(dlopen(path, RTLD_NOW | RTLD_LOCAL))
    {
        const auto find = [this](auto& function, const char* name) {
            function = m_module ? reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(m_module, name))
                                : nullptr;
            return function != nullptr;
        };
        m_isUsable = find(init, "f0r_init") && find(getInfo, "f0r_get_plugin_info")
            && find(getValueInfo, "f0r_get_param_info") && find(construct, "f0r_construct")
            && find(setValue, "f0r_set_param_value") && find(getValue, "f0r_get_param_value")
            && find(update, "f0r_update") && init() != 0;
        if (m_isUsable)
            getInfo(&info);
        m_isUsable = m_isUsable && info.plugin_type == F0R_PLUGIN_TYPE_FILTER && info.name && info.num_params >= 0;
    }
    explicit operator bool() const { return m_isUsable; }

    [[nodiscard]] f0r_param_info_t GetValueInfo(int index) const
    {
        f0r_param_info_t value{};
        getValueInfo(&value, index);
        return value;
    }

    decltype(&f0r_init) init;
    decltype(&f0r_get_plugin_info) getInfo;
    decltype(&f0r_get_param_info) getValueInfo;
    decltype(&f0r_construct) construct;
    decltype(&f0r_set_param_value) setValue;
    decltype(&f0r_get_param_value) getValue;
    decltype(&f0r_update) update;
    f0r_plugin_info_t info{};

private:
    void* m_module;
    bool m_isUsable = false;
};

// ---- What there is

void Add(std::string& line, std::string text)
{
    std::ranges::replace_if(
        text, [](char letter) { return uint8_t(letter) < ' '; }, ' ');
    line += '\t' + text;
}

void Add(std::string& line, const char* text)
{
    Add(line, std::string(text ? text : ""));
}

void Add(std::string& line, double number)
{
    std::array<char, 40> digits{};
    line += '\t' + std::string(digits.data(), std::to_chars(digits.begin(), digits.end(), number).ptr);
}

std::string Describe(const std::filesystem::path& path)
{
    const CModule module(path.c_str());
    if (!module)
        return {};
    std::string text = "filter";
    Add(text, path.string());
    Add(text, module.info.name);
    Add(text, module.info.explanation);
    text += '\n';
    const f0r_instance_t instance = module.construct(SampleSide, SampleSide);
    for (int i = 0; instance && i < module.info.num_params; ++i) {
        const f0r_param_info_t value = module.GetValueInfo(i);
        text += "value";
        Add(text, value.name);
        Add(text, value.explanation);
        Add(text, double(value.type));
        const auto kind = FilterValueKind(value.type);
        if (kind == FilterValueKind::Colour) {
            f0r_param_color_t colour{};
            module.getValue(instance, &colour, i);
            for (const double part : {colour.r, colour.g, colour.b})
                Add(text, part);
        } else if (kind == FilterValueKind::Place) {
            f0r_param_position_t place{};
            module.getValue(instance, &place, i);
            Add(text, place.x);
            Add(text, place.y);
        } else if (kind < FilterValueKind::Text) {
            double number = 0;
            module.getValue(instance, &number, i);
            Add(text, number);
        }
        text += '\n';
    }
    return instance ? text : std::string();
}

int Scan(const char* folder)
{
    std::error_code error;
    std::vector<std::filesystem::path> paths;
    for (std::filesystem::recursive_directory_iterator each(folder, error), end; !error && each != end;
         each.increment(error))
        if (each->path().extension() == ".so")
            paths.push_back(each->path());
    std::ranges::sort(paths);
    for (const std::filesystem::path& path : paths) {
        const pid_t child = fork();
        if (child == 0) {
            alarm(LongestLookSeconds);
            const std::string text = Describe(path);
            for (size_t sent = 0; sent < text.size();) {
                const ssize_t count = write(FilterJob::Answer, text.data() + sent, text.size() - sent);
                if (count <= 0)
                    break;
                sent += size_t(count);
            }
            _exit(0); // what the module does at its end could hang
        }
        if (child > 0)
            waitpid(child, nullptr, 0);
    }
    return 0;
}

// ---- A run

void SetValues(const CModule& module, f0r_instance_t instance, const FilterJob& job)
{
    const double* number = job.numbers;
    const double* const end = std::end(job.numbers);
    for (int i = 0; i < module.info.num_params; ++i) {
        const auto kind = FilterValueKind(module.GetValueInfo(i).type);
        const size_t count = CountNumbers(kind);
        if (kind > FilterValueKind::Text || number + count > end)
            return;
        if (kind == FilterValueKind::Colour) {
            f0r_param_color_t colour{float(number[0]), float(number[1]), float(number[2])};
            module.setValue(instance, &colour, i);
        } else if (kind == FilterValueKind::Place) {
            f0r_param_position_t place{number[0], number[1]};
            module.setValue(instance, &place, i);
        } else if (kind != FilterValueKind::Text) {
            double value = *number;
            module.setValue(instance, &value, i);
        }
        number += count;
    }
}

void SwapRedAndBlue(uint32_t* pixels, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        pixels[i] = (pixels[i] & 0xFF00FF00) | (pixels[i] >> 16 & 0xFF) | (pixels[i] & 0xFF) << 16;
}

int Run(const char* path)
{
    struct stat file { };
    if (fstat(FilterJob::Memory, &file) != 0 || size_t(file.st_size) < sizeof(FilterJob))
        return 1;
    void* const memory = mmap(nullptr, size_t(file.st_size), PROT_READ | PROT_WRITE, MAP_SHARED, FilterJob::Memory, 0);
    close(FilterJob::Memory);
    if (memory == MAP_FAILED)
        return 1;
    const FilterJob& job = *static_cast<const FilterJob*>(memory);
    const size_t bytes = job.PictureBytes();
    const CModule module(path);
    if (!module || size_t(file.st_size) < sizeof(FilterJob) + 2 * bytes)
        return 1;
    const f0r_instance_t instance = module.construct(job.width, job.height);
    if (!instance)
        return 1;
    SetValues(module, instance, job);
    auto* const source = reinterpret_cast<uint32_t*>(static_cast<std::byte*>(memory) + sizeof(FilterJob));
    uint32_t* const result = source + bytes / 4;
    const bool isBlueFirst = module.info.color_model == F0R_COLOR_MODEL_BGRA8888;
    if (isBlueFirst)
        SwapRedAndBlue(source, bytes / 4);
    module.update(instance, 0, source, result);
    if (isBlueFirst) {
        SwapRedAndBlue(source, bytes / 4);
        SwapRedAndBlue(result, bytes / 4);
    }
    return write(FilterJob::Answer, &FilterJob::Done, 1) == 1 ? 0 : 1;
}

} // namespace

int main(int count, char** arguments)
{
    if (count < 2)
        return 1;
    orv::LimitHelper();
    prctl(PR_SET_PDEATHSIG, SIGKILL); // a filter that hangs hears nothing else
    constexpr std::string_view ScanWord = "--scan=";
    const std::string_view first = arguments[1];
    const int result = first.starts_with(ScanWord) ? Scan(arguments[1] + ScanWord.size()) : Run(arguments[1]);
    _exit(result);
}
