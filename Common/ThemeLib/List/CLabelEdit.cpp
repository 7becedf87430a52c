#include "Common/ThemeLib/List/CLabelEdit.h"

#include "Common/ThemeLib/Look.h"

CLabelEdit::CLabelEdit(int row, const QRect& label, QWidget* parent)
    : QLineEdit(parent)
    , m_row(row)
    , m_label(label)
{
    setFont(Look::Small());
    setTextMargins(0, 0, 0, 0);
    setProperty("inPlace", true);
    connect(this, &QLineEdit::textChanged, this, &CLabelEdit::AutoSize);
}

void CLabelEdit::SetText(const QString& text, Select select)
{
    m_original = text;
    setText(text);
    const auto dot = text.lastIndexOf(u'.');
    if (select == Select::Name && dot > 0)
        setSelection(0, static_cast<int>(dot));
    else
        selectAll();
    AutoSize();
}

void CLabelEdit::MoveTo(int row, const QRect& label)
{
    m_row = row;
    m_label = label;
    AutoSize();
}

void CLabelEdit::AutoSize()
{
    const QSize size(fontMetrics().horizontalAdvance(text()) + 20, fontMetrics().height() + 8);
    QRect rect(QPoint(), QSize(std::max(size.width(), m_label.width() + 8), size.height()));
    rect.moveCenter(m_label.center());
    const QRect room = parentWidget()->rect();
    rect.setWidth(std::min(rect.width(), room.width()));
    rect.moveLeft(std::clamp(rect.left(), room.left(), room.right() + 1 - rect.width()));
    setGeometry(rect);
}

bool CLabelEdit::event(QEvent* event)
{
    // Whatever can be typed or edits the text is the field's, not a shortcut of the window.
    if (event->type() == QEvent::ShortcutOverride) {
        event->accept();
        return true;
    }
    // Tab would otherwise move the focus before keyPressEvent sees it.
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Tab) {
        Q_EMIT Ended(GroupingListView::EditEnd::Tab);
        return true;
    }
    return QLineEdit::event(event);
}

void CLabelEdit::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Escape:
        Q_EMIT Cancelled();
        break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        Q_EMIT Ended(GroupingListView::EditEnd::Enter);
        break;
    case Qt::Key_Up:
    case Qt::Key_Down:
        break;
    default:
        QLineEdit::keyPressEvent(event);
    }
}

void CLabelEdit::focusOutEvent(QFocusEvent* event)
{
    QLineEdit::focusOutEvent(event);
    if (event->reason() != Qt::PopupFocusReason) // its own context menu
        Q_EMIT Ended(GroupingListView::EditEnd::FocusLost);
}
