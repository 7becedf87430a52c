#include "Common/Settings/CPropertiesOptions.h"

#include <QtEndian>

#include <numeric>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int s_tabAfterReset = 2;

template<size_t Count>
void LoadStates(const RegKey& key, const QString& name, std::array<int64_t, Count>& states)
{
    const std::optional<QByteArray> bytes = key.QueryValue(name);
    if (!bytes || bytes->size() > static_cast<qsizetype>(8 * Count))
        return;
    for (qsizetype i = 0; i < bytes->size() / 8; ++i)
        states[static_cast<size_t>(i)] = qFromLittleEndian<int64_t>(bytes->constData() + 8 * i);
}

template<size_t Count>
void SaveStates(const RegKey& key, const QString& name, const std::array<int64_t, Count>& states)
{
    QByteArray bytes(8 * Count, '\0');
    for (size_t i = 0; i < Count; ++i)
        qToLittleEndian(states[i], bytes.data() + 8 * i);
    key.SetBinary(name, bytes);
}

} // namespace

CPropertiesOptions::CPropertiesOptions(const QString& keyPath)
    : COptionsTemplate(keyPath)
{
    ResetGroupStates();
}

void CPropertiesOptions::ResetGroupStates()
{
    std::iota(exifGroupStates.begin(), exifGroupStates.end(), 6);
    std::iota(iptcGroupStates.begin(), iptcGroupStates.end(), 0);
}

void CPropertiesOptions::Load()
{
    COptionsTemplate::Load();
    const RegKey key = OpenKey();
    LoadStates(key, u"ExifGroupPropertyStates"_s, exifGroupStates);
    LoadStates(key, u"IptcGroupPropertyStates"_s, iptcGroupStates);
}

void CPropertiesOptions::Save()
{
    const CRegistryTransaction transaction;
    COptionsTemplate::Save();
    if (!m_groupStates.TakeChange())
        return;
    const RegKey key = OpenKey();
    SaveStates(key, u"ExifGroupPropertyStates"_s, exifGroupStates);
    SaveStates(key, u"IptcGroupPropertyStates"_s, iptcGroupStates);
}

void CPropertiesOptions::SetDefaults()
{
    COptionsTemplate::SetDefaults();
    defaultPropertyTab = s_tabAfterReset;
    ResetGroupStates();
}

} // namespace orv
