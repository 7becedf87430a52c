#include "Common/RImage/ImageSource.h"

#include "Common/Platform/Files.h"

namespace orv {

bool FileImageSource::Open()
{
    auto file = OpenFile(m_path);
    if (!file)
        return false;
    m_file = std::move(*file);
    return true;
}

} // namespace orv
