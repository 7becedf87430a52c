#include "Common/Settings/CColorMgtOptions.h"

namespace orv {

std::function<QString()> CColorMgtOptions::s_findDefaultProfile;

CColorMgtOptions::CColorMgtOptions(const QString& keyPath)
    : COptionsTemplate(keyPath)
{
}

} // namespace orv
