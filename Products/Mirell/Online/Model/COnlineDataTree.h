// COnlineDataTree: what the online storage holds, as far as it was looked into: a listing for each folder.
//
// Any thread may call it. Its files seem to lie in a folder, GetRoot, so that every list and tree shows them like
// others (Platform/ContainedFiles.h). They can be listed, and have small previews. Nothing reads the files themselves
// this way: a column of a list would bring down all of them. COnlineTransferController does, when a person wants it.
#pragma once

#include "Common/Platform/ContainedFiles.h"
#include "Products/Mirell/OnlineClient/COSAccessResults.h"

#include <QSize>
#include <QStringList>

#include <chrono>
#include <deque>
#include <functional>
#include <future>
#include <map>
#include <mutex>
#include <unordered_map>

class COnlineClientContext;
struct COSAItem;

// Uploads travel to folders or files of such names, which nobody sees here, and take their places from there.
inline constexpr QStringView OnlineArrivals = u".MirellDesk-arriving-";

enum class OnlineWork : uint8_t {
    None,
    Inside,    // something in the folder
    OnItself,  // it is being moved, renamed or deleted
    Uploading, // it isn't there yet
};

struct OnlineItem {
    bool isFolder = false, isPublic = false;
    int folderId = 0; // of the service; 0 for files, and for folders that it has just made
    uint64_t size = 0;
    orv::FileTime modified{}, created{};
    QSize pixels = {};
    OnlineWork work = OnlineWork::None;
    QString source = {}; // while it is uploaded: the file here, whose thumbnail stands in

    bool operator==(const OnlineItem&) const = default;
    // Tells a file from others that take its name later.
    [[nodiscard]] QString GetVersion() const;
};

class COnlineDataTree final : public orv::IContainedFiles {
public:
    static COnlineDataTree& Get();

    // Somebody has signed in: the storage lies in a folder of this name, if it can be one, and nothing is known of it
    // yet.
    void Open(COnlineClientContext& client, const QString& name);
    void Close(); // nothing is there any more; who waits gets an answer at once

    [[nodiscard]] QString GetRoot() const; // empty while nobody is signed in
    // How the service's client calls it, "//mirell-online-root/u7/Holiday/a.jpg", and back. Empty for other files.
    [[nodiscard]] QString ToClientPath(const QString& path) const;
    [[nodiscard]] QString FromClientPath(const QString& path) const;

    using Items = std::map<QString, OnlineItem>; // by their names
    struct Change {
        QString folder;
        QStringList added = {}, removed = {}, changed = {}; // names in it
        bool isFirst = false;                               // nothing of it was known before
        bool touchesFolders = false;                        // some came or went, or are known only now
        QString movedFrom = {}, movedTo = {};               // or this alone
    };
    // Is told of every change, on the thread that made it and outside the lock.
    void SetListener(std::function<void(const Change&)> listener);

    // `done` comes on a worker, or at once when the folder is known and needn't be read anew. Requests for one folder
    // are joined.
    enum class Listing {
        MayBeKnown,
        IsRecent,  // for who asks often
        IsCurrent, // likewise, but replaces what is in it: only big folders aren't listed each time
        IsNew,
        IsAskedNow, // likewise, but one that is on its way already may not know of the last change
    };
    using Listed = std::function<void(OnlineProblem)>;
    void Load(const QString& folder, Listing listing, Listed done);
    // For workers. A silent service is waited for as long as it `goesOn`.
    [[nodiscard]] OnlineProblem LoadAndWait(
        const QString& folder, Listing listing, const std::function<bool()>& goesOn = {});
    // For workers: any request, by the client's paths. What is known here doesn't follow.
    [[nodiscard]] COSAccessResults Request(const COSAItem& request, const std::function<bool()>& goesOn);
    [[nodiscard]] QString Describe(OnlineProblem problem) const; // of a listing, for people
    [[nodiscard]] bool IsLoading(const QString& folder) const;
    [[nodiscard]] bool IsKnown(const QString& folder) const;                        // what it holds
    [[nodiscard]] std::optional<Items> GetChildren(const QString& folder) const;    // a copy; nothing: not known yet
    [[nodiscard]] std::optional<OnlineItem> Find(const QString& path) const;        // never waits
    [[nodiscard]] QString FindById(int folderId) const;                             // its path, if it is known
    [[nodiscard]] QStringList Filter(const QStringList& paths, bool folders) const; // the folders, or the files
    // The name that a child of the folder has, when letter case doesn't count: to the service, they are the same.
    [[nodiscard]] QString FindTaken(const QString& folder, const QString& name) const;
    // Something in the folder, at any depth, is on its way up or being changed.
    [[nodiscard]] bool IsWorkedIn(const QString& folder) const;

    // After the service has done it. What lies in a folder that was moved is listed anew.
    void Put(const QString& path, const OnlineItem& item); // new, or changed
    void Remove(const QString& path);
    void Move(const QString& from, const QString& to);
    void SetWork(const QString& path, OnlineWork work);

    // As GetVersion of the item.
    [[nodiscard]] static QString GetVersion(const COnlineAssetRec& asset);
    [[nodiscard]] static orv::FileInfo ToFileInfo(const QString& path, const OnlineItem& item);

    // Files whose small pictures never came, or are others now, since the last call.
    [[nodiscard]] QStringList TakeMissedPreviews();

    // orv::IContainedFiles. On the window's thread they answer what is known.
    bool Has(const QString& path) override;
    orv::Result<orv::FileInfo> GetInfo(const QString& path) override;
    orv::Result<std::vector<Child>> List(const QString& path) override;
    orv::Result<std::unique_ptr<QFile>> Open(const QString& path) override;
    orv::Result<std::unique_ptr<QFile>> OpenPreview(const QString& path) override;
    [[nodiscard]] bool IsFar() const override { return true; }

private:
    COnlineDataTree() = default;

    struct Folder {
        bool isKnown = false, isLoading = false, isLate = false; // late: changed since it was asked for
        Items items;
        std::vector<Listed> waiting;
        std::chrono::steady_clock::time_point listed{};
    };
    [[nodiscard]] bool Ask(const QString& folder); // under the lock
    void ForgetBelow(const QString& folder);       // likewise
    void TakeListing(uint64_t session, const QString& folder, const COSAccessResults& results);
    void Tell(const Change& change);

    struct Preview {
        QString path;
        std::shared_ptr<std::promise<QByteArray>> done;
    };
    void AskForPreviews(); // under the lock

    mutable std::mutex m_lock; // guards what follows
    COnlineClientContext* m_client = nullptr;
    uint64_t m_session = 0; // counts
    QString m_host;         // stays when it is closed
    QString m_root, m_clientRoot;
    std::unordered_map<QString, Folder> m_folders; // by their paths
    std::function<void(const Change&)> m_listener;
    std::deque<Preview> m_previews; // wanted; the last one first
    int m_previewRequests = 0;
    QStringList m_missedPreviews;
};
