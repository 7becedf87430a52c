#include "Products/Mirell/Online/Frame/COnlineModalLoginDlg.h"

#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QTimer>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr QSize s_pageSize(340, 315); // which the service's page is made for

// False: the person didn't want to wait.
bool WaitForSignIn(QWidget* owner, const COnlineAccountInfo& account)
{
    CMirellGenericProgress progress(owner, Str(333, "Sign in"), 500);
    progress.SetText(Str(331, "Signing in…"));
    progress.ShowProgressBar(false);
    progress.WaitUntil([&] { return !account.IsSigningIn() || progress.IsCancelled(); });
    return !progress.IsCancelled();
}

} // namespace

COnlineModalLoginDlg::COnlineModalLoginDlg(QWidget* owner, COnlineAccountInfo& account)
    : COnlineModalWebDlg(owner, Str(332, "Sign in to your online storage"), s_pageSize)
    , m_account(account)
{
    // The page closes the dialog, once it knows the person, too.
    connect(&account, &COnlineAccountInfo::SignedIn, this, [this] { QTimer::singleShot(3s, this, &QDialog::accept); });
    connect(&account, &COnlineAccountInfo::SignInFailed, this, [this](const QString& why, const QUrl& page) {
        if (!page.isEmpty() && Viewer().Navigate(page))
            return;
        MirellMessageBox(this, why, MessageButtons::Ok, MessageIcon::Warning, {.title = windowTitle()});
        Viewer().Reload(); // for another try
    });
}

CWebViewerCtrl::Calls COnlineModalLoginDlg::GetCalls()
{
    CWebViewerCtrl::Calls calls = COnlineModalWebDlg::GetCalls();
    calls[u"LoginUser"_s] = calls[u"LoginUserExt"_s] = [this](const QVariantList& what) {
        m_account.SignIn(what.value(0).toString(), what.value(1).toString(), what.value(2).toBool());
    };
    return calls;
}

QUrl COnlineModalLoginDlg::Run(QWidget* owner, COnlineAccountInfo& account)
{
    if ((account.IsSigningIn() || account.SignInAgain()) && !WaitForSignIn(owner, account))
        return {};
    if (account.IsSignedIn())
        return {};
    const CServicePages pages(account.Client().GetService());
    COnlineModalLoginDlg dialog(owner, account);
    const End end = dialog.RunPage(pages, pages.SignIn());
    if (end == End::Closed && account.IsSigningIn()) // the page knew the person sooner
        static_cast<void>(WaitForSignIn(owner, account));
    switch (end) {
    case End::ForgotPassword:
        return pages.ResetPassword();
    case End::CreateAccount:
        return pages.Home();
    case End::Closed:
    case End::Unreachable:
        break;
    }
    return {};
}
