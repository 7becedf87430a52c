// A camera as small as one can be: a folder, named by the environment, plays it.
#define ORV_PLUGIN_BUILD
#include "Common/Codecs/orv_camera.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

namespace fs = std::filesystem;

const char* Place()
{
    const char* const place = std::getenv("EXAMPLE_CAMERA");
    return place && fs::is_directory(place) ? place : nullptr;
}

fs::path In(void* camera, const char* folder, const char* name = "")
{
    return *static_cast<fs::path*>(camera) / fs::path(folder).relative_path() / name;
}

int Find(int (*each)(void*, const char*, const char*), void* ctx)
{
    if (Place())
        each(ctx, "example", "Example camera");
    return ORV_OK;
}

int Open(const char* /*port*/, void** camera)
{
    if (!Place())
        return ORV_E_MISSING;
    *camera = new fs::path(Place());
    return ORV_OK;
}

int List(void* camera, const char* folder, int (*each)(void*, const orv_camera_item*), void* ctx)
{
    std::error_code error;
    for (const auto& entry : fs::directory_iterator(In(camera, folder), error)) {
        const std::string name = entry.path().filename();
        const bool isFolder = entry.is_directory(error);
        const orv_camera_item item{sizeof item, isFolder ? uint32_t(ORV_CI_FOLDER) : 0, name.c_str(),
            isFolder ? 0 : uint64_t(entry.file_size(error)), 1'700'000'000};
        if (!each(ctx, &item))
            return ORV_E_CANCELLED;
    }
    return error ? int(ORV_E_MISSING) : int(ORV_OK);
}

int64_t Read(void* camera, const char* folder, const char* name, uint64_t offset, void* to, uint64_t count)
{
    std::ifstream file(In(camera, folder, name), std::ios::binary);
    if (!file.seekg(std::streamoff(offset)))
        return ORV_E_MISSING;
    file.read(static_cast<char*>(to), std::streamsize(count));
    return file.gcount();
}

int Remove(void* camera, const char* folder, const char* name)
{
    std::error_code error;
    return fs::remove(In(camera, folder, name), error) ? ORV_OK : ORV_E_FAIL;
}

const orv_camera s_table{
    sizeof s_table, 0, Find, Open, [](void* camera) { delete static_cast<fs::path*>(camera); }, List, Read, Remove};
const orv_module s_module{sizeof s_module, ORV_API, ORV_CAMERA, 0, {1, 0, 0, 0}, "Example camera", "MirellDesk", ""};

} // namespace

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host* /*host*/)
{
    return api != ORV_API    ? nullptr
        : kind == 0          ? static_cast<const void*>(&s_module)
        : kind == ORV_CAMERA ? &s_table
                             : nullptr;
}
