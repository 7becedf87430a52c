#include "Products/Mirell/ViewFilter/CFolderBreadcrumb.h"

#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/ThemeLib/Look.h"

#include <QKeyEvent>
#include <QMenu>

namespace {

constexpr int s_left = 30; // behind the folder's icon
constexpr int s_padding = 4;
constexpr int s_arrow = 14; // between two names
constexpr int s_arrowIcon = 10;

} // namespace

CFolderBreadcrumb::CFolderBreadcrumb(QWidget* parent)
    : CThemedControl(parent)
{
    setFocusPolicy(Qt::TabFocus);
    setMouseTracking(true);
}

void CFolderBreadcrumb::SetFolder(const DirEntryRefCountPtr& folder)
{
    m_levels.clear();
    // Below the home folder the way begins with its first folder: everybody knows where home is.
    for (DirEntryRefCountPtr level = folder; level && (level == folder || level->GetKind() != EntryKind::Home);
         level = GetShownParent(*level))
        m_levels.insert(m_levels.begin(), {level, level->GetDisplayName(), {}});
    m_hot = -1;
    Place();
}

void CFolderBreadcrumb::Place()
{
    const QFontMetrics metrics = fontMetrics();
    int free = this->width() - s_left - 24; // a place to click for typing stays
    const auto width = [&, most = free](const Level& level) {
        return std::min(metrics.horizontalAdvance(level.name) + 2 * s_padding, most);
    };
    auto first = m_levels.end();
    while (first != m_levels.begin() && (first == m_levels.end() || free >= width(*(first - 1)) + s_arrow)) {
        --first;
        free -= width(*first) + s_arrow;
    }
    int x = s_left;
    for (auto level = m_levels.begin(); level != m_levels.end(); ++level) {
        level->rect = level < first ? QRect() : QRect(x, 0, width(*level), height());
        x += level < first ? 0 : level->rect.width() + s_arrow;
    }
    update();
}

void CFolderBreadcrumb::resizeEvent(QResizeEvent* /*event*/)
{
    Place();
}

void CFolderBreadcrumb::PaintControl(QPainter& painter)
{
    if (m_levels.empty())
        return;
    ThemeIcon(m_levels.back().folder->GetIconName()).paint(&painter, QRect(8, (height() - 16) / 2, 16, 16));
    for (size_t i = 0; i < m_levels.size(); ++i) {
        const Level& level = m_levels[i];
        if (level.rect.isEmpty())
            continue;
        if (static_cast<int>(i) == m_hot)
            Look::Box(painter, level.rect.adjusted(0, 3, s_arrow, -3), Look::Hover());
        painter.setPen(ThemeColor("Modes/Manage/PathBox/Text"));
        painter.drawText(level.rect, Qt::AlignCenter,
            painter.fontMetrics().elidedText(level.name, Qt::ElideMiddle, level.rect.width() - s_padding));
        if (const bool isHot = static_cast<int>(i) == m_hot; isHot || i + 1 < m_levels.size()) {
            const QRect arrow(level.rect.right() + 2, (height() - s_arrowIcon) / 2 + 1, s_arrowIcon, s_arrowIcon);
            TintedIcon(isHot ? QStringLiteral("chevron-down") : QStringLiteral("chevron-right"), Look::Dim())
                .paint(&painter, arrow);
        }
    }
}

int CFolderBreadcrumb::LevelAt(QPoint point) const
{
    const auto found = std::find_if(m_levels.begin(), m_levels.end(), [&](const Level& level) {
        return !level.rect.isEmpty() && level.rect.adjusted(0, 0, s_arrow, 0).contains(point);
    });
    return found == m_levels.end() ? -1 : static_cast<int>(found - m_levels.begin());
}

void CFolderBreadcrumb::SetHot(int level)
{
    if (std::exchange(m_hot, level) != level)
        update();
}

void CFolderBreadcrumb::mouseMoveEvent(QMouseEvent* event)
{
    SetHot(LevelAt(event->pos()));
    setCursor(m_hot < 0 && event->pos().x() >= s_left ? Qt::IBeamCursor : Qt::ArrowCursor);
}

void CFolderBreadcrumb::leaveEvent(QEvent* /*event*/)
{
    SetHot(-1);
}

void CFolderBreadcrumb::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !rect().contains(event->pos()))
        return;
    const int level = LevelAt(event->pos());
    if (event->pos().x() < s_left)
        ShowOuterLevels();
    else if (level < 0)
        Q_EMIT EditRequested({});
    else if (const Level clicked = m_levels[static_cast<size_t>(level)]; clicked.rect.contains(event->pos()))
        Q_EMIT FolderChosen(clicked.folder);
    else
        RequestSubfolders(level);
}

void CFolderBreadcrumb::RequestSubfolders(int level)
{
    const auto index = static_cast<size_t>(level);
    Q_EMIT SubfoldersRequested(m_levels[index].folder,
        index + 1 < m_levels.size() ? m_levels[index + 1].folder : DirEntryRefCountPtr(),
        mapToGlobal(m_levels[index].rect.bottomLeft()));
}

void CFolderBreadcrumb::ShowOuterLevels()
{
    const auto first = std::ranges::find_if(m_levels, [](const Level& level) { return !level.rect.isEmpty(); });
    if (first == m_levels.end() || !first->folder->GetParent())
        return;
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (DirEntryRefCountPtr folder = first->folder->GetParent(); folder; folder = folder->GetParent())
        menu->addAction(ThemeIcon(folder->GetIconName()), folder->GetDisplayName().replace(u'&', QStringLiteral("&&")),
            this, [this, folder] { Q_EMIT FolderChosen(folder); });
    menu->popup(mapToGlobal(rect().bottomLeft()));
}

void CFolderBreadcrumb::focusInEvent(QFocusEvent* event)
{
    CThemedControl::focusInEvent(event);
    SetHot(static_cast<int>(m_levels.size()) - 1);
}

void CFolderBreadcrumb::focusOutEvent(QFocusEvent* event)
{
    CThemedControl::focusOutEvent(event);
    SetHot(-1);
}

bool CFolderBreadcrumb::event(QEvent* event)
{
    if (event->type() == QEvent::FontChange)
        Place();
    if (event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent*>(event)->key() == Qt::Key_F2)
        event->accept(); // not the window's "Rename"
    return CThemedControl::event(event);
}

void CFolderBreadcrumb::keyPressEvent(QKeyEvent* event)
{
    const int last = static_cast<int>(m_levels.size()) - 1;
    switch (event->key()) {
    case Qt::Key_Left:
        if (m_hot > 0 && !m_levels[static_cast<size_t>(m_hot - 1)].rect.isEmpty())
            SetHot(m_hot - 1);
        else
            ShowOuterLevels();
        return;
    case Qt::Key_Right:
        SetHot(std::min(m_hot + 1, last));
        return;
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        if (m_hot >= 0)
            Q_EMIT FolderChosen(DirEntryRefCountPtr(m_levels[static_cast<size_t>(m_hot)].folder));
        return;
    case Qt::Key_Down:
        if (m_hot >= 0)
            RequestSubfolders(m_hot);
        return;
    case Qt::Key_F2:
        Q_EMIT EditRequested({});
        return;
    case Qt::Key_F4:
        Q_EMIT HistoryRequested();
        return;
    default:
        break;
    }
    if (!event->text().isEmpty() && event->text()[0].isPrint() && !(event->modifiers() & Qt::ControlModifier))
        Q_EMIT EditRequested(event->text());
    else
        CThemedControl::keyPressEvent(event);
}
