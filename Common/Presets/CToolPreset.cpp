#include "Common/Presets/CToolPreset.h"

namespace orv {

PresetResult CToolPreset::SetValues(const QJsonObject& values)
{
    const PresetResult result = m_check(values);
    if (Succeeded(result))
        m_values = values;
    return result;
}

QJsonObject CToolPreset::ToJson() const
{
    QJsonObject root = CORVPreset::ToJson();
    root[m_kind.key] = m_values;
    return root;
}

PresetResult CToolPreset::FromJson(const QJsonObject& root)
{
    const PresetResult result = CORVPreset::FromJson(root);
    return Succeeded(result) ? SetValues(root[m_kind.key].toObject()) : result;
}

QString CToolPreset::GetTypeDisplayName() const
{
    return m_kind.displayName ? m_kind.displayName() : QString();
}

} // namespace orv
