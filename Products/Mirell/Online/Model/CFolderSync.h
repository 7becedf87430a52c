// CFolderSync: makes one pair of folders the same, on a worker: lists both sides, has the queues bring over what is
// missing or older, waits for that, and at last deletes what is to go.
#pragma once

#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Online/Model/COnlineSyncList.h"
#include "Products/Mirell/Online/Model/COnlineTransferController.h"

#include <stop_token>

class CFolderSync {
public:
    // The port leads to the thread of the controller and the operations.
    CFolderSync(COnlineSyncFolderRec pair, CDataManager& dataManager, COnlineTransferController& transfers,
        COnlineItemOperations& operations, orv::UiPort port, std::stop_token quit);

    // What wasn't done, for people; empty: all was, or the person has cancelled it.
    [[nodiscard]] QString Run();
    [[nodiscard]] bool IsGivenUp() const { return m_isGivenUp; }
    // Both folders were compared, and the person was asked what may be replaced: from now on, only what was kept needs
    // a question.
    [[nodiscard]] bool IsAgreed() const { return m_isAgreed; }
    [[nodiscard]] const QSet<QString>& GetKept() const { return m_kept; }
    [[nodiscard]] UploadType GetUploadType() const { return m_type; }
    // After that: those that stay here, and the names of the ones that people don't know of yet.
    [[nodiscard]] const QSet<QString>& GetFilms() const { return m_films; }
    [[nodiscard]] QStringList GetNewFilms() const;
    [[nodiscard]] static QString DescribeFilms(QStringList names);

    // The first time, for people: what stays behind because the other side has newer files of the same names. These may
    // be other pictures, which nobody would miss before it is too late. Empty: none.
    [[nodiscard]] QString DescribeOlder() const;

    struct Item { // below the folder
        QString name;
        QString path; // whole
        orv::FileTime modified{};
        int64_t size = 0;
        UploadType type = UploadType::Original;
    };
    using Items = std::map<QString, Item>; // by their names in lower case: to the service these are the same
    struct Plan {
        std::vector<std::pair<Item, QString>> up, down; // and its name at the target
        QStringList deletedOnline, deletedHere;         // whole paths
        QStringList older;                              // names of those that the other side has newer
    };
    // `all`: those that are on both sides go up again, too, unless they are newer online.
    [[nodiscard]] static Plan Compare(
        const COnlineSyncFolderRec& pair, const Items& here, const Items& online, bool all);

private:
    [[nodiscard]] QString ListHere(Items& items);
    [[nodiscard]] QString ListOnline(const QString& folder, const QString& below, Items& items);
    void AskAboutTaken(Plan& plan, const Items& online);
    [[nodiscard]] QString Transfer(const Plan& plan, const Items& online);
    [[nodiscard]] QString WaitFor(TransferKind kind, const std::vector<uint32_t>& ids);
    [[nodiscard]] QString Delete(const Plan& plan);
    [[nodiscard]] QString DeleteOnline(const QStringList& paths);
    [[nodiscard]] QString DeleteEmptyFolders();

    const COnlineSyncFolderRec m_pair;
    CDataManager& m_dataManager;
    COnlineTransferController& m_transfers;
    COnlineItemOperations& m_operations;
    const orv::UiPort m_port;
    const std::stop_token m_quit;
    const QString m_online; // the folder's path
    UploadType m_type = UploadType::Original;
    UploadRules m_rules{};
    bool m_isGivenUp = false, m_isAgreed = false;
    QStringList m_badNames;      // here: the service can't keep them
    QStringList m_skipped;       // the person keeps what the target has of the same name
    QSet<QString> m_kept;        // see the pair
    QStringList m_older;         // at the source: the target has newer ones of the same names
    QSet<QString> m_films;       // here: the service doesn't take them
    QStringList m_onlineFolders; // below the folder, each behind the one that it is in
};
