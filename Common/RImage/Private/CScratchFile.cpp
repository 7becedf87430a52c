#include "Common/RImage/Private/CScratchFile.h"

#include "Common/Platform/FileName.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace orv {

CScratchFile::CScratchFile(const QString& beside)
{
    const std::string folder = ToFileBytes(beside.left(beside.lastIndexOf(u'/') + 1));
    if (!folder.empty())
        m_file = open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600);
    if (m_file < 0)
        m_file = memfd_create("picture", MFD_CLOEXEC);
}

CScratchFile::~CScratchFile()
{
    if (m_file >= 0)
        close(m_file);
}

ByteSource SourceOfFile(int descriptor)
{
    struct stat info { };
    fstat(descriptor, &info);
    return {[descriptor](uint64_t offset, void* to, uint64_t count) {
                return int64_t(pread(descriptor, to, count, off_t(offset)));
            },
        uint64_t(info.st_size)};
}

} // namespace orv
