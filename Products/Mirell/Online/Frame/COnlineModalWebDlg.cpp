#include "Products/Mirell/Online/Frame/COnlineModalWebDlg.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QScreen>
#include <QShortcut>

using namespace Qt::StringLiterals;
using orv::Str;

COnlineModalWebDlg::COnlineModalWebDlg(QWidget* owner, const QString& title, QSize pageSize)
    : QDialog(owner)
{
    setWindowTitle(title);
    auto* const room = new QVBoxLayout(this);
    room->setContentsMargins(0, 0, 0, 0);
    room->addWidget(&m_viewer);
    m_viewer.SetMessageCaption(title);
    ResizePage(pageSize);
    new QShortcut(QKeySequence::Cancel, this, [this] { reject(); }); // a page keeps its keys to itself
}

CWebViewerCtrl::Calls COnlineModalWebDlg::GetCalls()
{
    return {
        {u"ModalDialogSetWindowSize"_s,
            [this](const QVariantList& size) {
                ResizePage({size.value(0).toInt(), size.value(1).toInt()});
            }},
        {u"ModalDialogClose"_s, [this](const QVariantList&) { EndAs(End::Closed); }},
        {u"ForgotPassword"_s, [this](const QVariantList&) { EndAs(End::ForgotPassword); }},
        {u"CreateAccount"_s, [this](const QVariantList&) { EndAs(End::CreateAccount); }},
    };
}

COnlineModalWebDlg::End COnlineModalWebDlg::RunPage(const CServicePages& pages, const QUrl& address)
{
    if (const QString problem = m_viewer.Prepare(pages.Service()); !problem.isEmpty()) {
        MirellMessageBox(parentWidget(), problem, MessageButtons::Ok, MessageIcon::Warning, {.title = windowTitle()});
        return End::Unreachable;
    }
    m_viewer.SetExternal(GetCalls());
    m_viewer.Hooks() = {};
    m_viewer.Hooks().OnComplete(
        u"GOTO_URL"_s, [this](const QUrl& page) { m_viewer.Navigate(m_viewer.ForwardedAddress(page)); });
    m_problem = Str(295183, "This page has stopped working. Try again.");
    m_viewer.Hooks().OnError([this, pages](const QUrl&, WebFailure why) {
        m_problem = pages.Describe(why);
        EndAs(End::Unreachable);
    });
    connect(&m_viewer, &CWebViewerCtrl::PageDied, this, [this] { EndAs(End::Unreachable); });
    m_viewer.NavigateThroughLoadingPage(address);
    m_viewer.setFocus();
    m_end = End::Closed;
    exec();
    if (m_end == End::Unreachable)
        MirellMessageBox(parentWidget(), m_problem, MessageButtons::Ok, MessageIcon::Warning, {.title = windowTitle()});
    return m_end;
}

void COnlineModalWebDlg::ResizePage(QSize size)
{
    constexpr QSize Least(200, 120);
    resize(size.expandedTo(Least).boundedTo(screen()->availableSize()));
    if (const QWidget* const owner = parentWidget())
        move(owner->window()->frameGeometry().center() - rect().center());
}

void COnlineModalWebDlg::EndAs(End end)
{
    m_end = end;
    accept();
}
