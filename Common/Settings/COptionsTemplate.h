// COptionsTemplate: the base of an option group, a set of settings that belong together.
//
// A group declares its values as plain members and tells name, default and member once, in Exchange(); loading,
// saving and resetting all use that one declaration:
//
//     class CCompareOptions : public COptionsTemplate {
//     public:
//         using COptionsTemplate::COptionsTemplate;
//         int zoomMode = 0;
//         QString lastFolder;
//     protected:
//         void Exchange(OptionsExchange& x) override
//         {
//             x("ZoomMode", zoomMode, 1);
//             x("LastFolder", lastFolder);
//         }
//     };
//
//     options.Get<CCompareOptions>()->zoomMode = 2;
//
// A member is called as its stored value, with a small first letter. CFileListOptions is the one to imitate for
// lists of rows and sub-keys.
#pragma once

#include "Common/Base/Values.h"
#include "Common/Utils/ItemId.h"
#include "Common/Utils/RegKey.h"

#include <QString>

#include <concepts>
#include <type_traits>

namespace orv {

enum class OnReset { ToDefault, Keep }; // what "restore defaults" does with a value

// Reads, writes or resets one value after the other, as the caller of Exchange() wants it.
class OptionsExchange {
public:
    enum class Mode { Load, Save, Reset };

    OptionsExchange(Mode mode, const RegKey& key)
        : m_mode(mode)
        , m_key(key)
    {
    }
    [[nodiscard]] Mode GetMode() const { return m_mode; }
    [[nodiscard]] const RegKey& Key() const { return m_key; } // for what has a form of its own

    // Switches, numbers, enumerations and colours: 32 bits.
    template<typename T>
    requires(std::is_integral_v<T> || std::is_enum_v<T>) void operator()(
        const char* name, T& member, std::type_identity_t<T> defaultValue, OnReset onReset = OnReset::ToDefault)
    {
        auto value = static_cast<uint32_t>(member);
        Number(name, value, static_cast<uint32_t>(defaultValue), onReset);
        member = static_cast<T>(value);
    }

    // A text keeps what the constructor gave it when none is stored.
    void operator()(const char* name, QString& member, const QString& resetText, OnReset onReset = OnReset::ToDefault);
    void operator()(const char* name, QString& member) { (*this)(name, member, {}, OnReset::Keep); }

    void operator()(const char* name, double& member, double defaultValue, OnReset onReset = OnReset::ToDefault);
    void operator()(const char* name, ItemId& member, OnReset onReset = OnReset::Keep);
    void operator()(const char* name, QStringList& member, OnReset onReset = OnReset::Keep);

    // A fixed array or record of plain numbers; one of another length counts as missing.
    void Bytes(const char* name, void* member, size_t size);

private:
    void Number(const char* name, uint32_t& value, uint32_t defaultValue, OnReset onReset);

    Mode m_mode;
    const RegKey& m_key;
};

class COptionsTemplate {
public:
    explicit COptionsTemplate(const QString& keyPath)
        : m_keyPath(keyPath)
    {
    }
    virtual ~COptionsTemplate() = default;
    COptionsTemplate(const COptionsTemplate&) = delete;
    COptionsTemplate& operator=(const COptionsTemplate&) = delete;

    virtual void Load();        // missing values get their defaults
    virtual void Save();        // as one write
    virtual void SetDefaults(); // in memory only

    [[nodiscard]] CRegistryKey GetRootKey() const { return RegRoot::User; }
    [[nodiscard]] const QString& GetKeyPath() const { return m_keyPath; }

    // Whether the group is saved when its COptions goes. Some groups are saved on request only.
    [[nodiscard]] virtual bool SavesAtEnd() const { return true; }

protected:
    virtual void Exchange(OptionsExchange& exchange) = 0;

private:
    QString m_keyPath;
};

} // namespace orv
