// COnlineSyncList: the folders here that are kept the same as folders of the online storage, and their file.
//
// Pairs belong to one person at one address. Ids stay as they are while the program runs, and begin at 1.
#pragma once

#include <QSet>
#include <QString>

#include <cstdint>
#include <map>
#include <vector>

struct COnlineSyncFolderRec {
    // The numbers are stored.
    enum class Direction : int32_t { Up = 1, Down = 2, Both = 3 };

    QString localPath, onlinePath; // the second below the root: "Holiday/Rome"
    Direction direction = Direction::Up;
    bool mirrors = false;          // what the source hasn't goes at the target; not for Both
    bool withSubfolders = true;    // isn't stored
    int32_t uploadType = 0;        // 0: that of the options
    int32_t lastUploadType = 0;    // at the last run: after another choice, all go up again. 0 until the person was
                                   // asked which pictures may be replaced
    QString lastSynchronised = {}; // local time, fourteen digits
    QSet<QString> toldFilms = {};  // that the service doesn't take, as the person knows: whole paths
    QSet<QString> kept = {};       // names below the folders, in lower case, which the person didn't want replaced

    bool operator==(const COnlineSyncFolderRec&) const = default;
};

class COnlineSyncList {
public:
    int Add(const COnlineSyncFolderRec& pair); // answers its id
    void Update(int id, const COnlineSyncFolderRec& pair);
    void Remove(int id) { m_pairs.erase(id); }
    void Clear() { m_pairs.clear(); }

    [[nodiscard]] int FindByLocalPath(const QString& path) const; // 0: none; of several the first
    [[nodiscard]] int FindByOnlinePath(const QString& path) const;
    // The first pair that uploads to the online folder of this one, or the pair itself. Two would replace each other's
    // pictures; the window for pairs makes no such ones, but older lists have them.
    [[nodiscard]] int FindFirstUploader(int id) const;
    [[nodiscard]] std::vector<int> GetIds() const;
    [[nodiscard]] const COnlineSyncFolderRec& Get(int id) const { return m_pairs.at(id); }

    // As their file has them. False, and an empty list: the file is damaged.
    [[nodiscard]] QByteArray ToBytes() const;
    [[nodiscard]] bool FromBytes(const QByteArray& bytes);

private:
    std::map<int, COnlineSyncFolderRec> m_pairs;
};
