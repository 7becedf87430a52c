// COptionsTemplate: the base of an option group, a set of settings that belong together.
//
// A setting is one line: member, stored name, default. Loading, saving and "restore defaults" know it from there.
//
//     class CCompareOptions : public COptionsTemplate {
//     public:
//         using COptionsTemplate::COptionsTemplate;
//
//         Option<int> zoomMode{this, "CompareZoomMode", 3};
//         Option<bool> zoomLock{this, "CompareZoomLock", true};
//     };
//
//     options.Get<CCompareOptions>()->zoomMode = 2;
//
// Several windows and programs have the same group, so each writes only the values that were changed in it.
// CGenericOptions is the one to imitate for lists of rows: it overrides Load() and Save(), and has OwnValues.
#pragma once

#include "Common/Base/Values.h"
#include "Common/Utils/ItemId.h"
#include "Common/Utils/RegKey.h"

#include <QString>
#include <QStringList>

#include <memory>
#include <type_traits>
#include <vector>

namespace orv {

class COptionsTemplate;

enum class OnReset { ToDefault, Keep }; // what "restore defaults" does with a setting

class OptionBase {
public:
    OptionBase(const OptionBase&) = delete;
    OptionBase& operator=(const OptionBase&) = delete;

    virtual ~OptionBase() = default;

protected:
    OptionBase(COptionsTemplate* group, const char* name);

private:
    friend class COptionsTemplate;

    virtual void Load(const RegKey& key, const QString& name) = 0;
    virtual void Save(const RegKey& key, const QString& name) = 0;
    virtual void Reset() = 0;
    virtual void NoteLoaded() { }
    virtual void TakeChangeOf(const OptionBase& same) = 0; // the same member of another group

    const char* m_name;
};

// How each kind of value is stored: numbers, switches, enumerations and colours in 32 bits, 64-bit numbers as 8
// bytes, texts, real numbers as texts, places and lists of texts as bytes. What doesn't fit counts as missing.
namespace Stored {
uint32_t Load(const RegKey& key, const QString& name, uint32_t defaultValue);
int64_t Load(const RegKey& key, const QString& name, int64_t defaultValue);
double Load(const RegKey& key, const QString& name, double defaultValue);
QString Load(const RegKey& key, const QString& name, const QString& defaultValue);
ItemId Load(const RegKey& key, const QString& name, const ItemId& defaultValue);
QStringList Load(const RegKey& key, const QString& name, const QStringList& defaultValue);
void Save(const RegKey& key, const QString& name, uint32_t value);
void Save(const RegKey& key, const QString& name, int64_t value);
void Save(const RegKey& key, const QString& name, double value);
void Save(const RegKey& key, const QString& name, const QString& value);
void Save(const RegKey& key, const QString& name, const ItemId& value);
void Save(const RegKey& key, const QString& name, const QStringList& value);

template<typename T>
using Form = std::conditional_t<(std::is_integral_v<T> || std::is_enum_v<T>)&&sizeof(T) <= 4, uint32_t, T>;
} // namespace Stored

// One setting. It is used like the value itself; Get() and -> where a plain T is needed.
template<typename T>
class Option final : public OptionBase {
    using Form = Stored::Form<T>;

public:
    Option(COptionsTemplate* group, const char* name, T defaultValue = {}, OnReset onReset = OnReset::ToDefault)
        : OptionBase(group, name)
        , m_value(defaultValue)
        , m_stored(defaultValue)
        , m_default(std::move(defaultValue))
        , m_onReset(onReset)
    {
    }
    Option& operator=(T value)
    {
        m_value = std::move(value);
        return *this;
    }
    operator const T&() const { return m_value; } // NOLINT: that is what it is for
    [[nodiscard]] const T& Get() const { return m_value; }
    const T* operator->() const { return &m_value; }
    [[nodiscard]] const T& Default() const { return m_default; }

private:
    void Load(const RegKey& key, const QString& name) override
    {
        m_stored = m_value = static_cast<T>(Stored::Load(key, name, static_cast<Form>(m_default)));
    }
    void Save(const RegKey& key, const QString& name) override
    {
        if (std::exchange(m_stored, m_value) != m_value)
            Stored::Save(key, name, static_cast<Form>(m_value));
    }
    void TakeChangeOf(const OptionBase& same) override
    {
        if (const auto& other = static_cast<const Option&>(same); other.m_value != other.m_stored)
            m_stored = m_value = other.m_value;
    }
    void Reset() override
    {
        if (m_onReset == OnReset::ToDefault)
            m_value = m_default;
    }

    T m_value, m_stored, m_default;
    OnReset m_onReset;
};

// Plain members that a group loads and saves by itself, and that are written together or not at all:
//
//     OwnValues m_rows{this, title, rows};      in Save():   if (m_rows.TakeChange()) ...
class OwnValues final : public OptionBase {
public:
    template<typename... T>
    OwnValues(COptionsTemplate* group, T&... members) // NOLINT: arrays of them are filled from braces
        : OptionBase(group, "")
    {
        (m_members.push_back(std::make_unique<MemberOf<T>>(members)), ...);
    }
    [[nodiscard]] bool TakeChange(); // whether they have to be written; they count as written then

private:
    struct Member {
        virtual ~Member() = default;
        [[nodiscard]] virtual bool IsChanged() const = 0;
        virtual void Take(const Member& same) = 0; // as stored
    };
    template<typename T>
    struct MemberOf final : Member {
        explicit MemberOf(T& member)
            : value(member)
            , stored(member)
        {
        }
        [[nodiscard]] bool IsChanged() const override { return value != stored; }
        void Take(const Member& same) override { value = stored = static_cast<const MemberOf&>(same).value; }
        T& value;
        T stored;
    };

    void Load(const RegKey&, const QString&) override { }
    void Save(const RegKey&, const QString&) override { }
    void Reset() override { }
    void NoteLoaded() override;
    void TakeChangeOf(const OptionBase& same) override;
    [[nodiscard]] bool IsChanged() const;

    std::vector<std::unique_ptr<Member>> m_members;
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

    virtual void Load(); // COptions does it before anybody gets the group
    virtual void Save();
    virtual void SetDefaults(); // in memory only

    [[nodiscard]] CRegistryKey GetRootKey() const { return RegRoot::User; }
    [[nodiscard]] const QString& GetKeyPath() const { return m_keyPath; }

    // Whether the group is saved when its COptions goes. Some groups are saved on request only.
    [[nodiscard]] virtual bool SavesAtEnd() const { return true; }

protected:
    [[nodiscard]] RegKey OpenKey() const { return {RegRoot::User, m_keyPath}; }
    [[nodiscard]] RegKey OpenSubKey(const QString& name) const { return {RegRoot::User, m_keyPath + u'\\' + name}; }

private:
    friend class OptionBase;
    friend class COptions;

    void NoteLoaded();
    void TakeChangesOf(const COptionsTemplate& same); // another group of this type

    QString m_keyPath;
    std::vector<OptionBase*> m_options; // members of the derived group, in their order
};

} // namespace orv
