#include "Products/Mirell/Controls/CColorLabelMapper.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <array>

namespace {

constexpr int s_firstText = orv::TextId(122011, "Red");

orv::RegKey PresetsKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + QStringLiteral("\\LabelPresets")};
}

// Asked for every thumbnail that is painted, so the names are read once. User-interface thread only.
std::array<QString, CColorLabelMapper::Count>& Names()
{
    static std::array<QString, CColorLabelMapper::Count> s_names = [] {
        std::array<QString, CColorLabelMapper::Count> names;
        const orv::RegKey key = PresetsKey();
        for (int i = 0; i < CColorLabelMapper::Count; ++i)
            names[static_cast<size_t>(i)]
                = key.GetString(QStringLiteral("Label%1").arg(i + 1), orv::Str(s_firstText + i));
        return names;
    }();
    return s_names;
}

} // namespace

QString CColorLabelMapper::GetLabelName(int number)
{
    return number >= 1 && number <= Count ? Names()[static_cast<size_t>(number - 1)] : QString();
}

int CColorLabelMapper::GetLabelNumber(const QString& name)
{
    if (name.isEmpty())
        return 0;
    for (int number = 1; number <= Count; ++number)
        if (GetLabelName(number).compare(name, Qt::CaseInsensitive) == 0)
            return number;
    return -1;
}

QColor CColorLabelMapper::GetLabelColor(const QString& name)
{
    switch (GetLabelNumber(name)) {
    case 0:
        return {};
    case 1:
        return ThemeColor("Globals/ColorLabel1");
    case 2:
        return ThemeColor("Globals/ColorLabel2");
    case 3:
        return ThemeColor("Globals/ColorLabel3");
    case 4:
        return ThemeColor("Globals/ColorLabel4");
    case 5:
        return ThemeColor("Globals/ColorLabel5");
    default:
        return ThemeColor("Globals/ColorLabelOther");
    }
}
