// CWebPage: one page, with its way from the page's scripts to the program.
//
// The scripts' calls go through a channel, so they arrive some time after they were made. The page tells when the last
// one has left; only then does the host hear that the document is complete.
#pragma once

#include "Common/WebView/IWebEngine.h"

#include <QPointer>
#include <QTimer>
#include <QWebEnginePage>
#include <QWebEngineUrlRequestInterceptor>
#include <QWebEngineView>

class CTrustedCertificates;

// What the page's scripts see of the program. They can only knock: whoever doesn't know the word isn't heard.
class CPageBridge : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;
    Q_INVOKABLE void Call(const QString& word, const QString& name, const QString& arguments)
    {
        Q_EMIT Called(word, name, arguments);
    }

Q_SIGNALS:
    void Called(const QString& word, const QString& name, const QString& arguments);
};

// What the page's scripts send by themselves.
class CScriptRequests final : public QWebEngineUrlRequestInterceptor {
public:
    explicit CScriptRequests(IWebPageHost& host)
        : m_host(host)
    {
    }
    void interceptRequest(QWebEngineUrlRequestInfo& request) override
    {
        if (request.resourceType() == QWebEngineUrlRequestInfo::ResourceTypeXhr && !m_host.MayScriptsSend())
            request.block(true);
    }

private:
    IWebPageHost& m_host;
};

class CWebPage final
    : public QWebEnginePage
    , public IWebPage {
    Q_OBJECT
public:
    CWebPage(QWebEngineProfile* profile, const CTrustedCertificates& trusted, IWebPageHost& host, QWidget* parent);
    ~CWebPage() override;

    QWidget* Widget() override { return m_view; }
    void Open(const QUrl& address) override { load(address); }
    QUrl GetAddress() const override { return url(); }
    void SetCalls(const QUrl& service, const QStringList& names) override;
    void SetBackground(const QColor& colour) override { setBackgroundColor(colour); }
    void GoBack() override { triggerAction(Back); }
    void GoForward() override { triggerAction(Forward); }
    void Reload() override { triggerAction(QWebEnginePage::Reload); }
    bool CanGoBack() const override { return action(Back)->isEnabled(); }
    bool CanGoForward() const override { return action(Forward)->isEnabled(); }

protected:
    bool acceptNavigationRequest(const QUrl& address, NavigationType type, bool isMainFrame) override;
    void javaScriptAlert(const QUrl& origin, const QString& text) override;
    bool javaScriptConfirm(const QUrl& origin, const QString& text) override;
    bool javaScriptPrompt(const QUrl&, const QString&, const QString&, QString*) override { return false; }
    void javaScriptConsoleMessage(
        JavaScriptConsoleMessageLevel level, const QString& text, int line, const QString& source) override;

private:
    void Follow(const CTrustedCertificates& trusted);
    void OnLoading(const QWebEngineLoadingInfo& info);
    void OnCalled(const QString& word, const QString& name, const QString& arguments);
    void TellComplete();

    IWebPageHost& m_host;
    QPointer<QWebEngineView> m_view;
    CScriptRequests m_requests;
    CPageBridge m_bridge;
    const QString m_word; // of this page alone
    QUrl m_service;
    QUrl m_loaded;     // whose last calls may still be on their way
    QTimer m_patience; // with them
};
