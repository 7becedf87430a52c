#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"

namespace orv {

bool Image::SaveAsJPEG(const QString& path)
{
    if (!IsPageLoaded() && !Decode({}))
        return false;
    m_lastError = SaveDIB(GetDisplayDIB(), FormatId("JPG"), path, {}, GetMetadataList());
    return m_lastError == PlugInOk;
}

} // namespace orv
