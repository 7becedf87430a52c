#include "Common/Utils/RegKey.h"

#include <QtEndian>

namespace orv {

namespace {

QByteArrayView BytesOf(const QString& text, bool withTerminator)
{
    return {reinterpret_cast<const char*>(text.utf16()), (text.size() + (withTerminator ? 1 : 0)) * 2};
}

// Where a text ends: at its terminator, or where its bytes end.
QString TextOf(const QByteArray& bytes)
{
    const auto* text = reinterpret_cast<const QChar*>(bytes.constData());
    const qsizetype length = bytes.size() / 2;
    return QString(text, std::find(text, text + length, QChar()) - text);
}

} // namespace

void RegKey::Open(const CRegistryKey& root, const QString& path)
{
    Close();
    m_primaryRead = m_primaryWrite = root.SubKey(path);
}

void RegKey::OpenSubKey(const RegKey& parent, const QString& path)
{
    m_primaryRead = parent.m_primaryRead.SubKey(path);
    m_secondaryRead = parent.m_secondaryRead.SubKey(path);
    m_primaryWrite = parent.m_primaryWrite.SubKey(path);
    m_secondaryWrite = parent.m_secondaryWrite.SubKey(path);
}

void RegKey::OpenWithRoots(const CRegistryKey& primaryRead, const CRegistryKey& primaryWrite,
    const CRegistryKey& secondaryRead, const CRegistryKey& secondaryWrite, const QString& path)
{
    Close();
    OpenPrimaryRead(primaryRead, path);
    OpenPrimaryWrite(primaryWrite, path);
    OpenSecondaryRead(secondaryRead, path);
    OpenSecondaryWrite(secondaryWrite, path);
}

RegResult RegKey::OpenPrimaryRead(const CRegistryKey& root, const QString& path)
{
    return OpenOne(m_primaryRead, root, path, false);
}

RegResult RegKey::OpenPrimaryWrite(const CRegistryKey& root, const QString& path)
{
    return OpenOne(m_primaryWrite, root, path, true);
}

RegResult RegKey::OpenSecondaryRead(const CRegistryKey& root, const QString& path)
{
    return OpenOne(m_secondaryRead, root, path, false);
}

RegResult RegKey::OpenSecondaryWrite(const CRegistryKey& root, const QString& path)
{
    return OpenOne(m_secondaryWrite, root, path, true);
}

RegResult RegKey::OpenOne(CRegistryKey& role, const CRegistryKey& root, const QString& path, bool create)
{
    const CRegistryKey key = root.SubKey(path);
    const RegResult result = create ? key.Create() : key.Exists() ? RegResult::Done : RegResult::NotFound;
    if (result == RegResult::Done)
        role = key;
    return result;
}

void RegKey::Close()
{
    m_primaryRead = m_secondaryRead = m_primaryWrite = m_secondaryWrite = CRegistryKey();
}

std::optional<QByteArray> RegKey::QueryValue(const QString& name) const
{
    for (const CRegistryKey* key : {&m_primaryRead, &m_secondaryRead})
        if (std::optional<RegValue> value = key->Value(name))
            return std::move(value->data);
    return {};
}

std::optional<QString> RegKey::GetString(const QString& name) const
{
    const std::optional<QByteArray> value = QueryValue(name);
    return value ? std::optional(TextOf(*value)) : std::nullopt;
}

QString RegKey::GetString(const QString& name, const QString& defaultText) const
{
    return GetString(name).value_or(defaultText);
}

uint32_t RegKey::GetDWORD(const QString& name, uint32_t defaultValue) const
{
    // A value that doesn't fit counts as missing, and the other branch is asked.
    for (const CRegistryKey* key : {&m_primaryRead, &m_secondaryRead})
        if (const std::optional<RegValue> value = key->Value(name); value && value->data.size() == 4)
            return qFromLittleEndian<uint32_t>(value->data.constData());
    return defaultValue;
}

uint64_t RegKey::GetQWORD(const QString& name) const
{
    for (const CRegistryKey* key : {&m_primaryRead, &m_secondaryRead})
        if (const std::optional<RegValue> value = key->Value(name); value && value->data.size() == 8)
            return qFromLittleEndian<uint64_t>(value->data.constData());
    return 0;
}

RegResult RegKey::GetMultiString(const QString& name, QStringList& texts) const
{
    texts.clear();
    const std::optional<QByteArray> value = QueryValue(name);
    if (!value)
        return RegResult::NotFound;
    if (value->size() % 2 != 0)
        return RegResult::OddLength;

    const auto* text = reinterpret_cast<const QChar*>(value->constData());
    const auto* end = text + value->size() / 2;
    while (text < end) {
        const auto* stop = std::find(text, end, QChar());
        if (stop == text && text + 1 == end) // the terminator of the list; other empty texts are items
            break;
        texts.append(QString(text, stop - text));
        text = stop + 1;
    }
    return RegResult::Done;
}

QStringList RegKey::EnumSubKeys() const
{
    const QStringList names = m_primaryRead.SubKeys();
    return names.isEmpty() ? m_secondaryRead.SubKeys() : names;
}

QStringList RegKey::EnumValues() const
{
    const QStringList names = m_primaryRead.Values();
    return names.isEmpty() ? m_secondaryRead.Values() : names;
}

RegResult RegKey::SetValue(const QString& name, QByteArrayView data, RegType type) const
{
    const RegResult result = m_primaryWrite.IsNull() ? RegResult::CantWrite : m_primaryWrite.SetValue(name, type, data);
    if (m_secondaryWrite.IsNull())
        return result;
    if (result != RegResult::Done)
        return m_secondaryWrite.SetValue(name, type, data);
    m_secondaryWrite.DeleteValue(name); // the stale copy, if there is one
    return RegResult::Done;
}

RegResult RegKey::SetDWORD(const QString& name, uint32_t value) const
{
    const uint32_t stored = qToLittleEndian(value);
    return SetValue(name, {reinterpret_cast<const char*>(&stored), 4}, RegType::DWord);
}

RegResult RegKey::SetQWORD(const QString& name, uint64_t value) const
{
    const uint64_t stored = qToLittleEndian(value);
    return SetValue(name, {reinterpret_cast<const char*>(&stored), 8}, RegType::QWord);
}

RegResult RegKey::SetBinary(const QString& name, QByteArrayView data) const
{
    return SetValue(name, data, RegType::Binary);
}

RegResult RegKey::SetString(const QString& name, const QString& text) const
{
    return SetValue(name, BytesOf(text, true), RegType::String);
}

RegResult RegKey::SetMultiString(const QString& name, const QStringList& texts) const
{
    QByteArray bytes;
    for (const QString& text : texts)
        bytes += BytesOf(text, true);
    bytes += QByteArray(2, '\0');
    return SetBinary(name, bytes);
}

void RegKey::DeleteValue(const QString& name) const
{
    m_secondaryWrite.DeleteValue(name);
    m_primaryWrite.DeleteValue(name);
}

void RegKey::DeleteSubKey(const QString& path) const
{
    m_secondaryWrite.SubKey(path).DeleteKey();
    m_primaryWrite.SubKey(path).DeleteKey();
}

RegResult DeleteRegistryTree(const CRegistryKey& root, const QString& path)
{
    CRegistryTransaction transaction;
    const RegResult result = root.SubKey(path).DeleteTree();
    return transaction.Commit() == RegResult::Done ? result : RegResult::CantWrite;
}

RegResult CopyRegistryTree(const CRegistryKey& source, const CRegistryKey& targetParent, const QString& targetName)
{
    const CRegistryKey target = targetParent.SubKey(targetName);
    const bool intoItself
        = source.Root() == target.Root() && source.Path().compare(targetParent.Path(), Qt::CaseInsensitive) == 0;
    CRegistryTransaction transaction;
    const QStringList children = source.SubKeys(); // before the copy is one of them
    target.Create();
    for (const QString& name : source.Values())
        if (const std::optional<RegValue> value = source.Value(name))
            target.SetValue(name, value->type, value->data);
    for (const QString& name : children)
        if (!intoItself || name.compare(targetName, Qt::CaseInsensitive) != 0)
            CopyRegistryTree(source.SubKey(name), target, name);
    return transaction.Commit();
}

} // namespace orv
