#include "Common/Settings/CCompareOptions.h"

#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace orv {

QString CCompareOptions::DefaultFields()
{
    QString fields;
    for (const int field : {35035, 35021, 35022, 35025})
        fields += u"<%1:%2>"_s.arg(Str(306, "Camera"), Str(field));
    return fields;
}

} // namespace orv
