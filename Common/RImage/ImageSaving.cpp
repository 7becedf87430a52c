#include "Common/RImage/Image.h"

namespace orv {

bool Image::SaveAsJPEG(const QString& /*path*/)
{
    m_lastError = PlugInMissingFunction; // until the encoders stand
    return false;
}

} // namespace orv
