#include "Products/Mirell/Online/Frame/COnlineTransferStatusListBox.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QContextMenuEvent>
#include <QHelpEvent>
#include <QPainter>
#include <QToolTip>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int s_picture = 40, s_rowHeight = 60, s_gap = 10, s_button = 24, s_icon = 16, s_bar = 4;

struct RowButton {
    TransferAction action;
    const char* icon;
    int tip;
};
constexpr RowButton s_buttons[] = {
    // from the right
    {TransferAction::Cancel, "x-lg", orv::TextId(277, "Cancel")},
    {TransferAction::Pause, "pause", orv::TextId(275, "Pause")},
    {TransferAction::Resume, "play", orv::TextId(276, "Resume")},
    {TransferAction::Retry, "arrow-clockwise", orv::TextId(278, "Try again")},
};

bool IsUnderWay(OnlineTransferState state)
{
    return state == OnlineTransferState::Waiting || state == OnlineTransferState::Paused
        || state == OnlineTransferState::Transferring;
}

QString DescribeRunning(const OnlineTransfer& transfer)
{
    const int seconds = transfer.secondsLeft;
    if (transfer.bytesPerSecond < 1 && transfer.doneBytes < transfer.totalBytes)
        return Str(21937, "Waiting"); // it begins, or the service is silent
    if (seconds <= 0)
        return Str(294, "Almost finished");
    const QString left
        = seconds < 60 ? Str(21934, "%1 s left").arg(seconds) : Str(21935, "%1 min left").arg(seconds / 60);
    return Str(295141, "%1, %2 a second")
        .arg(left, orv::FormatByteSize(uint64_t(std::max(0.0, transfer.bytesPerSecond))));
}

QString DescribeState(const OnlineTransfer& transfer)
{
    switch (transfer.state) {
    case OnlineTransferState::Failed:
        return transfer.message.isEmpty() ? Str(21938, "Failed") : transfer.message;
    case OnlineTransferState::Finished:
        return Str(21940, "Finished");
    case OnlineTransferState::Waiting:
        return transfer.message.isEmpty() ? Str(21937, "Waiting") : transfer.message;
    case OnlineTransferState::Paused:
        return Str(21936, "Paused");
    case OnlineTransferState::Transferring:
        return DescribeRunning(transfer);
    case OnlineTransferState::Cancelled:
        return Str(21939, "Cancelled");
    case OnlineTransferState::Cancelling:
        return Str(272, "Cancelling…");
    case OnlineTransferState::Pausing:
        return Str(271, "Pausing…");
    case OnlineTransferState::New:
        break;
    }
    return {};
}

std::vector<RowButton> ButtonsOf(OnlineTransferState state)
{
    std::vector<RowButton> buttons;
    std::ranges::copy_if(
        s_buttons, std::back_inserter(buttons), [=](const RowButton& button) { return Allows(state, button.action); });
    return buttons;
}

QRect ButtonRect(const QRect& row, int fromRight)
{
    return {row.right() + 1 - s_gap - (fromRight + 1) * s_button, row.center().y() - s_button / 2, s_button, s_button};
}

} // namespace

COnlineTransferStatusListBox::COnlineTransferStatusListBox(const QString& name, CDataManager& dataManager)
    : m_dataManager(dataManager)
{
    setAccessibleName(name);
    setFrameShape(NoFrame);
    setMouseTracking(true);
    SetMetrics({.inset = Look::Step, .hasNavigation = false, .isOnPane = true});
    SetMode(ListMode::Rows, {200, s_rowHeight});
    OnMsg<ThumbnailsReadyMsg>([this](auto&) {
        m_thumbnails.TakeReady();
        viewport()->update();
    });
    connect(this, &GroupingListView::VisibleRowsChanged, this, &COnlineTransferStatusListBox::WantThumbnails);
}

COnlineTransferStatusListBox::~COnlineTransferStatusListBox()
{
    m_port.Close();
}

void COnlineTransferStatusListBox::Show(std::vector<OnlineTransfer> transfers)
{
    std::vector<int> gone;
    std::vector<uint32_t> staying;
    for (int row = 0; row < int(m_transfers.size()); ++row) {
        const OnlineTransfer& old = m_transfers[size_t(row)];
        const auto now = std::ranges::lower_bound(transfers, old.id, {}, &OnlineTransfer::id);
        if (now == transfers.end() || now->id != old.id) {
            gone.push_back(row);
            continue;
        }
        staying.push_back(old.id);
        if (now->state != old.state)
            m_thumbnails.RemoveEntry(EntryOf(*now)); // a download wasn't there before
    }
    const bool newOnesComeLast = !staying.empty() && transfers[staying.size() - 1].id == staying.back();
    m_transfers = std::move(transfers);
    if (!newOnesComeLast)
        SetItemCount(int(m_transfers.size()));
    else {
        if (!gone.empty())
            DeleteEntries(std::move(gone));
        if (const int count = int(m_transfers.size() - staying.size()); count > 0)
            InsertEntry({0, int(staying.size())}, count);
    }
    viewport()->update();
    WantThumbnails();
}

std::vector<uint32_t> COnlineTransferStatusListBox::GetSelected(TransferAction action) const
{
    std::vector<uint32_t> ids;
    for (const int row : GetSelectedRows())
        if (const OnlineTransfer& transfer = m_transfers[size_t(row)]; Allows(transfer.state, action))
            ids.push_back(transfer.id);
    return ids;
}

QString COnlineTransferStatusListBox::GetRowText(int row) const
{
    const OnlineTransfer& transfer = m_transfers[size_t(row)];
    return u"%1, %2"_s.arg(transfer.name, DescribeState(transfer));
}

// ---- Thumbnails

DirEntryRefCountPtr COnlineTransferStatusListBox::EntryOf(const OnlineTransfer& transfer)
{
    DirEntryRefCountPtr& entry = m_files[transfer.localPath];
    if (!entry && !transfer.localPath.isEmpty())
        entry = m_dataManager.GetEntryForPath(transfer.localPath);
    return entry;
}

void COnlineTransferStatusListBox::WantThumbnails()
{
    CDirRefTable seen;
    for (const int row : GetRowsInView())
        if (const DirEntryRefCountPtr entry = EntryOf(m_transfers[size_t(row)]))
            seen.Add(entry);
    if (isVisible())
        m_thumbnails.Want(seen, QSize(s_picture, s_picture) * devicePixelRatioF());
}

// ---- Drawing

void COnlineTransferStatusListBox::DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const OnlineTransfer& transfer = m_transfers[size_t(row)];
    const QColor text = state.selected ? Look::SelectText() : Look::Text();
    const QColor quiet = state.selected ? Look::SelectText() : Look::Dim();
    if (state.selected || state.hot)
        Look::Box(painter, rect, state.selected ? Look::Select() : Look::Hover(),
            state.focused ? Look::Accent() : QColor(), 3);

    const QRect picture(rect.left() + s_gap, rect.top() + (rect.height() - s_picture) / 2, s_picture, s_picture);
    const auto found = m_thumbnails.Lookup(EntryOf(transfer), QSize(s_picture, s_picture) * devicePixelRatioF());
    if (found && !found->image.isNull()) {
        const QSize size = found->image.size().scaled(picture.size(), Qt::KeepAspectRatio);
        painter.drawImage(QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, picture), found->image);
    } else
        ThemeIcon(u"file-earmark-image"_s).paint(&painter, picture.adjusted(8, 8, -8, -8));

    const std::vector<RowButton> buttons = ButtonsOf(transfer.state);
    for (int i = 0; i < int(buttons.size()); ++i) {
        const QRect place = ButtonRect(rect, i);
        const int margin = (s_button - s_icon) / 2;
        ThemeIcon(QString::fromLatin1(buttons[size_t(i)].icon))
            .paint(&painter, place.adjusted(margin, margin, -margin, -margin));
    }

    const int left = picture.right() + 1 + s_gap, right = ButtonRect(rect, int(buttons.size())).right() + 1 - s_gap;
    const bool isUnderWay = IsUnderWay(transfer.state);
    const int line = 17, height = 2 * line + (isUnderWay ? s_bar + 6 : 0);
    QRect at(left, rect.top() + (rect.height() - height) / 2, right - left, line);
    painter.setFont(font());
    const QString size = orv::FormatByteSize(uint64_t(std::max<int64_t>(0, transfer.totalBytes)));
    const int sizeWidth = transfer.totalBytes > 0 ? painter.fontMetrics().horizontalAdvance(size) + s_gap : 0;
    painter.setPen(text);
    painter.drawText(at.adjusted(0, 0, -sizeWidth, 0), Qt::AlignLeft | Qt::AlignVCenter,
        painter.fontMetrics().elidedText(transfer.name, Qt::ElideMiddle, at.width() - sizeWidth));
    painter.setPen(quiet);
    if (sizeWidth)
        painter.drawText(at, Qt::AlignRight | Qt::AlignVCenter, size);
    at.translate(0, line);
    if (isUnderWay) {
        const QRect track(left, at.top() + 3, at.width(), s_bar);
        const double part = transfer.totalBytes > 0
            ? std::clamp(double(transfer.doneBytes) / double(transfer.totalBytes), 0.0, 1.0)
            : 0;
        Look::Box(painter, track, Look::Track(), {}, 2);
        if (const int done = int(track.width() * part); done > 0)
            Look::Box(painter, QRect(track.topLeft(), QSize(done, s_bar)), Look::Accent(), {}, 2);
        at.translate(0, s_bar + 6);
    }
    painter.setFont(Look::Small());
    painter.drawText(at, Qt::AlignLeft | Qt::AlignVCenter,
        painter.fontMetrics().elidedText(DescribeState(transfer), Qt::ElideRight, at.width()));
}

void COnlineTransferStatusListBox::DrawEmpty(QPainter& painter, const QRect& rect)
{
    painter.setPen(Look::Dim());
    painter.drawText(rect, Qt::AlignCenter, Str(295142, "Nothing is on its way."));
}

// ---- The buttons of a row

std::optional<TransferAction> COnlineTransferStatusListBox::ActionAt(int row, QPoint point) const
{
    if (row < 0)
        return {};
    const std::vector<RowButton> buttons = ButtonsOf(m_transfers[size_t(row)].state);
    for (int i = 0; i < int(buttons.size()); ++i)
        if (ButtonRect(GetRowRect(row), i).contains(point))
            return buttons[size_t(i)].action;
    return {};
}

bool COnlineTransferStatusListBox::PressItemMark(int row, QMouseEvent* event)
{
    const auto action = event->button() == Qt::LeftButton ? ActionAt(row, event->pos()) : std::nullopt;
    if (action)
        Q_EMIT ActionClicked(m_transfers[size_t(row)].id, *action);
    return action.has_value();
}

bool COnlineTransferStatusListBox::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip)
        return GroupingListView::viewportEvent(event);
    const auto* const help = static_cast<QHelpEvent*>(event);
    const int row = HitTest(help->pos());
    const auto action = ActionAt(row, help->pos());
    if (action)
        QToolTip::showText(
            help->globalPos(), Str(std::ranges::find(s_buttons, *action, &RowButton::action)->tip), this);
    else if (row >= 0)
        QToolTip::showText(help->globalPos(),
            m_transfers[size_t(row)].localPath + u'\n' + DescribeState(m_transfers[size_t(row)]), this);
    else
        QToolTip::hideText();
    return true;
}

void COnlineTransferStatusListBox::contextMenuEvent(QContextMenuEvent* event)
{
    Q_EMIT MenuRequested(event->globalPos());
}
