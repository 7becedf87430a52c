// CSyncEngine: brings a folder to another one. What is new is copied, and nothing is ever deleted.
//
// Every copy is read back from the disk before it takes its name; what it replaces goes to the trash. A run that was
// killed leaves whole files only, and the next one goes on.
#pragma once

#include "Common/Platform/Files.h"
#include "Products/Mirell/Sync/Engine/SyncJob.h"

#include <functional>
#include <mutex>

enum class SyncAnswer { Skip, Replace, Stop };

struct SyncReport {
    int copied = 0, unchanged = 0;
    QStringList left; // they differ, and stayed as they are at the destination
    struct Problem {
        QString path, reason;
    };
    std::vector<Problem> problems; // these files weren't brought over
    bool wasStopped = false;       // by the person, or because of a problem
    int notReached = 0;            // files that were still to come then
    QString failure;               // nothing was done
};

class CSyncEngine {
public:
    // Called on several threads, but only one at a time.
    struct Host {
        std::function<bool()> goOn = [] { return true; };
        std::function<void(const QString& path, uint64_t done, uint64_t total)> onProgress = [](auto&&...) {};
        std::function<void(const QString& line)> onDone = [](auto&&...) {}; // for a log
        // About a copy that differs. Without it nobody is there, and such a copy stays.
        std::function<SyncAnswer(const QString& source, const QString& copy, int left)> ask = {};
    };
    CSyncEngine(const SyncJobSettings& settings, Host host);

    SyncReport Run();

private:
    struct Item {
        QString path; // below both folders
        orv::FileInfo info;
        bool replaces = false; // decided
    };

    [[nodiscard]] QString Source(const QString& path) const;
    [[nodiscard]] QString Target(const QString& path) const;
    [[nodiscard]] bool MayGoOn();
    [[nodiscard]] bool CheckDestination();
    void Stop();

    [[nodiscard]] QString Begin();
    void Compare(const QString& folder);
    void CompareFile(const QString& path, const orv::FileInfo& info);
    void BringLink(const QString& path);
    void BringAll(const std::vector<Item>& items);
    void Bring(const Item& item);
    void Decide(const Item& item, const orv::FileInfo& there);
    orv::Result<> Copy(const Item& item);
    void AskForRest();

    void Miss();
    void Leave(const QString& path);
    void Fail(const QString& path, const QString& reason);

    const SyncJobSettings m_settings;
    const Host m_host;
    orv::FileInfo m_root; // of the destination: another disk in its place isn't written
    bool m_ignoresCase = false;
    std::vector<std::pair<QString, QString>> m_madeFolders; // and where each comes from
    std::vector<Item> m_items;

    std::mutex m_lock; // guards what follows, and calls of the host
    std::vector<Item> m_toAsk;
    uint64_t m_done = 0, m_total = 0;
    SyncReport m_report;
};
