// The web library, set up so that the program's other windows don't notice it.
#include "Common/WebView/Module/CTrustedCertificates.h"
#include "Common/WebView/Module/CWebPage.h"

#include <QCoreApplication>
#include <QQuickWindow>
#include <QtWebEngineQuick>
#include <QWebEngineCookieStore>
#include <QWebEngineProfile>
#include <QWebEngineSettings>

using namespace Qt::StringLiterals;

namespace {

class CWebEngine final : public IWebEngine {
public:
    CWebEngine()
    {
        // With the graphics card, the window around a page is destroyed and made anew, and without a driver the
        // program ends.
        constexpr char flags[] = "QTWEBENGINE_CHROMIUM_FLAGS";
        const QByteArray own = qgetenv(flags);
        qputenv(flags, own + " --disable-gpu");
        QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
        // Else it makes a context that nobody uses, for which the drivers and their compiler are loaded: half of the
        // time that the first page takes. Programs that are started from here shall have theirs.
        constexpr char drivers[] = "QT_XCB_GL_INTEGRATION";
        const QByteArray ownDrivers = qgetenv(drivers);
        qputenv(drivers, "none");
        QtWebEngineQuick::initialize();
        ownDrivers.isNull() ? qunsetenv(drivers) : qputenv(drivers, ownDrivers);

        // The profile must go before the application does, and after its pages.
        QObject::connect(qApp, &QCoreApplication::aboutToQuit, qApp, [this] { m_isEnding = true; });
    }

    std::unique_ptr<IWebPage> MakePage(IWebPageHost& host, QWidget* parent) override
    {
        if (!m_profile)
            MakeProfile();
        return std::make_unique<CWebPage>(m_profile.get(), m_trusted, host, parent);
    }
    void ForgetCookies() override
    {
        if (m_profile)
            m_profile->cookieStore()->deleteAllCookies();
    }
    int SetTrustedCertificates(const QString& path) override
    {
        if (m_trusted.Read(path)) {
            ++m_changesOfTrust;
            if (m_profile)
                m_past.push_back(std::move(m_profile)); // pages may still have it
        }
        return m_changesOfTrust;
    }

private:
    // A profile accepts for ever what it has accepted once.
    void MakeProfile()
    {
        m_profile = std::make_unique<QWebEngineProfile>(); // without a name: nothing is stored
        m_profile->setSpellCheckEnabled(false);
        using Settings = QWebEngineSettings;
        QWebEngineSettings& settings = *m_profile->settings();
        for (const auto off : {Settings::ErrorPageEnabled, Settings::PluginsEnabled, Settings::PdfViewerEnabled,
                 Settings::DnsPrefetchEnabled, Settings::HyperlinkAuditingEnabled,
                 Settings::LocalContentCanAccessFileUrls, Settings::NavigateOnDropEnabled})
            settings.setAttribute(off, false);
    }

    std::unique_ptr<QWebEngineProfile> m_profile;
    std::vector<std::unique_ptr<QWebEngineProfile>> m_past;
    CTrustedCertificates m_trusted;
    int m_changesOfTrust = 0;
    bool m_isEnding = false;
};

} // namespace

[[gnu::visibility("default")]] IWebEngine* orv_web_engine()
{
    static CWebEngine* const s_engine = new CWebEngine;
    return s_engine;
}
