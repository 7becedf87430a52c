// CWebViewerCtrl: pages of a web service in a window of ours.
//
//     if (const QString problem = m_viewer->Prepare(service); !problem.isEmpty()) …    say it instead
//     m_viewer->SetExternal({{u"LoginUser"_s, [this](const QVariantList& what) { … }}});
//     m_viewer->Navigate(page);
//
// Only the service's own scheme, host and port is shown, and only its scripts reach the functions, as window.external.
// Links to elsewhere open in the desktop's browser or mail program. The web library is loaded by Prepare, not before.
#pragma once

#include "Common/WebView/IWebEngine.h"
#include "Common/WebView/WebNavigationHooks.h"

#include <QMap>
#include <QWidget>

struct WebService {
    QUrl address;                     // "https://host:port"
    QString trustedCertificates = {}; // a file, for a private service; empty: those of the system alone

    bool operator==(const WebService&) const = default;
};

[[nodiscard]] bool IsSameOrigin(const QUrl& a, const QUrl& b); // scheme, host and port

class CWebViewerCtrl
    : public QWidget
    , private IWebPageHost {
    Q_OBJECT
public:
    explicit CWebViewerCtrl(QWidget* parent = nullptr);
    ~CWebViewerCtrl() override;

    // What keeps this computer from showing pages, as a sentence for people; else empty. Loads nothing.
    [[nodiscard]] static QString FindProblem();
    // The same for a service.
    [[nodiscard]] QString Prepare(const WebService& service);
    // What takes time of the first Prepare; for a worker, before it.
    static void LoadLibrary();

    [[nodiscard]] WebNavigationHooks& Hooks() { return m_hooks; }
    // The calls answer true to the page at once. Arguments are texts, numbers, switches.
    using Calls = QMap<QString, std::function<void(const QVariantList&)>>;
    void SetExternal(Calls calls);
    void SetMessageCaption(const QString& caption) { m_caption = caption; }

    // The program's own page, which shows that something comes, and then lets the hook "GOTO_URL" open the address.
    // A word in place of an address calls the hook of that word.
    bool NavigateThroughLoadingPage(const QUrl& address);
    bool NavigateToMarker(const QString& word);
    bool Navigate(const QUrl& address); // false: it isn't prepared, or the service has no such address
    // The address behind "GOTO_URL=", as it was written; empty unless it leads to the service.
    [[nodiscard]] QUrl ForwardedAddress(const QUrl& address) const;

    void GoBack();
    void GoForward();
    void Reload();
    [[nodiscard]] bool CanGoBack() const { return m_page && m_page->CanGoBack(); }
    [[nodiscard]] bool CanGoForward() const { return m_page && m_page->CanGoForward(); }
    static void ForgetCookies(); // of all services, as a sign-out does

Q_SIGNALS:
    void PageDied(); // nothing is shown any more; Navigate brings a new page

protected:
    void changeEvent(QEvent* event) override;

private:
    bool MayNavigate(const QUrl& address, bool isMainFrame, WebWay way) override;
    bool MayScriptsSend() override { return IsTrustUnchanged(m_page->GetAddress(), WebWay::Link); }
    void OnProgress(int percent) override { m_hooks.TellProgress(percent); }
    void OnDocumentComplete(const QUrl& address) override;
    void OnNavigateError(const QUrl& address, WebFailure why) override;
    void OnCall(const QString& name, const QVariantList& arguments) override;
    bool OnMessage(const QString& text, bool isQuestion) override;
    void OnPageDied() override { Q_EMIT PageDied(); }

    [[nodiscard]] bool IsOwnPage(const QUrl& address) const;
    [[nodiscard]] bool IsTrustUnchanged(const QUrl& address, WebWay way);
    void Open(const QUrl& address);
    void ShowTheme();

    WebNavigationHooks m_hooks;
    Calls m_calls;
    QString m_caption;
    QUrl m_service;
    QString m_trustedFile;   // with certificates
    int m_trust = 0;         // the web engine's number for them
    bool m_isUnsent = false; // what was typed into a form
    std::unique_ptr<IWebPage> m_page;
};
