// CPSPluginLoader: the filters of other makers, as pages beside our own. They run in a helper process (orv-filter).
//
// Looking for them loads each one once, which takes a second or two: never on the window's thread. What was found stays
// for as long as the program runs, since pages and recorded actions point at it.
#pragma once

#include "Common/ZozuDez/Filters/FilterDescription.h"

#include <deque>
#include <map>
#include <mutex>
#include <optional>

namespace orv {

class CPSPluginLoader {
public:
    static constexpr const char* Sheet = "PLUG_IN"; // the kind that a session opens, with the filter's number

    [[nodiscard]] static CPSPluginLoader& GetInstance();

    // Looks into the folders of the options, again only when others were chosen, or when `progress` stopped it.
    void ScanPlugIns(const Progress& progress = {});
    [[nodiscard]] bool IsScanned() const;

    // By the name of the folder in which they lie, each in the order of their names.
    using Menu = std::map<QString, std::multimap<QString, const FilterDescription*>>;
    [[nodiscard]] Menu BuildFilterMenu() const;

    [[nodiscard]] const FilterDescription* Find(int number) const;
    [[nodiscard]] const FilterDescription* Find(std::string_view name); // as recorded actions have it; may look for it

private:
    struct Entry {
        std::string name, category;
        FilterDescription page;
    };

    CPSPluginLoader() = default;
    [[nodiscard]] std::optional<std::vector<const Entry*>> ScanFolder(const QString& folder, const Progress& progress);
    [[nodiscard]] const Entry* Take(const QList<QByteArrayList>& lines);

    std::mutex m_scanning;     // one after the other
    mutable std::mutex m_lock; // guards what follows; an entry never changes
    std::deque<Entry> m_known; // of all scans
    std::vector<const Entry*> m_offered;
    std::optional<QStringList> m_folders;
};

} // namespace orv
