#include "Common/Settings/COptionsTemplate.h"

namespace orv {

void OptionsExchange::Number(const char* name, uint32_t& value, uint32_t defaultValue, OnReset onReset)
{
    switch (m_mode) {
    case Mode::Load:
        value = m_key.GetDWORD(QString::fromLatin1(name), defaultValue);
        break;
    case Mode::Save:
        m_key.SetDWORD(QString::fromLatin1(name), value);
        break;
    case Mode::Reset:
        if (onReset == OnReset::ToDefault)
            value = defaultValue;
        break;
    }
}

void OptionsExchange::operator()(const char* name, QString& member, const QString& resetText, OnReset onReset)
{
    switch (m_mode) {
    case Mode::Load:
        member = m_key.GetString(QString::fromLatin1(name), member);
        break;
    case Mode::Save:
        m_key.SetString(QString::fromLatin1(name), member);
        break;
    case Mode::Reset:
        if (onReset == OnReset::ToDefault)
            member = resetText;
        break;
    }
}

void OptionsExchange::operator()(const char* name, double& member, double defaultValue, OnReset onReset)
{
    const QString valueName = QString::fromLatin1(name);
    switch (m_mode) {
    case Mode::Load: {
        const std::optional<QString> text = m_key.GetString(valueName);
        member = text ? text->toDouble() : defaultValue; // a text that is no number gives 0
        break;
    }
    case Mode::Save:
        m_key.SetString(valueName, QString::number(member, 'f', 6));
        break;
    case Mode::Reset:
        if (onReset == OnReset::ToDefault)
            member = defaultValue;
        break;
    }
}

void OptionsExchange::operator()(const char* name, ItemId& member, OnReset onReset)
{
    const QString valueName = QString::fromLatin1(name);
    if (m_mode == Mode::Save)
        m_key.SetBinary(valueName, member.Stored());
    else if (m_mode == Mode::Reset && onReset == OnReset::ToDefault)
        member = {};
    else if (const auto bytes = m_mode == Mode::Load ? m_key.QueryValue(valueName) : std::nullopt;
             bytes && bytes->size() > 1)
        member = ItemId::FromStored(*bytes);
}

void OptionsExchange::operator()(const char* name, QStringList& member, OnReset onReset)
{
    const QString valueName = QString::fromLatin1(name);
    switch (m_mode) {
    case Mode::Load:
        m_key.GetMultiString(valueName, member);
        break;
    case Mode::Save:
        m_key.SetMultiString(valueName, member);
        break;
    case Mode::Reset:
        if (onReset == OnReset::ToDefault)
            member.clear();
        break;
    }
}

void OptionsExchange::Bytes(const char* name, void* member, size_t size)
{
    const QString valueName = QString::fromLatin1(name);
    if (m_mode == Mode::Save)
        m_key.SetBinary(valueName, {static_cast<const char*>(member), static_cast<qsizetype>(size)});
    else if (m_mode == Mode::Load)
        if (const auto bytes = m_key.QueryValue(valueName); bytes && static_cast<size_t>(bytes->size()) <= size)
            std::copy(bytes->begin(), bytes->end(), static_cast<char*>(member));
}

void COptionsTemplate::Load()
{
    const RegKey key(RegRoot::User, m_keyPath);
    OptionsExchange exchange(OptionsExchange::Mode::Load, key);
    Exchange(exchange);
}

void COptionsTemplate::Save()
{
    const RegKey key(RegRoot::User, m_keyPath);
    const CRegistryTransaction transaction;
    OptionsExchange exchange(OptionsExchange::Mode::Save, key);
    Exchange(exchange);
}

void COptionsTemplate::SetDefaults()
{
    const RegKey none;
    OptionsExchange exchange(OptionsExchange::Mode::Reset, none);
    Exchange(exchange);
}

} // namespace orv
