#include "Products/Mirell/Online/Frame/COnlineWebBrowserView.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Browser/IOnlineBrowseView.h"

#include <QCryptographicHash>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using orv::COnlineOptions;
using orv::Str;

namespace {

constexpr uint32_t s_leadsOnToHome = 2; // bit of "OnlineFlags": after the sign-out page

// As the service makes it of the name.
QString HashOf(const QString& user)
{
    return QString::fromLatin1(QCryptographicHash::hash(user.toUtf8().toLower(), QCryptographicHash::Md5).toHex());
}

QString TextAt(const QVariantList& arguments, int index)
{
    return arguments.value(index).toString();
}

} // namespace

COnlineWebBrowserView::COnlineWebBrowserView()
{
    auto* const room = new QVBoxLayout(this);
    room->setContentsMargins(0, 0, 0, 0);
    room->addWidget(&m_viewer);
    setFocusProxy(&m_viewer);
    m_viewer.SetMessageCaption(Str(21889, "Online storage"));
    connect(&m_viewer, &CWebViewerCtrl::PageDied, this, &COnlineWebBrowserView::PageDied);
    TakeCalls();
    TakeMarkers();
    m_patience.setSingleShot(true); // the web engine waits for minutes
    m_patience.setInterval(10s);
    connect(&m_patience, &QTimer::timeout, this, [this] {
        if (!m_isComing)
            Q_EMIT PageLate();
        else if (OnlineService::Load()) // else there is no client any more. People may read what is there
            m_account->Client().NoteSilence();
    });
}

QString COnlineWebBrowserView::Open(const CServicePages& pages, COnlineAccountInfo& account)
{
    const QString problem = m_viewer.Prepare(pages.Service());
    m_isOpen = problem.isEmpty();
    m_pages = pages;
    if (std::exchange(m_account, &account) != &account)
        connect(m_account, &COnlineAccountInfo::SignInFailed, this, [this] {
            if (std::exchange(m_isSigningInByItself, false))
                ShowFirstPage(); // so the person does it
        });
    m_hasShownPage = m_isPageDue = false;
    return problem;
}

// ---- What the scripts of the pages call

void COnlineWebBrowserView::TakeCalls()
{
    const auto signIn = [this](const QVariantList& what) {
        m_account->SignIn(TextAt(what, 0), TextAt(what, 1), what.value(2).toBool());
    };
    m_viewer.SetExternal({
        {u"LoginUser"_s, signIn},
        {u"LoginUserExt"_s, signIn},
        {u"SetCurrentFolder"_s,
            [this](const QVariantList& what) {
                if (m_account->IsSignedIn() && m_account->Storage())
                    m_account->Storage()->OpenFolder(TextAt(what, 0));
            }},
        {u"FolderAction"_s, [this](const QVariantList& what) { ReadFoldersAgain(TextAt(what, 2)); }},
        {u"SetCurrentLoggedInUserMD5"_s, [this](const QVariantList& what) { CheckUser(TextAt(what, 0)); }},
        {u"RefreshOnlineClientProfile"_s, [this](const QVariantList&) { m_account->ReadProfileAgain(); }},
        {u"ModalDialogClose"_s, [this](const QVariantList&) { ShowFirstPage(); }}, // the page is done
        {u"ForgotPassword"_s, [this](const QVariantList&) { ShowPage(m_pages->ResetPassword()); }},
        {u"CreateAccount"_s, [this](const QVariantList&) { ShowHome(); }},
    });
}

void COnlineWebBrowserView::CheckUser(const QString& hash)
{
    const QString last = m_account->Options().Get<COnlineOptions>()->lastUserName;
    const bool isNobody = hash.isEmpty() || hash == HashOf({});
    m_user = isNobody ? User::Unknown : !last.isEmpty() && hash == HashOf(last) ? User::Same : User::Other;
}

// "root,17": at most two folders.
void COnlineWebBrowserView::ReadFoldersAgain(const QString& ids)
{
    std::vector<uint32_t> folders;
    for (const QString& id : ids.split(u',').mid(0, 2))
        if (const uint32_t number = id.toUInt(); number || id.trimmed() == u"root"_s)
            folders.push_back(number);
    if (m_account->Storage())
        m_account->Storage()->ReadAgain(folders);
}

// ---- What addresses mean

void COnlineWebBrowserView::TakeMarkers()
{
    WebNavigationHooks& hooks = m_viewer.Hooks();
    hooks.BeforeNavigate(u"signout.php"_s, [this](const QUrl&) {
        const bool mayGo = m_isSigningOut || !m_account->IsSignedIn();
        if (!mayGo) // not from inside the page's own call: it asks about running transfers
            QMetaObject::invokeMethod(this, &COnlineWebBrowserView::SignOutWanted, Qt::QueuedConnection);
        return mayGo;
    });
    hooks.BeforeNavigate(u"upload.php"_s, [this](const QUrl& address) {
        if (!s_makeOnlineBrowseView)
            return true; // there is only the service's own way
        QMetaObject::invokeMethod(
            this, [this, address] { TakeUpload(address); }, Qt::QueuedConnection);
        return false;
    });
    hooks.OnError([this](const QUrl& address, WebFailure why) {
        m_patience.stop();
        // A page that the service doesn't have leads to the first one; from there, it would lead in a circle.
        const QUrl firstPages[] = {m_pages->CheckAuth(), m_pages->Home(), m_pages->SignIn()};
        const bool isFirst
            = std::ranges::any_of(firstPages, [&](const QUrl& page) { return page.path() == address.path(); });
        why != WebFailure::Refused || isFirst ? Q_EMIT Unreachable(why)
                                              : void(m_viewer.NavigateToMarker(u"GOTO_HOME_PAGE"_s));
    });
    hooks.OnProgress([this](int percent) {
        constexpr int atBegin = 10; // the web engine tells as much before the first byte
        m_isComing = percent > atBegin;
        percent < 100 ? m_patience.start() : m_patience.stop();
        Q_EMIT Progress(percent);
    });

    hooks.OnComplete(u"GOTO_URL"_s, [this](const QUrl& address) {
        if (const QUrl target = m_viewer.ForwardedAddress(address); !target.isEmpty())
            ShowPage(target);
    });
    hooks.OnComplete(u"GOTO_FIRST_TIME_PAGE"_s, [this](const QUrl&) { ShowFirstPage(); });
    hooks.OnComplete(u"GOTO_LOGOUT_PAGE"_s, [this](const QUrl&) { ShowSignOut(); });
    hooks.OnComplete(u"GOTO_HOME_PAGE"_s, [this](const QUrl&) { ShowFirstPage(); });
    hooks.OnComplete(u"GOTO_AUTOLOGIN"_s, [this](const QUrl&) { SignInByItself(); });
    hooks.OnComplete({}, [this](const QUrl&) { Q_EMIT PageCame(); }); // any other
}

// The pages forget their user when the program ends; the program itself remembers who wanted to stay.
void COnlineWebBrowserView::SignInByItself()
{
    const User user = std::exchange(m_user, User::Unknown);
    const bool stays = m_account->Options().Get<COnlineOptions>()->staysSignedIn;
    const bool isSignedIn = m_account->IsSignedIn();
    if (user == User::Other || (user == User::Same && !stays && !isSignedIn))
        return ShowSignOut();
    m_isSigningInByItself = !isSignedIn && m_account->SignInAgain(); // when somebody stays
    m_isPageDue = !isVisible();
    if (!m_isPageDue)
        ShowFirstPage();
}

void COnlineWebBrowserView::TakeUpload(const QUrl& address)
{
    if (std::exchange(m_isUploadNoticeDue, false))
        MirellMessageBox(this, Str(239, "To upload files, select them in the file list and"), MessageButtons::Ok,
            MessageIcon::Information, {.title = Str(240, "Online storage")});
    const QString query = address.query(QUrl::FullyEncoded);
    const QRegularExpressionMatch path = QRegularExpression(u"(?:^|&)path=([^&]*)"_s).match(query);
    Q_EMIT UploadWanted(path.hasMatch() ? QUrl::fromPercentEncoding(path.captured(1).toLatin1()) : QString());
}

// ---- Pages

void COnlineWebBrowserView::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    if (std::exchange(m_isPageDue, false))
        ShowFirstPage();
}

void COnlineWebBrowserView::LoadStartPage()
{
    if (!m_isOpen)
        return;
    m_user = User::Unknown;
    QUrl start = m_pages->CheckAuth();
    start.setQuery(u"GOTO_AUTOLOGIN=1"_s);
    ShowPage(start); // not through the loading page: that would need a process of its own
}

void COnlineWebBrowserView::ShowThroughLoadingPage(const QUrl& address)
{
    m_hasShownPage = true;
    m_viewer.NavigateThroughLoadingPage(address);
}

void COnlineWebBrowserView::ShowPage(const QUrl& address)
{
    m_hasShownPage = true;
    m_isComing = false;
    if (m_viewer.Navigate(address))
        m_patience.start();
}

void COnlineWebBrowserView::ShowFirst(const QUrl& page)
{
    m_wanted = page;
    if (m_hasShownPage)
        ShowFirstPage();
}

void COnlineWebBrowserView::ShowFirstPage()
{
    m_isSigningOut = false;
    if (!m_wanted.isEmpty())
        return ShowPage(std::exchange(m_wanted, {}));
    m_account->IsSignedIn() || m_account->IsSigningIn() ? ShowHome() : ShowPage(m_pages->SignIn());
}

void COnlineWebBrowserView::ShowHome()
{
    m_isSigningOut = false;
    ShowPage(m_pages->Home());
}

void COnlineWebBrowserView::ShowFolder(uint32_t folderId)
{
    const QUrl page = m_pages->Folder(folderId);
    m_hasShownPage ? ShowPage(page) : ShowThroughLoadingPage(page);
}

void COnlineWebBrowserView::ShowSignOut()
{
    m_isSigningOut = true;
    QUrl page = m_pages->SignOut();
    if (m_account->Options().Get<COnlineOptions>()->flags & s_leadsOnToHome)
        page.setQuery(u"GOTO_FIRST_TIME_PAGE=1"_s);
    ShowPage(page);
}
