#include "Common/RImage/Private/CScratchFile.h"

#include "Common/Platform/FileName.h"
#include "Common/PlugIns/Worker/FileStreams.h"

#include <fcntl.h>
#include <sys/mman.h>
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
    const orv_input input = InputOfFile(descriptor);
    return {std::bind_front(input.read_at, input.ctx), input.total};
}

ByteSink SinkOfFile(int descriptor)
{
    const orv_output output = OutputToFile(descriptor);
    return {std::bind_front(output.write_at, output.ctx)};
}

} // namespace orv
