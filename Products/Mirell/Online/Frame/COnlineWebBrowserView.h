// COnlineWebBrowserView: the online storage's own pages, and what they ask of the program.
//
// Words in an address tell what comes next: "GOTO_HOME_PAGE" and the like, in those of the service and of the page that
// shows while one is loading. The service's user and the program's are kept the same person.
#pragma once

#include "Products/Mirell/Online/Frame/ServicePages.h"
#include "Products/Mirell/Online/Model/COnlineAccountInfo.h"

#include <QTimer>

class COnlineWebBrowserView : public QWidget {
    Q_OBJECT
public:
    COnlineWebBrowserView();

    // What keeps pages from being shown, as a sentence; else empty.
    [[nodiscard]] QString Open(const CServicePages& pages, COnlineAccountInfo& account);
    [[nodiscard]] bool IsOpen() const { return m_isOpen; }

    void LoadStartPage();             // finds out who is signed in at the service, and goes on from there
    void ShowFirst(const QUrl& page); // now, or as soon as that is known
    void ShowPage(const QUrl& address);
    void ShowHome();
    void ShowFolder(uint32_t folderId);
    void ShowSignOut(); // the program has signed out, or does now
    [[nodiscard]] CWebViewerCtrl& Viewer() { return m_viewer; }

Q_SIGNALS:
    void UploadWanted(const QString& folder); // in the program's own list in place of the service's page
    void SignOutWanted();                     // by a link on a page, which waits for ShowSignOut
    void Unreachable(WebFailure why);
    void PageLate(); // nothing of it has come for seconds. PageCame may follow
    void PageCame();
    void PageDied();
    void Progress(int percent); // 100: nothing is loading

protected:
    void showEvent(QShowEvent* event) override;

private:
    enum class User { Unknown, Same, Other }; // who is signed in at the service, beside who was here last

    void TakeCalls();
    void TakeMarkers();
    void ShowFirstPage(); // the one to sign in, or that of whoever has
    void ShowThroughLoadingPage(const QUrl& address);
    void CheckUser(const QString& hash);
    void SignInByItself();
    void TakeUpload(const QUrl& address);
    void ReadFoldersAgain(const QString& ids);

    CWebViewerCtrl m_viewer;
    std::optional<CServicePages> m_pages;
    COnlineAccountInfo* m_account = nullptr; // from Open on
    QUrl m_wanted;                           // in place of the first page
    User m_user = User::Unknown;
    bool m_isOpen = false;
    bool m_isSigningOut = false;
    bool m_isSigningInByItself = false;
    bool m_hasShownPage = false;
    bool m_isPageDue = false; // as soon as somebody looks
    bool m_isUploadNoticeDue = true;
    QTimer m_patience;       // with a page that doesn't come
    bool m_isComing = false; // something of it is there
};
