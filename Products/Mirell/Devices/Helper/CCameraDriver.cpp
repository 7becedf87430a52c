#include "Products/Mirell/Devices/Helper/CCameraDriver.h"

#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>

using namespace orv;

namespace {

CCameraDriver& DriverOf(void* data)
{
    return *static_cast<CCameraDriver*>(data);
}

// Cards and disks are folders of the system already; the library would offer them as cameras.
bool IsDisk(const char* port)
{
    return std::strncmp(port, "disk:", 5) == 0 || std::strncmp(port, "usbdiskdirect:", 14) == 0;
}

} // namespace

CCameraDriver::CCameraDriver(CDeviceTalk& talk)
    : m_talk(talk)
    , m_context(gp_context_new())
{
    struct Hear {
        static GPContextFeedback Cancel(GPContext*, void* talk)
        {
            return static_cast<CDeviceTalk*>(talk)->GoOn() ? GP_CONTEXT_FEEDBACK_OK : GP_CONTEXT_FEEDBACK_CANCEL;
        }
        static void Idle(GPContext*, void* talk) { static_cast<CDeviceTalk*>(talk)->GoOn(); }
        static void Error(GPContext*, const char* text, void* driver) { DriverOf(driver).said = text ? text : ""; }
        static unsigned Start(GPContext*, float total, const char*, void* driver)
        {
            DriverOf(driver).m_total = total;
            return 0;
        }
        static void Update(GPContext*, unsigned, float done, void* driver)
        {
            DriverOf(driver).m_talk.GoOn(uint64_t(done), uint64_t(DriverOf(driver).m_total));
        }
        static void Stop(GPContext*, unsigned, void*) { }
    };
    gp_context_set_cancel_func(m_context, Hear::Cancel, &m_talk);
    gp_context_set_idle_func(m_context, Hear::Idle, &m_talk);
    gp_context_set_error_func(m_context, Hear::Error, this);
    gp_context_set_progress_funcs(m_context, Hear::Start, Hear::Update, Hear::Stop, this);
}

CCameraDriver::~CCameraDriver()
{
    if (m_camera) {
        gp_camera_exit(m_camera, m_context);
        gp_camera_unref(m_camera);
    }
}

int CCameraDriver::Explain(int result) const
{
    switch (result) {
    case GP_ERROR_NOT_SUPPORTED:
        return ENOTSUP;
    case GP_ERROR_DIRECTORY_NOT_FOUND:
    case GP_ERROR_FILE_NOT_FOUND:
        return ENOENT;
    case GP_ERROR_CANCEL:
        return ECANCELED;
    case GP_ERROR_IO_USB_CLAIM:
    case GP_ERROR_IO_LOCK:
    case GP_ERROR_CAMERA_BUSY:
        return DeviceIsTaken;
    case GP_ERROR_MODEL_NOT_FOUND:
    case GP_ERROR_UNKNOWN_PORT:
    case GP_ERROR_IO_INIT:
    case GP_ERROR_IO_USB_FIND:
        return ENODEV;
    case GP_ERROR_TIMEOUT:
        return ETIMEDOUT;
    default:
        return result < GP_OK ? EIO : 0;
    }
}

int CCameraDriver::LoadDrivers()
{
    if (m_models)
        return GP_OK;
    gp_abilities_list_new(&m_models);
    gp_port_info_list_new(&m_ports);
    const int loaded = gp_abilities_list_load(m_models, m_context);
    return loaded < GP_OK ? loaded : gp_port_info_list_load(m_ports);
}

int CCameraDriver::Find(CPacket& answer)
{
    if (const int loaded = LoadDrivers(); loaded < GP_OK)
        return Explain(loaded);
    CameraList* found = nullptr;
    gp_list_new(&found);
    const int result = gp_abilities_list_detect(m_models, m_ports, found, m_context);
    CPacket cameras;
    uint32_t count = 0;
    for (int i = 0; result >= GP_OK && i < gp_list_count(found); ++i) {
        const char *model = "", *port = "";
        gp_list_get_name(found, i, &model);
        gp_list_get_value(found, i, &port);
        if (IsDisk(port))
            continue;
        cameras.PutText(model).PutText(port);
        ++count;
    }
    gp_list_free(found);
    answer.Put(count).PutRest(cameras.GetRest());
    return Explain(result);
}

int CCameraDriver::Open(const std::string& model, const std::string& port)
{
    if (const int loaded = LoadDrivers(); loaded < GP_OK)
        return Explain(loaded);
    const int modelIndex = gp_abilities_list_lookup_model(m_models, model.c_str());
    const int portIndex = gp_port_info_list_lookup_path(m_ports, port.c_str());
    if (modelIndex < GP_OK || portIndex < GP_OK)
        return ENODEV;
    CameraAbilities abilities{};
    GPPortInfo info = nullptr;
    gp_abilities_list_get_abilities(m_models, modelIndex, &abilities);
    gp_port_info_list_get_info(m_ports, portIndex, &info);
    gp_camera_new(&m_camera);
    gp_camera_set_abilities(m_camera, abilities);
    gp_camera_set_port_info(m_camera, info);
    return Explain(gp_camera_init(m_camera, m_context));
}

// Phones call their memories "store_00010001", and know better names.
std::map<std::string, std::string> CCameraDriver::GetStorageLabels()
{
    std::map<std::string, std::string> labels;
    CameraStorageInformation* storages = nullptr;
    int count = 0;
    if (gp_camera_get_storageinfo(m_camera, &storages, &count, m_context) < GP_OK)
        return labels;
    for (int i = 0; i < count; ++i) {
        const CameraStorageInformation& one = storages[i];
        const char* const label = one.fields & GP_STORAGEINFO_DESCRIPTION && one.description[0] ? one.description
            : one.fields & GP_STORAGEINFO_LABEL                                                 ? one.label
                                                                                                : "";
        if (one.fields & GP_STORAGEINFO_BASE && one.basedir[0] == '/')
            labels[one.basedir + 1] = label;
    }
    free(storages);
    return labels;
}

int CCameraDriver::ListFolder(CPacket& question, CPacket& answer)
{
    const std::string folder = question.GetText();
    if (question.Get<uint32_t>())
        gp_filesystem_reset(m_camera->fs); // else it answers from its memory
    auto labels = folder == "/" ? GetStorageLabels() : std::map<std::string, std::string>();
    CPacket items;
    uint32_t count = 0;
    int result = GP_OK;
    for (const bool isFolder : {true, false}) {
        CameraList* names = nullptr;
        gp_list_new(&names);
        result = isFolder ? gp_camera_folder_list_folders(m_camera, folder.c_str(), names, m_context)
                          : gp_camera_folder_list_files(m_camera, folder.c_str(), names, m_context);
        const int total = result < GP_OK ? 0 : gp_list_count(names);
        for (int i = 0; i < total && result >= GP_OK; ++i) {
            const char* name = "";
            gp_list_get_name(names, i, &name);
            DeviceItem item{.isFolder = isFolder};
            if (!isFolder) {
                CameraFileInfo info{};
                const int asked = gp_camera_file_get_info(m_camera, folder.c_str(), name, &info, m_context);
                if (asked == GP_ERROR_CANCEL || !m_talk.GoOn(uint64_t(i), uint64_t(total)))
                    result = GP_ERROR_CANCEL;
                if (info.file.fields & GP_FILE_INFO_SIZE)
                    item.size = info.file.size;
                if (info.file.fields & GP_FILE_INFO_MTIME)
                    item.modified = info.file.mtime;
                item.isProtected
                    = (info.file.fields & GP_FILE_INFO_PERMISSIONS) && !(info.file.permissions & GP_FILE_PERM_DELETE);
            }
            items.Put(item).PutText(name).PutText(labels[name]);
            ++count;
        }
        gp_list_free(names);
        if (result < GP_OK)
            return Explain(result);
    }
    answer.Put(count).PutRest(items.GetRest());
    return 0;
}

int CCameraDriver::ReadPart(CPacket& question, CPacket& answer)
{
    const std::string folder = question.GetText(), name = question.GetText();
    const auto offset = question.Get<uint64_t>();
    auto size = question.Get<uint64_t>();
    constexpr uint64_t Largest = 64 << 20;
    if (size > Largest)
        return EINVAL;
    std::vector<char> bytes(size);
    const int result = gp_camera_file_read(
        m_camera, folder.c_str(), name.c_str(), GP_FILE_TYPE_NORMAL, offset, bytes.data(), &size, m_context);
    if (result >= GP_OK && size <= bytes.size())
        answer.PutBytes({reinterpret_cast<const uint8_t*>(bytes.data()), size_t(size)});
    return Explain(result);
}

int CCameraDriver::ReadFile(CPacket& question)
{
    const std::string folder = question.GetText(), name = question.GetText();
    const bool isWhole = question.Get<DeviceFileKind>() == DeviceFileKind::Whole;
    if (question.files.empty())
        return EINVAL;
    CameraFile* file = nullptr;
    gp_file_new_from_fd(&file, dup(question.files.front().Get())); // closes it
    const int result = gp_camera_file_get(
        m_camera, folder.c_str(), name.c_str(), isWhole ? GP_FILE_TYPE_NORMAL : GP_FILE_TYPE_PREVIEW, file, m_context);
    gp_file_unref(file);
    return Explain(result);
}

int CCameraDriver::Delete(CPacket& question, bool isFolder)
{
    const std::string folder = question.GetText(), name = question.GetText();
    return Explain(isFolder ? gp_camera_folder_remove_dir(m_camera, folder.c_str(), name.c_str(), m_context)
                            : gp_camera_file_delete(m_camera, folder.c_str(), name.c_str(), m_context));
}
