// IWebEngine: what the module of the web library does, and what it asks. Windows take a CWebViewerCtrl.
//
// The library has 200 MB, so no program is linked with it, and it needn't be installed: PlugIns/WebView.so is loaded
// when a first page is shown. All of it belongs to the window's thread.
#pragma once

#include <QUrl>
#include <QVariantList>

#include <memory>

class QColor;
class QWidget;

// Why a page didn't come.
enum class WebFailure { NoNetwork, NoSuchHost, NoAnswer, NotTrusted, Refused };

// What leads to an address.
enum class WebWay { Link, Form, Redirect };

// The control that shows the page.
class IWebPageHost {
public:
    virtual bool MayNavigate(const QUrl& address, bool isMainFrame, WebWay way) = 0;
    virtual bool MayScriptsSend() = 0;
    virtual void OnProgress(int percent) = 0;
    // Everything that the page's scripts called while it loaded has arrived before.
    virtual void OnDocumentComplete(const QUrl& address) = 0;
    virtual void OnNavigateError(const QUrl& address, WebFailure why) = 0;
    virtual void OnCall(const QString& name, const QVariantList& arguments) = 0; // a script calls the program
    virtual bool OnMessage(const QString& text, bool isQuestion) = 0;            // a script's message; true: OK
    virtual void OnPageDied() = 0;                                               // its process has ended

protected:
    ~IWebPageHost() = default;
};

class IWebPage {
public:
    virtual ~IWebPage() = default;

    [[nodiscard]] virtual QWidget* Widget() = 0; // belongs to its parent
    virtual void Open(const QUrl& address) = 0;
    [[nodiscard]] virtual QUrl GetAddress() const = 0; // what it shows
    // Pages of this address's scheme, host and port see the names as functions of window.external; no others do.
    virtual void SetCalls(const QUrl& service, const QStringList& names) = 0;
    virtual void SetBackground(const QColor& colour) = 0; // until a page has painted

    virtual void GoBack() = 0;
    virtual void GoForward() = 0;
    virtual void Reload() = 0;
    [[nodiscard]] virtual bool CanGoBack() const = 0;
    [[nodiscard]] virtual bool CanGoForward() const = 0;
};

class IWebEngine {
public:
    // All pages share their cookies, which are never written to the disk.
    [[nodiscard]] virtual std::unique_ptr<IWebPage> MakePage(IWebPageHost& host, QWidget* parent) = 0;
    virtual void ForgetCookies() = 0;
    // A file with certificates that are trusted beside those of the system; empty: none. Answers another number than
    // before when they are others, even in a file of the same name: a page that was made before goes on accepting what
    // it has accepted.
    [[nodiscard]] virtual int SetTrustedCertificates(const QString& path) = 0;

protected:
    ~IWebEngine() = default;
};

extern "C" IWebEngine* orv_web_engine(); // of the module
