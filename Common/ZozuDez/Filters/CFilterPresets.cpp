#include "Common/ZozuDez/Filters/CFilterPresets.h"

#include "Common/UIControls/Presets/Exchange/EditPresetKeys.h"
#include "Common/ZozuDez/Filters/CTabFilterPage.h"

#include <QByteArrayView>

namespace orv {

using namespace Qt::StringLiterals;

CFilterPresets::CFilterPresets(const CTabFilterPage& page)
    : m_key(CRegistryKey(RegRoot::User, EditPresetsPath).SubKey(QLatin1StringView(page.GetPageInfo().name)))
{
    const CRegistryKey missing = m_key.SubKey(OwnPresetsMissing);
    if (m_key.Exists() && !missing.Exists())
        return;
    const CRegistryTransaction together;
    const QStringList imported = GetNames();
    for (const auto& [name, text] : page.EnumDefaultPresets())
        if (!imported.contains(name, Qt::CaseInsensitive))
            Save(name, text);
    static_cast<void>(missing.DeleteKey()); // else they are added once more
}

QStringList CFilterPresets::GetNames() const
{
    QStringList names = m_key.Values();
    names.removeAll(QString());
    return names;
}

QString CFilterPresets::Load(const QString& name) const
{
    const QByteArray bytes = m_key.Value(name).value_or(RegValue()).data;
    QString text = QString::fromUtf16(reinterpret_cast<const char16_t*>(bytes.constData()), bytes.size() / 2);
    return text.remove(QChar());
}

bool CFilterPresets::Save(const QString& name, const QString& values)
{
    const QByteArrayView bytes(reinterpret_cast<const char*>(values.utf16()), (values.size() + 1) * 2);
    CRegistryTransaction together;
    m_key.SetValue(name, RegType::Binary, bytes);
    return name.isEmpty() || together.Commit() == RegResult::Done; // the last values can wait
}

bool CFilterPresets::Remove(const QString& name)
{
    CRegistryTransaction together;
    m_key.DeleteValue(name);
    return together.Commit() == RegResult::Done;
}

} // namespace orv
