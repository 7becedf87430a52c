// CSessionFolder: the private folder in which one session keeps undo files, layer archives and the brush mask.
//
// It lies in the user's cache, since the temporary folder may be memory, and goes with the session. Folders that a
// dead process left behind go when the next session starts.
#pragma once

#include <QString>

#include <future>

namespace orv {

class CSessionFolder {
public:
    CSessionFolder();
    ~CSessionFolder();
    CSessionFolder(const CSessionFolder&) = delete;
    CSessionFolder& operator=(const CSessionFolder&) = delete;

    // Empty when it can't be made: then everything stays in memory.
    [[nodiscard]] const QString& GetPath() const { return m_path; }
    [[nodiscard]] QString Below(const QString& name) const { return m_path.isEmpty() ? m_path : m_path + u'/' + name; }

    static void RemoveAbandoned(); // waits for the disk

private:
    QString m_path;
    int m_lock = -1; // the open folder; its lock tells others that we live
    std::future<void> m_cleaning;
};

} // namespace orv
