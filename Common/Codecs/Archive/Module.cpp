// AM_Zip: archives, for the programs to show as folders.
#define ORV_PLUGIN_BUILD
#include "Common/Codecs/Module.h"

#include "Common/Codecs/Archive/CArchive.h"
#include "Common/Codecs/Guarded.h"

#include <dlfcn.h>

#include <filesystem>

namespace orv {

namespace {

constexpr auto& Safely = Private::Guarded<ORV_E_DAMAGED, std::function<int()>>;

struct OpenArchive {
    orv_input input;
    std::unique_ptr<CArchive> archive;
};

CArchive& ArchiveOf(void* archive)
{
    return *static_cast<OpenArchive*>(archive)->archive;
}

// In the module beside this one.
int OpenStream(const orv_input& input, std::unique_ptr<CArchive>& archive)
{
    static const auto s_open = [] {
        Dl_info self{};
        dladdr(reinterpret_cast<const void*>(&OpenStream), &self);
        const auto path = std::filesystem::path(self.dli_fname).replace_filename("ArchiveStreams.so");
        void* const library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
        if (!library)
            std::fprintf(stderr, "%s\n", dlerror());
        return library ? reinterpret_cast<decltype(&OpenStream)>(dlsym(library, "orv_open_stream")) : nullptr;
    }();
    return s_open ? s_open(input, archive) : int(ORV_E_MISSING);
}

// By content: a name promises nothing.
int Open(const orv_input* in, void** archive)
{
    return Safely([&] {
        auto opened = std::make_unique<OpenArchive>(OpenArchive{*in, {}});
        int result = OpenZip(opened->input, opened->archive);
        if (result == ORV_E_FORMAT || result == ORV_E_DAMAGED) // also a ZIP file that lost its end
            result = OpenStream(opened->input, opened->archive);
        if (result == ORV_OK)
            *archive = opened.release();
        return result;
    });
}

int List(void* archive, int (*each)(void* ctx, const orv_member* member), void* ctx, uint32_t* flags,
    const orv_progress* progress)
{
    return Safely([&] {
        return ArchiveOf(archive).List(
            [&](const orv_member& member) { return each(ctx, &member) != 0; }, *flags, *progress);
    });
}

int Extract(void* archive, uint32_t member, const char* password, const orv_output* to, const orv_progress* progress)
{
    return Safely([&] { return ArchiveOf(archive).Extract(member, password, *to, *progress); });
}

int ExtractAll(void* archive, const uint64_t* offsets, const orv_output* to, const orv_progress* progress)
{
    return Safely([&] { return ArchiveOf(archive).ExtractAll(offsets, *to, *progress); });
}

int Rewrite(void* archive, const orv_change* changes, uint32_t count, const char* password, const orv_output* to,
    const orv_progress* progress)
{
    return Safely([&] {
        const orv_input* const old = archive ? &static_cast<OpenArchive*>(archive)->input : nullptr;
        return RewriteZip(old, {changes, count}, password, *to, *progress);
    });
}

void Close(void* archive)
{
    delete static_cast<OpenArchive*>(archive);
}

constexpr orv_format Formats[] = {
    {0, ORV_CODE('Z', 'I', 'P', 0), "ZIP", "ZIP archive", "zip\0", -1, 0, 0},
    {0, ORV_CODE('7', 'Z', 0, 0), "7z", "7-Zip archive", "7z\0", -1, 0, 0},
    {0, ORV_CODE('R', 'A', 'R', 0), "RAR", "RAR archive", "rar\0", -1, 0, 0},
    {0, ORV_CODE('T', 'A', 'R', 0), "TAR", "Tape archive", "tar\0tgz\0tbz2\0txz\0tzst\0", -1, 0, 0},
    {0, ORV_CODE('L', 'H', 'A', 0), "LHA", "LHA archive", "lha\0lzh\0", -1, 0, 0},
    {0, ORV_CODE('C', 'A', 'B', 0), "CAB", "Cabinet", "cab\0", -1, 0, 0},
};

} // namespace

} // namespace orv

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host*)
{
    using namespace orv;
    static const orv_module module = DescribeModule(ORV_ARCHIVE, "Archives");
    static const orv_archive table{
        sizeof(orv_archive), std::size(Formats), Formats, Open, List, Extract, ExtractAll, Rewrite, Close};
    if (api != ORV_API)
        return nullptr;
    return kind == 0 ? static_cast<const void*>(&module) : kind == ORV_ARCHIVE ? &table : nullptr;
}
