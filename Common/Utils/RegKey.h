// RegKey: the program's way to its settings; one key path on up to two branches.
//
// Reads ask the primary branch, then the secondary. Writes go to the primary branch and, when that can't be
// written, to the secondary; a successful primary write removes the stale copy from the secondary branch.
// Several writes that belong together stand under one CRegistryTransaction.
#pragma once

#include "Common/Platform/RegistryStore.h"

namespace orv {

class RegKey {
public:
    RegKey() = default; // all branches empty
    RegKey(RegRoot root, const QString& path) { Open(root, path); }

    // One branch. A missing key is made by the first write.
    void Open(const CRegistryKey& root, const QString& path);
    void OpenSubKey(const RegKey& parent, const QString& path); // of both branches; parent may be this key

    // For a settings key with the machine's defaults behind it; the user's values are the ones that change.
    void OpenWithMachineDefaults(const QString& path)
    {
        Open(RegRoot::User, path);
        m_secondaryRead = CRegistryKey(RegRoot::Machine, path);
    }

    // Branch by branch, for a key that is made at once; the result tells whether it is there.
    void OpenWithRoots(const CRegistryKey& primaryRead, const CRegistryKey& primaryWrite,
        const CRegistryKey& secondaryRead, const CRegistryKey& secondaryWrite, const QString& path);
    RegResult OpenPrimaryRead(const CRegistryKey& root, const QString& path);
    RegResult OpenPrimaryWrite(const CRegistryKey& root, const QString& path);
    RegResult OpenSecondaryRead(const CRegistryKey& root, const QString& path);
    RegResult OpenSecondaryWrite(const CRegistryKey& root, const QString& path);
    void Close();

    // Missing or unsuitable values answer the default (none, 0, an empty text).
    [[nodiscard]] std::optional<QByteArray> QueryValue(const QString& name) const; // bytes of any type
    [[nodiscard]] std::optional<QString> GetString(const QString& name) const;     // empty is a value too
    [[nodiscard]] QString GetString(const QString& name, const QString& defaultText) const;
    [[nodiscard]] uint32_t GetDWORD(const QString& name, uint32_t defaultValue) const;
    [[nodiscard]] uint64_t GetQWORD(const QString& name) const;
    RegResult GetMultiString(const QString& name, QStringList& texts) const;

    // Names of the secondary branch are listed only when the primary has none.
    [[nodiscard]] QStringList EnumSubKeys() const;
    [[nodiscard]] QStringList EnumValues() const;

    RegResult SetValue(const QString& name, QByteArrayView data, RegType type) const;
    RegResult SetDWORD(const QString& name, uint32_t value) const;
    RegResult SetQWORD(const QString& name, uint64_t value) const;
    RegResult SetBinary(const QString& name, QByteArrayView data) const;
    RegResult SetString(const QString& name, const QString& text) const;
    RegResult SetMultiString(const QString& name, const QStringList& texts) const;

    void DeleteValue(const QString& name) const;
    void DeleteSubKey(const QString& path) const; // only without sub-keys of its own

private:
    static RegResult OpenOne(CRegistryKey& role, const CRegistryKey& root, const QString& path, bool create);

    CRegistryKey m_primaryRead, m_secondaryRead, m_primaryWrite, m_secondaryWrite;
};

RegResult DeleteRegistryTree(const CRegistryKey& root, const QString& path);
RegResult CopyRegistryTree(const CRegistryKey& source, const CRegistryKey& targetParent, const QString& targetName);

} // namespace orv
