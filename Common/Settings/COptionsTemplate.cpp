#include "Common/Settings/COptionsTemplate.h"

#include "Common/Platform/RegistryStore.h"

#include <QtEndian>

namespace orv {

OptionBase::OptionBase(COptionsTemplate* group, const char* name)
    : m_name(name)
{
    group->m_options.push_back(this);
}

uint32_t Stored::Load(const RegKey& key, const QString& name, uint32_t defaultValue)
{
    return key.GetDWORD(name, defaultValue);
}

int64_t Stored::Load(const RegKey& key, const QString& name, int64_t defaultValue)
{
    const std::optional<QByteArray> bytes = key.QueryValue(name);
    return bytes && bytes->size() == 8 ? qFromLittleEndian<int64_t>(bytes->constData()) : defaultValue;
}

double Stored::Load(const RegKey& key, const QString& name, double defaultValue)
{
    const std::optional<QString> text = key.GetString(name);
    return text ? text->toDouble() : defaultValue; // a text that is no number is 0
}

QString Stored::Load(const RegKey& key, const QString& name, const QString& defaultValue)
{
    return key.GetString(name, defaultValue);
}

ItemId Stored::Load(const RegKey& key, const QString& name, const ItemId& defaultValue)
{
    const std::optional<QByteArray> bytes = key.QueryValue(name);
    return bytes && bytes->size() > 1 ? ItemId::FromStored(*bytes) : defaultValue;
}

QStringList Stored::Load(const RegKey& key, const QString& name, const QStringList& defaultValue)
{
    QStringList texts;
    return key.GetMultiString(name, texts) == RegResult::Done ? texts : defaultValue;
}

void Stored::Save(const RegKey& key, const QString& name, uint32_t value)
{
    key.SetDWORD(name, value);
}

void Stored::Save(const RegKey& key, const QString& name, int64_t value)
{
    const int64_t bytes = qToLittleEndian(value);
    key.SetBinary(name, {reinterpret_cast<const char*>(&bytes), 8});
}

void Stored::Save(const RegKey& key, const QString& name, double value)
{
    key.SetString(name, QString::number(value, 'f', 6));
}

void Stored::Save(const RegKey& key, const QString& name, const QString& value)
{
    key.SetString(name, value);
}

void Stored::Save(const RegKey& key, const QString& name, const ItemId& value)
{
    key.SetBinary(name, value.Stored());
}

void Stored::Save(const RegKey& key, const QString& name, const QStringList& value)
{
    key.SetMultiString(name, value);
}

bool OwnValues::IsChanged() const
{
    return std::ranges::any_of(m_members, &Member::IsChanged);
}

bool OwnValues::TakeChange()
{
    const bool isChanged = IsChanged();
    NoteLoaded();
    return isChanged;
}

void OwnValues::NoteLoaded()
{
    for (const auto& member : m_members)
        member->Take(*member);
}

void OwnValues::TakeChangeOf(const OptionBase& same)
{
    const auto& other = static_cast<const OwnValues&>(same);
    if (other.IsChanged())
        for (size_t i = 0; i < m_members.size(); ++i)
            m_members[i]->Take(*other.m_members[i]);
}

void COptionsTemplate::Load()
{
    const RegKey key = OpenKey();
    for (OptionBase* option : m_options)
        option->Load(key, QString::fromLatin1(option->m_name));
}

void COptionsTemplate::Save()
{
    const RegKey key = OpenKey();
    const CRegistryTransaction together;
    for (OptionBase* option : m_options)
        option->Save(key, QString::fromLatin1(option->m_name));
}

void COptionsTemplate::NoteLoaded()
{
    for (OptionBase* option : m_options)
        option->NoteLoaded();
}

void COptionsTemplate::TakeChangesOf(const COptionsTemplate& same)
{
    for (size_t i = 0; i < m_options.size(); ++i)
        m_options[i]->TakeChangeOf(*same.m_options[i]);
}

void COptionsTemplate::SetDefaults()
{
    for (OptionBase* option : m_options)
        option->Reset();
}

} // namespace orv
