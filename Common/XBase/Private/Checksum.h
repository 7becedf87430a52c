// CRC-32 as in zip files: reflected, polynomial 0xEDB88320.
#pragma once

#include <cstddef>
#include <cstdint>

namespace xbase::Private {

uint32_t Checksum(const void* bytes, size_t length, uint32_t before = 0);

} // namespace xbase::Private
