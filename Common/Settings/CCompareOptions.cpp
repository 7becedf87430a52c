#include "Common/Settings/CCompareOptions.h"

#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace orv {

QString CCompareOptions::DefaultFields()
{
    QString fields;
    for (const int field : {TextId(35035, "Exposure compensation"), TextId(35021, "Exposure time"),
             TextId(35022, "F-number"), TextId(35025, "ISO")})
        fields += u"<%1:%2>"_s.arg(Str(306, "Camera"), Str(field));
    return fields;
}

} // namespace orv
