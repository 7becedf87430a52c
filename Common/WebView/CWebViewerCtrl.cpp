#include "Common/WebView/CWebViewerCtrl.h"

#include "Common/Platform/OwnModule.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLoggingCategory>

#include <dlfcn.h>
#include <unistd.h>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

Q_LOGGING_CATEGORY(logWeb, "orv.web")

const QString s_loadingPage = u"qrc:/pages/loading.html"_s;

IWebEngine* s_engine = nullptr;

// The module isn't linked with the library, so that our package can do without it; what it calls comes from here.
orv::Result<> OpenLibrary()
{
    for (const char* const library : {"libQt6WebEngineQuick.so.6", "libQt6WebEngineWidgets.so.6"})
        if (!dlopen(library, RTLD_LAZY | RTLD_GLOBAL))
            return orv::Failure(dlerror());
    return {};
}

orv::Result<IWebEngine*> LoadEngine()
{
    if (const auto opened = OpenLibrary(); !opened)
        return tl::make_unexpected(opened.error());
    return orv::LoadOwnModule<IWebEngine>("WebView", "orv_web_engine");
}

int PortOf(const QUrl& url)
{
    return url.port(url.scheme() == u"http"_s ? 80 : 443);
}

} // namespace

bool IsSameOrigin(const QUrl& a, const QUrl& b)
{
    return !a.host().isEmpty() && a.scheme() == b.scheme() && a.host() == b.host() && PortOf(a) == PortOf(b);
}

CWebViewerCtrl::CWebViewerCtrl(QWidget* parent)
    : QWidget(parent)
{
    auto* const room = new QVBoxLayout(this);
    room->setContentsMargins(0, 0, 0, 0);
}

CWebViewerCtrl::~CWebViewerCtrl()
{
    m_page.reset(); // it still calls this window while it goes
}

QString CWebViewerCtrl::FindProblem()
{
    // The library would end the whole program.
    if (geteuid() == 0 && !qEnvironmentVariableIsSet("QTWEBENGINE_DISABLE_SANDBOX"))
        return Str(295001, "Web pages can't be shown while MirellDesk runs as the system's administrator.");
    return {};
}

void CWebViewerCtrl::LoadLibrary()
{
    if (FindProblem().isEmpty())
        static_cast<void>(OpenLibrary()); // Prepare tells what is wrong
}

QString CWebViewerCtrl::Prepare(const WebService& service)
{
    if (const QString problem = FindProblem(); !problem.isEmpty())
        return problem;
    if (!s_engine) {
        const auto engine = LoadEngine();
        if (!engine) {
            qCWarning(logWeb, "No web pages: %s", engine.error().message.c_str());
            return Str(295002, "Web pages can't be shown yet: install the packages %1 and %2, then try again.")
                .arg(u"libqt6webenginequick6"_s, u"libqt6webenginewidgets6"_s);
        }
        s_engine = *engine;
    }
    const int trust = s_engine->SetTrustedCertificates(service.trustedCertificates);
    if (std::exchange(m_trust, trust) != trust)
        m_page.reset();
    m_service = service.address;
    m_trustedFile = service.trustedCertificates;
    if (!m_page) {
        m_page = s_engine->MakePage(*this, this);
        layout()->addWidget(m_page->Widget());
        setFocusProxy(m_page->Widget());
        ShowTheme();
    }
    m_page->SetCalls(m_service, m_calls.keys());
    return {};
}

void CWebViewerCtrl::SetExternal(Calls calls)
{
    m_calls = std::move(calls);
    if (m_page)
        m_page->SetCalls(m_service, m_calls.keys());
}

bool CWebViewerCtrl::IsOwnPage(const QUrl& address) const
{
    return address.toString(QUrl::FullyEncoded).startsWith(s_loadingPage);
}

bool CWebViewerCtrl::NavigateThroughLoadingPage(const QUrl& address)
{
    return NavigateToMarker(u"GOTO_URL="_s + address.toString(QUrl::FullyEncoded));
}

bool CWebViewerCtrl::NavigateToMarker(const QString& word)
{
    return m_page && (Open(QUrl::fromEncoded((s_loadingPage + u'?' + word).toLatin1())), true);
}

bool CWebViewerCtrl::Navigate(const QUrl& address)
{
    if (!m_page || !IsSameOrigin(address, m_service))
        return false;
    Open(address);
    return true;
}

void CWebViewerCtrl::Open(const QUrl& address)
{
    // Not from inside the library's own call: it doesn't like to hear of the next page while it tells of this one.
    QMetaObject::invokeMethod(
        this, [this, address] { m_page->Open(address); }, Qt::QueuedConnection);
}

QUrl CWebViewerCtrl::ForwardedAddress(const QUrl& address) const
{
    QByteArray target = address.toEncoded();
    target = target.mid(target.indexOf('=') + 1);
    if (!target.contains("://"))
        target = QByteArray::fromPercentEncoding(target);
    const QUrl url = QUrl::fromEncoded(target);
    return IsSameOrigin(url, m_service) ? url : QUrl();
}

// A page goes on accepting what it has accepted. When somebody has replaced the file since, another page opens the
// address.
bool CWebViewerCtrl::IsTrustUnchanged(const QUrl& address, WebWay way)
{
    if (way == WebWay::Redirect // belongs to what the service has taken a moment ago
        || s_engine->SetTrustedCertificates(m_trustedFile) == m_trust)
        return true;
    m_isUnsent = way == WebWay::Form; // its fields can't come along
    QMetaObject::invokeMethod(
        this,
        [this, next = m_isUnsent ? m_page->GetAddress() : address] {
            if (Prepare({m_service, m_trustedFile}).isEmpty())
                m_page->Open(next);
        },
        Qt::QueuedConnection);
    return false;
}

bool CWebViewerCtrl::MayNavigate(const QUrl& address, bool isMainFrame, WebWay way)
{
    const bool isWeb = address.scheme() == u"https"_s || address.scheme() == u"http"_s;
    if (!isMainFrame) // a part of the service's page, without a way to the program
        return address.scheme() == u"https"_s || address.scheme() == u"about"_s;
    if (IsOwnPage(address))
        return true;
    if (IsSameOrigin(address, m_service))
        return m_hooks.MayNavigate(address) && IsTrustUnchanged(address, way);
    if (isWeb || address.scheme() == u"mailto"_s)
        OpenOrTell(this, address.toString(QUrl::FullyEncoded));
    else
        qCInfo(logWeb) << "A page wanted to open" << address.scheme();
    return false;
}

void CWebViewerCtrl::OnDocumentComplete(const QUrl& address)
{
    if (std::exchange(m_isUnsent, false))
        QMetaObject::invokeMethod(
            this,
            [this] { OnMessage(Str(295003, "Nothing was sent, because another certificate is trusted now."), false); },
            Qt::QueuedConnection);
    if (IsOwnPage(address) || IsSameOrigin(address, m_service))
        m_hooks.TellComplete(address);
}

void CWebViewerCtrl::OnNavigateError(const QUrl& address, WebFailure why)
{
    m_isUnsent = false; // whoever tells the error says so
    m_hooks.TellError(address, why);
}

void CWebViewerCtrl::OnCall(const QString& name, const QVariantList& arguments)
{
    if (const auto call = m_calls.value(name))
        call(arguments);
}

bool CWebViewerCtrl::OnMessage(const QString& text, bool isQuestion)
{
    return MirellMessageBox(this, text, isQuestion ? MessageButtons::OkCancel : MessageButtons::Ok,
               isQuestion ? MessageIcon::Question : MessageIcon::Information, {.title = m_caption})
        == MessageAnswer::Ok;
}

void CWebViewerCtrl::GoBack()
{
    if (m_page)
        m_page->GoBack();
}

void CWebViewerCtrl::GoForward()
{
    if (m_page)
        m_page->GoForward();
}

void CWebViewerCtrl::Reload()
{
    if (m_page)
        m_page->Reload();
}

void CWebViewerCtrl::ForgetCookies()
{
    if (s_engine)
        s_engine->ForgetCookies();
}

void CWebViewerCtrl::changeEvent(QEvent* event)
{
    QWidget::changeEvent(event);
    if (event->type() == QEvent::StyleChange || event->type() == QEvent::PaletteChange)
        ShowTheme();
}

void CWebViewerCtrl::ShowTheme()
{
    if (m_page)
        m_page->SetBackground(Look::Pane());
}
