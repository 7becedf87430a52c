#include "Common/ThemeLib/List/CLabelEdit.h"

#include "Common/ThemeLib/Look.h"

#include <QCompleter>

namespace {

constexpr QChar LineEnd(0x21B5), AsTyped(u'\n'); // the key's own sign, in a field of one line

} // namespace

CLabelEdit::CLabelEdit(int row, const QRect& label, QWidget* parent)
    : CMirellAlphanumericEdit({}, parent)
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
    setText(m_takesLines ? QString(text).replace(AsTyped, LineEnd) : text);
    m_original = this->text();
    const auto dot = text.lastIndexOf(u'.');
    if (select == Select::Name && dot > 0)
        setSelection(0, static_cast<int>(dot));
    else
        selectAll();
    AutoSize();
}

QString CLabelEdit::GetText() const
{
    return m_takesLines ? text().replace(LineEnd, AsTyped) : text();
}

void CLabelEdit::Offer(const QStringList& completions)
{
    auto* completer = new QCompleter(completions, this);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    completer->setFilterMode(Qt::MatchContains);
    setCompleter(completer);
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
    // Nor does the list get them: Enter would open the item, and the arrows leave it.
    if (const auto key = EndKeyOf(*event)) {
        if (m_takesLines && key == EndKey::Enter && static_cast<QKeyEvent*>(event)->modifiers() & Qt::ShiftModifier)
            insert(LineEnd);
        else
            End(*key);
        return true;
    }
    const bool handled = CMirellAlphanumericEdit::event(event);
    if (const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
        key == Qt::Key_Up || key == Qt::Key_Down)
        event->accept();
    return handled;
}
