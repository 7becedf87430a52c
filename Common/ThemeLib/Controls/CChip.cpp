#include "Common/ThemeLib/Controls/CChip.h"

#include "Common/ThemeLib/Look.h"

#include <QKeyEvent>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int Height = Look::RowHeight, Gap = 6, TextLeft = 10, CrossRoom = 24, Widest = 320;

} // namespace

CChip::CChip(const QString& text, QWidget* parent)
    : QToolButton(parent)
{
    setAccessibleName(text); // and no text of the button, in which "&" would mark a key
    setAttribute(Qt::WA_Hover);
    setFocusPolicy(Qt::TabFocus);
}

QSize CChip::sizeHint() const
{
    return {std::min(TextLeft + fontMetrics().horizontalAdvance(accessibleName()) + 1 + CrossRoom, Widest), Height};
}

bool CChip::event(QEvent* event)
{
    const bool isKey = event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress;
    if (!isKey || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Delete)
        return QToolButton::event(event);
    event->accept(); // never the window's "Delete", which means files
    if (event->type() == QEvent::KeyPress)
        click();
    return true;
}

void CChip::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    const QColor line = hasFocus() ? Look::Accent() : Look::IsDark() ? QColor() : Look::Line();
    Look::Box(painter, rect(), underMouse() ? Look::Hover() : Look::Raised(), line, Height / 2.0);
    const QRect text = rect().adjusted(TextLeft, 0, -CrossRoom, 0);
    painter.setPen(Look::Text());
    painter.drawText(text, Qt::AlignVCenter, fontMetrics().elidedText(accessibleName(), Qt::ElideRight, text.width()));
    TintedIcon(u"x"_s, underMouse() ? Look::Text() : Look::Dim()).paint(&painter, width() - 20, 5, 14, 14);
}

CChipList::CChipList(QWidget* last)
    : m_last(last)
{
    QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
    if (last)
        last->setParent(this);
}

void CChipList::SetItems(const std::vector<Item>& items)
{
    const bool hadFocus = std::ranges::any_of(m_chips, &QWidget::hasFocus);
    for (QWidget* chip : std::exchange(m_chips, {})) {
        chip->hide();
        chip->deleteLater(); // it may be telling of its click
    }
    for (const Item& item : items) {
        auto* chip = new CChip(item.text, this);
        chip->setToolTip(item.tip);
        chip->show();
        connect(chip, &CChip::clicked, this,
            [this, index = static_cast<int>(m_chips.size())] { Q_EMIT RemoveClicked(index); });
        m_chips.push_back(chip);
    }
    QWidget* before = m_last;
    for (QWidget* chip : m_chips)
        if (QWidget* previous = std::exchange(before, chip))
            setTabOrder(previous, chip);
    if (hadFocus && before)
        before->setFocus(Qt::TabFocusReason);
    Arrange(width(), true);
    updateGeometry();
}

QSize CChipList::minimumSizeHint() const
{
    return {60, Height};
}

int CChipList::Arrange(int width, bool moves) const
{
    std::vector<QWidget*> all = m_chips;
    if (m_last)
        all.push_back(m_last);
    QPoint place;
    for (QWidget* widget : all) {
        const int wide = std::min({widget->sizeHint().width(), widget->maximumWidth(), width});
        if (place.x() > 0 && place.x() + wide > width)
            place = {0, place.y() + Height + Gap};
        if (moves)
            widget->setGeometry(place.x(), place.y(), wide, Height);
        place.rx() += wide + Gap;
    }
    return place.y() + Height;
}
