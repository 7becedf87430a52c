#include "Common/WebView/Module/CWebPage.h"

#include "Common/WebView/Module/CTrustedCertificates.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLoggingCategory>
#include <QUuid>
#include <QWebChannel>
#include <QWebEngineCertificateError>
#include <QWebEngineLoadingInfo>
#include <QWebEngineNewWindowRequest>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>

using namespace Qt::StringLiterals;

namespace {

Q_LOGGING_CATEGORY(logPage, "orv.web.page")

constexpr char16_t s_lastCall[] = u"#last";
constexpr int s_patienceMs = 2000;

// Chromium's numbers of network errors.
WebFailure FailureOf(const QWebEngineLoadingInfo& info)
{
    constexpr int networkChanged = -21, noSuchHost = -105, noNetwork = -106, noSuchHostNow = -137;
    constexpr int firstOfCertificates = -200, lastOfCertificates = -299;
    const int code = info.errorCode();
    if (info.errorDomain() == QWebEngineLoadingInfo::HttpStatusCodeDomain)
        return WebFailure::Refused;
    if (code <= firstOfCertificates && code >= lastOfCertificates)
        return WebFailure::NotTrusted;
    return code == noNetwork || code == networkChanged ? WebFailure::NoNetwork
        : code == noSuchHost || code == noSuchHostNow  ? WebFailure::NoSuchHost
                                                       : WebFailure::NoAnswer;
}

QString OriginOf(const QUrl& address) // as the page's scripts know it
{
    const bool isUsual = address.port() == -1 || address.port() == (address.scheme() == u"http"_s ? 80 : 443);
    return address.scheme() + u"://"_s + address.host(QUrl::FullyEncoded)
        + (isUsual ? QString() : u":%1"_s.arg(address.port()));
}

// %1 the channel's own script, %2 the origin, %3 the names, %4 the word
constexpr char16_t s_script[] = uR"((() => {
    if (location.origin !== %2)
        return;
    %1
    const word = %4, waiting = [];
    let program = null;
    const call = (name, what) => {
        program ? program.Call(word, name, JSON.stringify(what)) : waiting.push([name, what]);
        return true;
    };
    const external = {};
    for (const name of %3)
        external[name] = (...what) => call(name, what);
    Object.defineProperty(window, 'external', {value: Object.freeze(external)});
    addEventListener(word, () => call('#last', [location.href]));
    new QWebChannel(qt.webChannelTransport, channel => {
        program = channel.objects.program;
        waiting.splice(0).forEach(([name, what]) => call(name, what));
    });
})())";

QString Quoted(const QString& text)
{
    const QByteArray list = QJsonDocument(QJsonArray{text}).toJson(QJsonDocument::Compact);
    return QString::fromUtf8(list.mid(1, list.size() - 2));
}

} // namespace

CWebPage::CWebPage(QWebEngineProfile* profile, const CTrustedCertificates& trusted, IWebPageHost& host, QWidget* parent)
    : QWebEnginePage(profile)
    , m_host(host)
    , m_view(new QWebEngineView(parent))
    , m_requests(host)
    , m_word(QUuid::createUuid().toString(QUuid::WithoutBraces))
{
    m_view->setPage(this);
    setUrlRequestInterceptor(&m_requests);
    m_view->setContextMenuPolicy(Qt::NoContextMenu);
    m_view->setAcceptDrops(false); // what is dropped is for the window around it

    auto* const channel = new QWebChannel(this);
    channel->registerObject(u"program"_s, &m_bridge);
    setWebChannel(channel);
    connect(&m_bridge, &CPageBridge::Called, this, &CWebPage::OnCalled);
    m_patience.setSingleShot(true);
    connect(&m_patience, &QTimer::timeout, this, &CWebPage::TellComplete);
    Follow(trusted);
}

CWebPage::~CWebPage()
{
    delete m_view;
}

void CWebPage::Follow(const CTrustedCertificates& trusted)
{
    connect(this, &QWebEnginePage::loadProgress, this, [this](int percent) { m_host.OnProgress(percent); });
    connect(this, &QWebEnginePage::loadingChanged, this, &CWebPage::OnLoading);
    connect(this, &QWebEnginePage::renderProcessTerminated, this, [this](RenderProcessTerminationStatus status, int) {
        if (status != NormalTerminationStatus)
            m_host.OnPageDied();
    });
    connect(this, &QWebEnginePage::certificateError, this, [&trusted](QWebEngineCertificateError error) {
        const bool isPrivate = error.type() == QWebEngineCertificateError::CertificateAuthorityInvalid;
        if (isPrivate && error.isOverridable() && trusted.Vouch(error.certificateChain(), error.url().host()))
            return error.acceptCertificate();
        qCWarning(logPage) << "The certificate of" << error.url().host() << "isn't trusted:" << error.description();
        error.rejectCertificate();
    });
    connect(this, &QWebEnginePage::featurePermissionRequested, this,
        [this](const QUrl& origin, Feature feature) { setFeaturePermission(origin, feature, PermissionDeniedByUser); });
    connect(this, &QWebEnginePage::newWindowRequested, this, [this](QWebEngineNewWindowRequest& request) {
        // There is one window: the service's page comes here, all else goes where links go.
        if (request.isUserInitiated() && m_host.MayNavigate(request.requestedUrl(), true, WebWay::Link))
            load(request.requestedUrl());
    });
}

void CWebPage::SetCalls(const QUrl& service, const QStringList& names)
{
    m_service = service;
    QFile channel(u":/qtwebchannel/qwebchannel.js"_s);
    if (!channel.open(QIODevice::ReadOnly))
        qCWarning(logPage) << "No way from pages to the program:" << channel.errorString();
    QWebEngineScript script;
    script.setName(u"external"_s);
    script.setInjectionPoint(QWebEngineScript::DocumentCreation);
    script.setWorldId(QWebEngineScript::MainWorld);
    script.setSourceCode(
        QString::fromUtf16(s_script).arg(QString::fromUtf8(channel.readAll()), Quoted(OriginOf(service)),
            QString::fromUtf8(QJsonDocument(QJsonArray::fromStringList(names)).toJson(QJsonDocument::Compact)),
            Quoted(m_word)));
    scripts().clear();
    scripts().insert(script);
}

bool CWebPage::acceptNavigationRequest(const QUrl& address, NavigationType type, bool isMainFrame)
{
    return m_host.MayNavigate(address, isMainFrame,
        type == NavigationTypeFormSubmitted  ? WebWay::Form
            : type == NavigationTypeRedirect ? WebWay::Redirect
                                             : WebWay::Link);
}

void CWebPage::OnLoading(const QWebEngineLoadingInfo& info)
{
    using enum QWebEngineLoadingInfo::LoadStatus;
    const bool isRefused = info.errorDomain() == QWebEngineLoadingInfo::HttpStatusCodeDomain && info.errorCode() >= 400;
    if (info.status() == LoadStartedStatus) {
        m_patience.stop();
        m_loaded.clear();
    } else if (info.status() == LoadFailedStatus || isRefused) {
        qCInfo(logPage) << "A page didn't come:" << info.url().host() << info.errorCode() << info.errorString();
        m_host.OnNavigateError(info.url(), FailureOf(info));
    } else if (info.status() == LoadSucceededStatus) {
        m_loaded = info.url();
        if (OriginOf(m_loaded) != OriginOf(m_service))
            return TellComplete();
        m_patience.start(s_patienceMs);
        runJavaScript(u"dispatchEvent(new Event(%1))"_s.arg(Quoted(m_word)));
    }
}

void CWebPage::OnCalled(const QString& word, const QString& name, const QString& arguments)
{
    if (word != m_word)
        return;
    if (name == s_lastCall)
        return TellComplete();
    m_host.OnCall(name, QJsonDocument::fromJson(arguments.toUtf8()).array().toVariantList());
}

void CWebPage::TellComplete()
{
    m_patience.stop();
    if (!m_loaded.isEmpty())
        m_host.OnDocumentComplete(std::exchange(m_loaded, {}));
}

void CWebPage::javaScriptAlert(const QUrl& /*origin*/, const QString& text)
{
    m_host.OnMessage(text, false);
}

bool CWebPage::javaScriptConfirm(const QUrl& /*origin*/, const QString& text)
{
    return m_host.OnMessage(text, true);
}

void CWebPage::javaScriptConsoleMessage(
    JavaScriptConsoleMessageLevel /*level*/, const QString& text, int line, const QString& /*source*/)
{
    qCDebug(logPage) << text << "in line" << line; // not the address: it may hold what nobody else should know
}
