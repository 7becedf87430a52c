#include "Products/Mirell/Controls/CPropsTextEdit.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QPainter>
#include <QScrollBar>
#include <QTextBlock>
#include <QToolTip>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int Margin = 4;
constexpr int MaxLines = 12; // longer texts are scrolled with the keyboard

bool BelongsToPage(const QKeyEvent& event)
{
    switch (event.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return !(event.modifiers() & Qt::ShiftModifier);
    case Qt::Key_Escape:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        return true;
    default:
        return false;
    }
}

} // namespace

CPropsTextEdit::CPropsTextEdit(QWidget* parent)
    : QPlainTextEdit(parent)
{
    setFrameShape(QFrame::NoFrame);
    setTabChangesFocus(true);
    setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setAttribute(Qt::WA_Hover);
    viewport()->setAutoFillBackground(false);
    document()->setDocumentMargin(Margin);
    connect(this, &QPlainTextEdit::textChanged, this, &CPropsTextEdit::FitHeight);
    // Scrolled lines would take the frame with them.
    connect(this, &QPlainTextEdit::updateRequest, viewport(), [this] { viewport()->update(); });
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, [this] {
        if (CountLines() <= MaxLines) // whoever selects with the mouse, or begins a line, would push others out
            verticalScrollBar()->setValue(0);
    });
}

void CPropsTextEdit::SetTextQuietly(const QString& text)
{
    m_staysSelected = false;
    if (text != toPlainText()) { // else whoever is about to type keeps the caret, and what is selected
        const QTextCursor caret = textCursor();
        const bool isAllSelected = caret.hasSelection() && caret.selectionStart() == 0
            && caret.selectionEnd() == document()->characterCount() - 1;
        const QSignalBlocker blocker(this);
        setPlainText(text);
        if (HasKeyboard() && !isReadOnly())
            isAllSelected ? selectAll() : moveCursor(QTextCursor::End);
    }
    if (text.isEmpty())
        viewport()->update(); // Qt doesn't always draw a new placeholder
    FitHeight();
}

void CPropsTextEdit::SelectForReplacing()
{
    selectAll();
    m_staysSelected = true;
}

void CPropsTextEdit::SetRefused(const QString& letters, const QString& why)
{
    m_refused = letters;
    m_whyRefused = why;
}

void CPropsTextEdit::FitHeight()
{
    setFixedHeight(sizeHint().height());
}

int CPropsTextEdit::CountLines() const
{
    // The layout counts lines, not pixels. A block that wasn't seen yet has none until they are asked for.
    const auto* const layout = static_cast<QPlainTextDocumentLayout*>(document()->documentLayout());
    int lines = 0;
    for (QTextBlock block = document()->begin(); block.isValid(); block = block.next()) {
        layout->ensureBlockLayout(block);
        lines += std::max(1, block.layout()->lineCount());
    }
    return lines;
}

QSize CPropsTextEdit::sizeHint() const
{
    return {100, std::min(CountLines(), MaxLines) * fontMetrics().lineSpacing() + 2 * Margin};
}

// It turns the page, as long as all lines are seen.
void CPropsTextEdit::wheelEvent(QWheelEvent* event)
{
    if (CountLines() <= MaxLines)
        event->ignore();
    else
        QPlainTextEdit::wheelEvent(event);
}

void CPropsTextEdit::mouseReleaseEvent(QMouseEvent* event)
{
    QPlainTextEdit::mouseReleaseEvent(event);
    if (std::exchange(m_staysSelected, false))
        selectAll();
}

void CPropsTextEdit::resizeEvent(QResizeEvent* event)
{
    QPlainTextEdit::resizeEvent(event);
    if (event->size().width() != event->oldSize().width())
        FitHeight();
}

void CPropsTextEdit::keyPressEvent(QKeyEvent* event)
{
    m_staysSelected = false;
    if (BelongsToPage(*event)) {
        event->ignore();
        return;
    }
    const bool isLine = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    const bool isTooLong = m_maxLength && !event->text().isEmpty() && event->text().at(0).isPrint()
        && document()->characterCount() > m_maxLength && !textCursor().hasSelection();
    if (isLine && !m_multiLine)
        return;
    if (isTooLong)
        return TellWhereKeyboardIs(Str(59165, "There is no room for more than %1 letters.").arg(m_maxLength));
    if (!event->text().isEmpty() && m_refused.contains(event->text().at(0)))
        return TellWhereKeyboardIs(m_whyRefused);
    QPlainTextEdit::keyPressEvent(event);
}

void CPropsTextEdit::TellWhereKeyboardIs(const QString& text)
{
    QToolTip::showText(viewport()->mapToGlobal(cursorRect().bottomLeft()), text, this);
}

void CPropsTextEdit::insertFromMimeData(const QMimeData* source)
{
    QString text = source->text();
    for (QChar& letter : text)
        if (m_refused.contains(letter))
            letter = u'_';
    if (!m_multiLine)
        text.replace(u'\n', u' ');
    const qsizetype room
        = std::max<qsizetype>(0, m_maxLength - document()->characterCount() + 1 + textCursor().selectedText().size());
    const bool isCut = m_maxLength && text.size() > room;
    if (isCut)
        text.truncate(room);
    textCursor().insertText(text);
    if (isCut)
        TellWhereKeyboardIs(
            Str(59166, "The end is missing: there is no room for more than %1 letters.").arg(m_maxLength));
}

// Pictures that are let go here would write their names into the texts of all that are selected.
void CPropsTextEdit::dragEnterEvent(QDragEnterEvent* event)
{
    if (event->source() && event->mimeData()->hasUrls())
        event->ignore();
    else
        QPlainTextEdit::dragEnterEvent(event);
}

bool CPropsTextEdit::event(QEvent* event)
{
    // The page's keys aren't shortcuts of the window while somebody types.
    if (event->type() == QEvent::ShortcutOverride && BelongsToPage(*static_cast<QKeyEvent*>(event))) {
        event->accept();
        return true;
    }
    if (event->type() == QEvent::HoverEnter || event->type() == QEvent::HoverLeave)
        viewport()->update();
    return QPlainTextEdit::event(event);
}

void CPropsTextEdit::paintEvent(QPaintEvent* event)
{
    if (!isReadOnly() && (m_isField || hasFocus() || underMouse())) {
        QPainter painter(viewport());
        Look::Box(painter, viewport()->rect(), Look::Field(), hasFocus() ? Look::Accent() : Look::FieldLine());
    }
    QPlainTextEdit::paintEvent(event);
}
