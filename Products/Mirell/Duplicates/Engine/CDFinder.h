// CDFinder: finds files that are there more than once, in one list of files and folders or between two of them.
//
//     if (finder.AddListItems(items, 0, progress) && finder.FindDupes(progress))
//         for (const CDupeList& group : finder.GetGroups()) …
//
// What belongs to a picture (sidecars, originals, developed copies) is never compared: it goes with its picture. Links
// are passed over, and a file that is reached in several ways is one file. The search is for a worker; the window looks
// at what it found when it has ended.
#pragma once

#include <QHash>
#include <QStringList>

#include <functional>
#include <vector>

struct CDFinderEntry {
    QString path;
    QString newName{}; // that it is going to get; empty: it keeps its own
    uint64_t size = 0;
    uint64_t device = 0, inode = 0;
    int list = 0;          // 0 or 1
    int depth = 0;         // of the item that it was found by
    bool isMarked = false; // for deletion
};

using CDupeList = std::vector<int>; // indices of entries, by path

struct FinderSelectionItem {
    QString path;
    bool isFolder = false;

    bool operator==(const FinderSelectionItem&) const = default;
};
using FinderItems = QList<FinderSelectionItem>;

class CDFinder {
public:
    enum class DupeType : uint32_t { Contents, Names };
    struct Options {
        DupeType type = DupeType::Contents;
        bool imagesOnly = true, twoLists = false;
        bool recursive = true, recursive2 = true; // the folders of each list with those below them
    };
    Options options;
    FinderItems secondList; // of the last search
    void LoadSettings();
    void SaveSettings() const;

    enum class Step { Looking, Beginnings, Contents };
    using Progress = std::function<bool(Step step, double part)>; // false: the person has cancelled. On several threads

    void Clear();
    // Both answer false when they were cancelled.
    bool AddListItems(const FinderItems& items, int list, const Progress& progress);
    bool FindDupes(const Progress& progress);

    [[nodiscard]] std::vector<CDFinderEntry>& GetEntries() { return m_entries; }
    [[nodiscard]] const std::vector<CDupeList>& GetGroups() const { return m_groups; }
    [[nodiscard]] const QStringList& GetUnreadable() const { return m_unreadable; } // files and folders

    // Another file of its group that stays and has the same contents, whatever was compared. Asks the disk, and reads
    // both files.
    using Condition = std::function<bool(const QString& copy)>;
    [[nodiscard]] bool HasCopyThatStays(int entry, const Condition& condition = {}) const;
    void Forget(const std::vector<int>& gone); // and groups of which only one file is left

private:
    bool AddFolder(const QString& folder, int list, int depth, const Progress& progress);
    void AddFile(CDFinderEntry file);
    bool CompareContents(std::vector<CDupeList>& groups, const Progress& progress);
    [[nodiscard]] bool MayBeDupes(const CDupeList& files) const; // enough of them, and from both lists
    void NoteGroups();
    template<class KeyOf>
    [[nodiscard]] std::vector<CDupeList> Split(const std::vector<CDupeList>& groups, KeyOf keyOf) const;

    std::vector<CDFinderEntry> m_entries;
    QHash<std::pair<quint64, quint64>, int> m_known; // by device and inode
    std::vector<CDupeList> m_groups;
    std::vector<int> m_groupOf; // of each entry; -1: none
    QStringList m_unreadable;
};
