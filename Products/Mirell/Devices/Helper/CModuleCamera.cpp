#include "Products/Mirell/Devices/Helper/CModuleCamera.h"

#include <dlfcn.h>
#include <unistd.h>

#include <cerrno>

using namespace orv;

namespace {

int Explain(int64_t result)
{
    switch (result) {
    case ORV_E_MISSING:
        return ENOENT;
    case ORV_E_UNSUPPORTED:
        return ENOTSUP;
    case ORV_E_CANCELLED:
        return ECANCELED;
    default:
        return result < 0 ? EIO : 0;
    }
}

} // namespace

CModuleCamera::CModuleCamera(CDeviceTalk& talk, const std::string& module)
    : m_talk(talk)
{
    static const orv_host s_host{sizeof s_host, ORV_API, [](int, const char*) {}, 0, 0};
    void* const library = dlopen(module.c_str(), RTLD_NOW | RTLD_LOCAL);
    const auto query = library ? reinterpret_cast<orv_plugin_query_fn>(dlsym(library, "orv_plugin_query")) : nullptr;
    m_table = query ? static_cast<const orv_camera*>(query(ORV_API, ORV_CAMERA, &s_host)) : nullptr;
    if (m_table && m_table->size < sizeof(orv_camera))
        m_table = nullptr;
    if (!m_table)
        said = module + (library ? " has no cameras" : " can't be loaded");
}

CModuleCamera::~CModuleCamera()
{
    if (m_camera)
        m_table->close(m_camera);
}

int CModuleCamera::Find(CPacket& answer)
{
    struct Found {
        CPacket cameras;
        uint32_t count = 0;
    } found;
    const int result = !m_table ? ORV_OK
                                : m_table->find(
                                    [](void* ctx, const char* port, const char* name) {
                                        auto& to = *static_cast<Found*>(ctx);
                                        to.cameras.PutText(name).PutText(port);
                                        return int(++to.count < 64);
                                    },
                                    &found);
    answer.Put(found.count).PutRest(found.cameras.GetRest());
    return Explain(result);
}

int CModuleCamera::Open(const std::string& /*model*/, const std::string& port)
{
    return m_table ? Explain(m_table->open(port.c_str(), &m_camera)) : ENODEV;
}

int CModuleCamera::ListFolder(CPacket& question, CPacket& answer)
{
    struct Found {
        CDeviceTalk& talk;
        CPacket items{};
        uint32_t count = 0;
    } found{m_talk};
    const int result = m_table->list(
        m_camera, question.GetText().c_str(),
        [](void* ctx, const orv_camera_item* item) {
            auto& to = *static_cast<Found*>(ctx);
            to.items
                .Put(DeviceItem{.size = item->bytes,
                    .modified = item->modified,
                    .isFolder = (item->flags & ORV_CI_FOLDER) != 0,
                    .isProtected = (item->flags & ORV_CI_PROTECTED) != 0})
                .PutText(item->name)
                .PutText("");
            ++to.count;
            return int(to.talk.GoOn(to.count));
        },
        &found);
    answer.Put(found.count).PutRest(found.items.GetRest());
    return Explain(result);
}

int CModuleCamera::ReadPart(CPacket& question, CPacket& answer)
{
    const std::string folder = question.GetText(), name = question.GetText();
    const auto offset = question.Get<uint64_t>(), size = question.Get<uint64_t>();
    constexpr uint64_t Largest = 64 << 20;
    if (size > Largest)
        return EINVAL;
    std::vector<uint8_t> bytes(size);
    const int64_t count = m_table->read(m_camera, folder.c_str(), name.c_str(), offset, bytes.data(), size);
    if (count >= 0 && uint64_t(count) <= size)
        answer.PutBytes({bytes.data(), size_t(count)});
    return Explain(count);
}

int CModuleCamera::ReadFile(CPacket& question)
{
    const std::string folder = question.GetText(), name = question.GetText();
    if (question.Get<DeviceFileKind>() != DeviceFileKind::Whole)
        return ENOTSUP; // the program makes thumbnails of the pictures themselves
    if (question.files.empty())
        return EINVAL;
    std::vector<uint8_t> bytes(1 << 20);
    for (uint64_t offset = 0;;) {
        const int64_t count = m_table->read(m_camera, folder.c_str(), name.c_str(), offset, bytes.data(), bytes.size());
        if (count <= 0)
            return Explain(count);
        for (int64_t written = 0; written < count;) {
            const ssize_t part = write(question.files.front().Get(), bytes.data() + written, size_t(count - written));
            if (part < 0)
                return errno;
            written += part;
        }
        offset += uint64_t(count);
        if (!m_talk.GoOn(offset))
            return ECANCELED;
    }
}

int CModuleCamera::Delete(CPacket& question, bool /*isFolder*/)
{
    const std::string folder = question.GetText(), name = question.GetText();
    return m_table->remove ? Explain(m_table->remove(m_camera, folder.c_str(), name.c_str())) : ENOTSUP;
}
