// CModules: the loaded plug-in modules of this process.
#pragma once

#include "Common/Codecs/orv_archive.h"

#include <map>
#include <mutex>
#include <string>

namespace orv {

struct CodecModule {
    const orv_module* info = nullptr; // null: not usable
    const orv_decoder* decoder = nullptr;
    const orv_encoder* encoder = nullptr;
    const orv_makernotes* makerNotes = nullptr;
    const orv_archive* archive = nullptr;
};

// Limits that modules keep; the defaults are those of the program.
struct CodecLimits {
    uint64_t memory = 0; // 0: a quarter of the machine's
    uint64_t pixels = 1'000'000'000;
};

class CModules {
public:
    explicit CModules(const CodecLimits& limits = {});

    // By the path of its file; loaded on first use, then kept. Any thread may call it.
    const CodecModule& Load(const std::string& path);

    [[nodiscard]] uint64_t MemoryLimit() const { return m_host.memory_limit; }
    [[nodiscard]] uint64_t PixelLimit() const { return m_host.pixel_limit; }

private:
    orv_host m_host{};
    std::mutex m_lock; // guards the modules
    std::map<std::string, CodecModule> m_modules;
};

} // namespace orv
