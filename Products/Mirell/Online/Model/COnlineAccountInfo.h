// COnlineAccountInfo: the account at the online storage: who is signed in, and what the service tells of them.
//
//     if (COnlineAccountInfo* account = COnlineAccountInfo::Open()) …       null without an address
//
// There is one in the program, made when something online is first opened; it lives until the last window has gone,
// also at another address. User-interface thread only, and no call waits for the service.
#pragma once

#include "Common/Settings/COnlineOptions.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Online/Model/IOnlineStorage.h"
#include "Products/Mirell/OnlineClient/COnlineClientContext.h"

#include <QDeadlineTimer>
#include <QObject>
#include <QTimer>
#include <QUrl>

class IApplication;

struct COnlineAccountProfile {
    QString accountId, profileId; // the second is part of public links
    QString firstName, lastName, screenName;
    int64_t totalSpace = 0, usedSpace = 0;
    int fileCount = 0, folderCount = 0, mostFolders = 100;
    int largestVideoMegabytes = 0; // -1: any; 0: none at all
    bool mayDownload = true, mayUpload = true;

    void Read(const QString& document); // what it doesn't name stays
    [[nodiscard]] bool IsStorageNearlyFull() const;
};

class COnlineAccountInfo : public QObject {
    Q_OBJECT

public:
    explicit COnlineAccountInfo(IApplication& application); // as a service
    explicit COnlineAccountInfo(std::shared_ptr<orv::COptions> options);
    ~COnlineAccountInfo() override;

    [[nodiscard]] static COnlineAccountInfo* Open();
    [[nodiscard]] static COnlineAccountInfo* GetOpen() { return s_open; } // only if it is there already
    static inline std::function<void()> s_onOpened = [] {};               // filled by the windows, which stand above

    [[nodiscard]] bool IsSignedIn() const { return m_isSignedIn; }
    [[nodiscard]] bool IsSigningIn() const { return m_isSigningIn; }
    [[nodiscard]] bool IsOffline() const { return m_isOffline; }
    [[nodiscard]] QString DescribeConnectionProblem() const; // why, for people
    [[nodiscard]] const COnlineAccountProfile& GetProfile() const { return m_profile; }
    [[nodiscard]] COnlineClientContext& Client() const { return *m_client; } // only while there is an address
    [[nodiscard]] orv::COptions& Options() const { return *m_options; }
    [[nodiscard]] IOnlineStorage* Storage() const { return m_storage.get(); } // null before the first sign-in

    // Ends with SignedIn or SignInFailed. False: somebody is signed in, or is being. The password is kept for the next
    // start only with `staysSignedIn`.
    bool SignIn(const QString& user, const QString& password, bool staysSignedIn);
    // With what was kept. Ends in the same way; false: nobody wanted to stay.
    bool SignInAgain();
    void ReadProfileAgain();
    void TakeProfile(const QString& document); // as answers to transfers bring it

    [[nodiscard]] bool MayEnd(OnlineLeave why, QWidget* owner);
    void SignOut(); // SignedOut comes, also when the service doesn't answer
    // Another address ends what was, without asking the old service. True: there was another.
    bool TakeSettings();

Q_SIGNALS:
    void SignedIn();
    // A sentence for people; empty when nothing was kept. Where the service has a page about it, that says more.
    void SignInFailed(const QString& why, const QUrl& page);
    void PasswordNotKept();
    void SignedOut();
    void SessionExpired(); // the service has ended it, and nobody stays signed in
    void ProfileChanged();
    void ServiceSilent(); // for some seconds. ConnectionLost may follow, or nothing
    void ConnectionLost();
    void ConnectionRestored();

private:
    void Connect(const OnlineService& service);
    void ApplyOptions();
    void Disconnect();
    void BeginSignIn(const QString& user, const QString& password, bool staysSignedIn);
    void OnSignInDone(const QString& user, const QString& password, bool staysSignedIn, const COLMResult& result);
    void OnSessionExpired();
    void RenewSession();
    void EndRenewal();
    void OnSilence();
    void OnNetworkChanged(bool isOffline);
    void OnSignedOut();
    void FailSignIn(const COLMResult& result);

    static inline COnlineAccountInfo* s_open = nullptr;

    const std::shared_ptr<orv::COptions> m_options;
    orv::UiPort m_port{this};
    std::unique_ptr<COnlineClientContext> m_client;
    std::unique_ptr<IOnlineStorage> m_storage; // uses the client
    COnlineAccountProfile m_profile;
    bool m_isSignedIn = false, m_isSigningIn = false, m_isOffline = false;

    // A lost session is renewed by itself, when somebody stays signed in.
    bool m_isRenewing = false, m_hasToldRenewal = false;
    QDeadlineTimer m_nextRenewal{0};
    QTimer m_renewal;
};
