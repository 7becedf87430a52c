#include "Products/Mirell/Online/Frame/COnlineTransferStatusWnd.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Frame/COnlineTransferStatusListBox.h"

#include <QMenu>
#include <QPushButton>
#include <QShortcut>
#include <QTabWidget>
#include <QTimerEvent>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr auto s_place = "TransferWindow"_L1;
constexpr int s_lookMs = 500;

struct ActionTexts {
    TransferAction action;
    int button, menuItem;
};
constexpr ActionTexts s_texts[] = {
    {TransferAction::Pause, orv::TextId(275, "Pause"), orv::TextId(245, "Pause")},
    {TransferAction::Resume, orv::TextId(276, "Resume"), orv::TextId(246, "Resume")},
    {TransferAction::Retry, orv::TextId(278, "Try again"), orv::TextId(248, "Try again")},
    {TransferAction::Cancel, orv::TextId(277, "Cancel"), orv::TextId(247, "Cancel")},
};

orv::RegKey Settings()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\OrvOnline"_s};
}

} // namespace

void COnlineTransferStatusWnd::Toggle(QWidget* owner, CDataManager& dataManager, IOnlineTransfers& transfers)
{
    if (IsShown())
        return s_open->hide();
    if (s_open && s_open->parentWidget() != owner)
        delete s_open;
    if (!s_open) // else it comes back with the list that was looked at
        s_open = new COnlineTransferStatusWnd(owner, dataManager, transfers);
    s_open->show();
    s_open->activateWindow();
}

COnlineTransferStatusWnd::COnlineTransferStatusWnd(
    QWidget* owner, CDataManager& dataManager, IOnlineTransfers& transfers)
    : CMirellDialog(owner, Str(295140, "Transfers"), 620)
    , m_transfers(transfers)
    , m_tabs(new QTabWidget)
    , m_clear(PushButton(Str(22266, "Clear the list")))
    , m_selectAll(PushButton(Str(330, "Select all")))
{
    setObjectName(u"OnlineTransfers"_s);
    setMinimumSize(480, 260);
    m_tabs->setDocumentMode(true);
    Body()->addWidget(m_tabs, 1);
    AddPage(TransferKind::Upload, Str(21886, "Uploads"), dataManager);
    AddPage(TransferKind::Download, Str(21887, "Downloads"), dataManager);
    AddButtons();
    connect(m_tabs, &QTabWidget::currentChanged, this, [this] {
        Current().list->setFocus();
        UpdateButtons();
    });
    if (const auto place = Settings().QueryValue(s_place); !place || !restoreGeometry(*place))
        resize(620, 420);
}

void COnlineTransferStatusWnd::AddPage(TransferKind kind, const QString& title, CDataManager& dataManager)
{
    auto* const list = new COnlineTransferStatusListBox(title, dataManager);
    m_tabs->addTab(list, title);
    m_pages.push_back({kind, title, list});
    connect(list, &GroupingListView::SelectionChanged, this, &COnlineTransferStatusWnd::UpdateButtons);
    connect(list, &COnlineTransferStatusListBox::MenuRequested, this, &COnlineTransferStatusWnd::ShowMenu);
    connect(list, &COnlineTransferStatusListBox::ActionClicked, this, [this, kind](uint32_t id, TransferAction action) {
        m_transfers.Apply(kind, {id}, action);
        Refresh();
    });
    connect(new QShortcut(QKeySequence::Delete, list, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
        this, [this] { Apply(TransferAction::Cancel); });
}

void COnlineTransferStatusWnd::AddButtons()
{
    for (const ActionTexts& texts : s_texts) {
        QPushButton* const button = PushButton(Str(texts.button));
        connect(button, &QPushButton::clicked, this, [this, action = texts.action] { Apply(action); });
        m_actions.emplace_back(texts.action, button);
    }
    connect(m_clear, &QPushButton::clicked, this, [this] {
        m_transfers.RemoveFinished(Current().kind);
        Refresh();
    });
    connect(m_selectAll, &QPushButton::clicked, this, [this] {
        Current().list->SelectAll();
        Current().list->setFocus();
    });
    SetButtons({m_clear, m_selectAll, nullptr, m_actions[0].second, m_actions[1].second, m_actions[2].second,
        m_actions[3].second});
    for (QPushButton* const button : findChildren<QPushButton*>())
        button->setAutoDefault(false); // Enter in a list means none of them
}

const COnlineTransferStatusWnd::Page& COnlineTransferStatusWnd::Current() const
{
    return m_pages[size_t(m_tabs->currentIndex())];
}

void COnlineTransferStatusWnd::showEvent(QShowEvent* event)
{
    CMirellDialog::showEvent(event);
    m_looking.start(s_lookMs, this);
    Refresh();
    Current().list->setFocus();
}

void COnlineTransferStatusWnd::hideEvent(QHideEvent* event)
{
    CMirellDialog::hideEvent(event);
    m_looking.stop();
    Settings().SetBinary(s_place, saveGeometry());
}

void COnlineTransferStatusWnd::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_looking.timerId())
        return CMirellDialog::timerEvent(event);
    Refresh();
}

void COnlineTransferStatusWnd::Refresh()
{
    const uint64_t revision = m_transfers.GetRevision();
    if (revision == std::exchange(m_shownRevision, revision))
        return;
    for (int i = 0; i < int(m_pages.size()); ++i) {
        const Page& page = m_pages[size_t(i)];
        page.list->Show(m_transfers.GetAll(page.kind));
        const size_t count = page.list->GetTransfers().size();
        m_tabs->setTabText(i, count ? u"%1 (%2)"_s.arg(page.title).arg(count) : page.title);
    }
    UpdateButtons();
}

void COnlineTransferStatusWnd::UpdateButtons()
{
    const COnlineTransferStatusListBox& list = *Current().list;
    const QWidget* const focus = focusWidget();
    for (const auto& [action, button] : m_actions)
        button->setEnabled(!list.GetSelected(action).empty());
    m_selectAll->setEnabled(list.RowCount() > 0);
    m_clear->setEnabled(std::ranges::any_of(list.GetTransfers(), [](const OnlineTransfer& transfer) {
        return transfer.state == OnlineTransferState::Finished || transfer.state == OnlineTransferState::Cancelled;
    }));
    if (focus && !focus->isEnabled()) // else the keyboard would be nowhere
        Current().list->setFocus();
}

void COnlineTransferStatusWnd::Apply(TransferAction action)
{
    if (const std::vector<uint32_t> ids = Current().list->GetSelected(action); !ids.empty())
        m_transfers.Apply(Current().kind, ids, action);
    Refresh();
    Current().list->setFocus();
}

void COnlineTransferStatusWnd::ShowMenu(QPoint globalPosition)
{
    auto* const menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const ActionTexts& texts : s_texts)
        if (!Current().list->GetSelected(texts.action).empty())
            connect(menu->addAction(Str(texts.menuItem)), &QAction::triggered, this,
                [this, action = texts.action] { Apply(action); });
    menu->addSeparator();
    QAction* const all = menu->addAction(Str(296, "Select all"));
    all->setEnabled(m_selectAll->isEnabled());
    connect(all, &QAction::triggered, m_selectAll, &QPushButton::click);
    menu->popup(globalPosition);
}
