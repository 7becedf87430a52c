// CCatalogWriter: the one thread of this program that stores scanned pictures in the catalog.
//
// Many threads read pictures, one writes: the catalog's tables are locked shortly and never by our own threads against
// each other. What another program holds is tried again until it is free.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Model/PictureImport.h"
#include "Common/Catalog/Records/CatalogResult.h"

#include <QByteArray>
#include <QSize>

#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <thread>

struct EncodedThumbnail {
    QByteArray bytes; // empty: none
    QSize size;
    bool isEmbedded = false; // the picture's own, which may be small
};

struct ScannedPicture {
    DirEntryRefCountPtr entry;
    PictureImport import; // its record has the facts of the file as they were when it was read
    EncodedThumbnail thumbnail;
    TriState ownWords{};  // HASORVDBSC: taken over, not wanted, or not read yet
    bool isDated = false; // its catalog date is just that of the file, for want of a better one
};

// When the catalog last saw the file.
[[nodiscard]] orv::FileTime GetScanned(const IDirEntry& entry);

class CCatalogWriter {
public:
    explicit CCatalogWriter(CDataManager& dataManager);
    ~CCatalogWriter(); // finishes what is in work; what waits is scanned again next time

    // Waits while too much is waiting already. `stored` comes on the writer's thread.
    using Stored = std::function<void(const CDirRefTable& entries, bool succeeded)>;
    void Store(std::vector<ScannedPicture> pictures, Stored stored, const std::stop_token& quit = {});
    // A better one than the catalog has. Never waits: when there is much to do it is dropped and made again some day.
    // `scanned`: before it was made. When the file was read again since, this may be the old picture, and isn't stored.
    void StoreThumbnail(const DirEntryRefCountPtr& entry, EncodedThumbnail thumbnail, orv::FileTime scanned);
    void WaitUntilStored(const std::stop_token& quit = {}); // everything that was handed over so far

private:
    struct Batch {
        std::vector<ScannedPicture> pictures;
        Stored stored;
        bool thumbnailsOnly = false;
    };
    void Work();
    void Write(Batch& batch);
    CatalogResult WriteRecords(std::vector<ScannedPicture>& pictures);
    void WriteThumbnails(const std::vector<ScannedPicture>& pictures);
    bool TakeOverAssignments(const std::vector<const ScannedPicture*>& pictures);

    CDataManager& m_dataManager;
    std::map<QString, int64_t> m_keywords, m_categories, m_collections; // ids by name or path; the writer's thread only
    std::mutex m_lock;                                                  // guards the three below
    std::condition_variable_any m_changed;
    std::deque<Batch> m_waiting;
    bool m_isWriting = false;
    bool m_stopping = false;
    std::thread m_thread; // last
};
