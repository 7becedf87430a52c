#include "glance/CanViewFile.h"

#include "Common/RImage/Image.h"
#include "Common/Utils/FileFormats.h"

bool CanViewFile(const QString& path, bool byContent)
{
    if (const uint16_t flags = GetFormatFlags(path))
        return flags & FormatImage;
    return byContent && orv::OpenImageShared(path)->CanOpen();
}
