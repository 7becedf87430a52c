#include "Common/Utils/FindSpelling.h"

#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"

namespace orv {

QString FindSpelling(const QString& path)
{
    const QString extension = GetExtension(path);
    if (!extension.isEmpty() && !FileExists(path))
        for (const QString& each : {extension.toUpper(), extension.toLower()})
            if (const QString spelled = ReplaceFileExtension(path, each); FileExists(spelled))
                return spelled;
    return path;
}

} // namespace orv
