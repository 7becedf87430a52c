#include "Products/Mirell/Online/Frame/CNimbrelProgressBar.h"

#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Online/Frame/COnlineTransferStatusWnd.h"
#include "Products/Mirell/Online/Model/COnlineAccountInfo.h"
#include "Products/Mirell/Shell/CAssociatedModes.h"

#include <QApplication>
#include <QPointer>
#include <QTimerEvent>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int s_lookMs = 1000;
constexpr int s_firstOfferMs = 8000, s_nextOfferMs = 5000; // not while the person is at something

IOnlineTransfers* GetTransfers() // null before the first sign-in
{
    const COnlineAccountInfo* const account = COnlineAccountInfo::GetOpen();
    return account && account->Storage() ? &account->Storage()->Transfers() : nullptr;
}

QString DescribeTime(int seconds)
{
    return seconds < 60 ? Str(21934, "%1 s left").arg(seconds) : Str(21935, "%1 min left").arg(seconds / 60);
}

QString Describe(const TransferTotals& uploads, const TransferTotals& downloads)
{
    QStringList parts;
    const auto add = [&](const TransferTotals& totals, const QString& what) {
        if (totals.count > 0 && totals.bytesPerSecond < 1)
            parts << Str(295214, "%2: %1, waiting").arg(totals.count).arg(what);
        else if (totals.count > 0)
            parts << Str(295211, "%2: %1, %3 a second")
                         .arg(totals.count)
                         .arg(what, orv::FormatByteSize(uint64_t(totals.bytesPerSecond)));
    };
    add(uploads, Str(21886, "Uploads"));
    add(downloads, Str(21887, "Downloads"));
    if (const int left = uploads.secondsLeft + downloads.secondsLeft; left > 0)
        parts << DescribeTime(left);
    return parts.join(u" · "_s);
}

// In thousandths: files that are done, and what has arrived of the others.
int ShareOf(const TransferTotals& totals)
{
    const double all = totals.count + totals.finished;
    const double part = totals.totalBytes > 0 ? double(totals.doneBytes) / double(totals.totalBytes) : 0;
    return all > 0 ? int(1000 * (totals.finished + part * totals.count) / all) : 0;
}

} // namespace

void CNimbrelProgressBar::StartAll()
{
    for (CNimbrelProgressBar* const bar : s_all)
        bar->Start();
}

void ShowTransfers(CModeFrameWnd& frame)
{
    if (IOnlineTransfers* const transfers = GetTransfers())
        COnlineTransferStatusWnd::Toggle(&frame, frame.GetGroup()->GetDataManager(), *transfers);
}

void ShowTransfersState(CmdUI& ui)
{
    ui.isShown = GetTransfers() != nullptr;
    ui.checkable = true;
    ui.checked = COnlineTransferStatusWnd::IsShown();
}

CNimbrelProgressBar::CNimbrelProgressBar(CModeFrameWnd& frame)
    : QObject(&frame)
    , m_frame(frame)
{
    s_all.push_back(this);
    if (COnlineAccountInfo::GetOpen())
        Start();
}

CNimbrelProgressBar::~CNimbrelProgressBar()
{
    std::erase(s_all, this);
}

void CNimbrelProgressBar::Start()
{
    if (!m_bar) {
        m_bar = new CMirellStatusBarAnimation(m_frame.StatusBar(), {});
        m_bar->SetClicked([this] { ShowTransfers(m_frame); });
        FollowConnection(*COnlineAccountInfo::GetOpen());
    }
    m_looking.start(s_lookMs, this);
}

// Of those that may, the window that people look at first does it.
void CNimbrelProgressBar::OfferPausedTransfers()
{
    const COnlineAccountInfo* const account = COnlineAccountInfo::GetOpen();
    if (!account || !account->IsSignedIn() || !account->Storage())
        return m_offering.stop();
    const bool isQuiet = m_frame.isActiveWindow() && QApplication::mouseButtons() == Qt::NoButton
        && !QApplication::activeModalWidget() && !QApplication::activePopupWidget();
    m_offering.start(s_nextOfferMs, this);
    const QPointer self(this); // the window may close during the question
    if (isQuiet && account->Storage()->OfferPausedTransfers(&m_frame) && self)
        m_offering.stop();
}

// Whoever waits for the service learns that it isn't the program that is slow.
void CNimbrelProgressBar::FollowConnection(const COnlineAccountInfo& account)
{
    const auto show = [this](const QString& sentence) { m_frame.StatusBar()->ShowNotice(sentence); };
    const auto host = [&account] { return account.Client().GetService().api.name; };
    if (account.IsSignedIn())
        m_offering.start(s_firstOfferMs, this);
    connect(&account, &COnlineAccountInfo::SignedIn, this, [this] {
        m_frame.StatusBar()->clearMessage(); // such as "Sign in again"
        m_offering.start(s_firstOfferMs, this);
    });
    connect(&account, &COnlineAccountInfo::SessionExpired, this,
        [=] { show(DescribeOnlineProblem(OnlineProblem::SessionExpired, host())); });
    connect(&account, &COnlineAccountInfo::SignInFailed, this, [=](const QString& why) {
        if (!why.isEmpty()) // it may have been by itself, when the session was lost
            show(why);
    });
    connect(&account, &COnlineAccountInfo::ServiceSilent, this, [=, &account] {
        show(account.IsOffline() ? account.DescribeConnectionProblem()
                                 : Str(295212, "“%1” isn't answering. Waiting…").arg(host()));
    });
    connect(&account, &COnlineAccountInfo::ConnectionLost, this,
        [=, &account] { show(account.DescribeConnectionProblem()); });
    connect(&account, &COnlineAccountInfo::ConnectionRestored, this, [=, &account] {
        if (account.IsSignedIn()) // else what has become of the session matters more
            show(Str(295213, "“%1” answers again.").arg(host()));
    });
}

void CNimbrelProgressBar::SetActive(bool isActive)
{
    if (std::exchange(m_isActive, isActive) == isActive)
        return;
    if (!isActive)
        m_bar->Stop();
    Q_EMIT ActivityChanged(isActive);
}

void CNimbrelProgressBar::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_offering.timerId())
        return OfferPausedTransfers();
    if (event->timerId() != m_looking.timerId())
        return QObject::timerEvent(event);
    const IOnlineTransfers* const all = GetTransfers();
    if (!all || !m_frame.isVisible())
        return SetActive(false);
    const TransferTotals uploads = all->GetTotals(TransferKind::Upload);
    const TransferTotals downloads = all->GetTotals(TransferKind::Download);
    SetActive(uploads.count + downloads.count > 0);
    if (!m_isActive)
        return;
    TransferTotals both = uploads;
    both.count += downloads.count;
    both.finished += downloads.finished;
    both.totalBytes += downloads.totalBytes;
    both.doneBytes += downloads.doneBytes;
    m_bar->SetProgress(Describe(uploads, downloads), ShareOf(both), 1000);
}
