#include "Products/Mirell/Devices/ImportSource.h"

namespace {

std::vector<ImportDevices> s_devices; // filled before the first window

} // namespace

void AddImportDevices(ImportDevices devices)
{
    s_devices.push_back(std::move(devices));
}

const std::vector<ImportDevices>& GetImportDevices()
{
    return s_devices;
}
