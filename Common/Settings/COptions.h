// COptions: hands out option groups, each loaded when it is first asked for and locked by itself.
//
//     if (options.Get<CFileListOptions>()->showGrid) ...
//
// Several of these live at once (one for each window group, and snapshots), each with groups of its own; they
// meet in the registry store, where each writes what was changed in it, and in HandChangesToAll. Any thread may ask.
#pragma once

#include "Common/Settings/COptionsTemplate.h"
#include "Common/Utils/LockedRefPtr.h"

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <typeindex>
#include <vector>

namespace orv {

// The settings of the main program.
inline constexpr char16_t ApplicationKeyPath[] = u"Software\\Orv Systems\\Mirell Hemlar\\250";

class COptions {
public:
    explicit COptions(const QString& keyPath = QString::fromUtf16(ApplicationKeyPath));
    ~COptions(); // saves the groups, except those that say otherwise
    COptions(const COptions&) = delete;
    COptions& operator=(const COptions&) = delete;

    // The group lives as long as its handles, also beyond this object. A group is made from its key path, or from
    // the COptions when it needs other groups. With a sub-key: one more group of that type, stored below it.
    template<typename Group>
    LockedRefPtr<Group> Get(const QString& subKey = {})
    {
        static_cast<void>(&s_known<Group>);
        std::lock_guard lock(m_lock);
        std::unique_ptr<Holder>& holder = m_groups[{typeid(Group), subKey}];
        if (!holder)
            holder = std::make_unique<HolderOf<Group>>(Make<Group>(subKey));
        return static_cast<HolderOf<Group>&>(*holder).handle;
    }

    [[nodiscard]] const QString& GetKeyPath() const { return m_keyPath; }

    void SaveAll();         // those that were asked for, as one write
    void RestoreDefaults(); // of all groups of the program, in memory; SaveAll() stores them
    // For a dialog that worked on a COptions of its own: what was changed here since the last save is stored, and
    // holds in every other COptions of the program at once. What else those have of their own stays.
    void HandChangesToAll();

private:
    struct Holder {
        virtual ~Holder() = default;
        virtual void Save(bool atEnd) = 0;
        virtual void HandChangesTo(COptions& other, const QString& subKey) = 0;
    };
    template<typename Group>
    struct HolderOf : Holder {
        explicit HolderOf(std::unique_ptr<Group> group)
            : handle(std::move(group))
        {
        }
        void Save(bool atEnd) override
        {
            const auto group = handle.Lock();
            if (!atEnd || group->SavesAtEnd())
                group->Save();
        }
        void HandChangesTo(COptions& other, const QString& subKey) override
        {
            const LockedRefPtr<Group> theirs = other.Get<Group>(subKey);
            const auto changed = handle.Lock();
            static_cast<COptionsTemplate&>(*theirs.Lock()).TakeChangesOf(*changed);
        }
        LockedRefPtr<Group> handle;
    };

    template<typename Group>
    std::unique_ptr<Group> Make(const QString& subKey)
    {
        std::unique_ptr<Group> group;
        if constexpr (std::is_constructible_v<Group, COptions&>)
            group = std::make_unique<Group>(*this);
        else
            group = std::make_unique<Group>(subKey.isEmpty() ? m_keyPath : m_keyPath + u'\\' + subKey);
        group->Load();
        static_cast<COptionsTemplate&>(*group).NoteLoaded();
        return group;
    }

    // Every group that the program asks for anywhere is known before main(), so that "restore defaults" reaches
    // those that nobody has asked for yet.
    template<typename Group>
    struct Known {
        Known()
        {
            Resetters().emplace_back([](COptions& options) { options.Get<Group>()->SetDefaults(); });
        }
    };
    template<typename Group>
    static inline const Known<Group> s_known;

    static std::vector<std::function<void(COptions&)>>& Resetters();
    void Save(bool atEnd);

    QString m_keyPath;
    std::recursive_mutex m_lock; // guards the list; a group may ask for another while it is made
    std::map<std::pair<std::type_index, QString>, std::unique_ptr<Holder>> m_groups;
};

} // namespace orv
