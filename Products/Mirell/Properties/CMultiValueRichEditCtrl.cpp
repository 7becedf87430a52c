#include "Products/Mirell/Properties/CMultiValueRichEditCtrl.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QKeyEvent>
#include <QRegularExpression>
#include <QScrollBar>
#include <QStringListModel>
#include <QSyntaxHighlighter>

#include <algorithm>
#include <ranges>

using namespace Qt::StringLiterals;

namespace {

const QString s_between = u", "_s;

QStringList SplitAll(const QString& text) // with repetitions
{
    static const QRegularExpression separator(u"[,;\n]"_s);
    QStringList values;
    for (const QString& part : text.split(separator))
        if (const QString value = part.trimmed(); !value.isEmpty())
            values += value;
    return values;
}

// Who types a value once more that only some pictures have means all of them.
QStringList WithoutRepeated(QStringList partial, const QString& text)
{
    partial.removeIf([all = SplitAll(text)](const QString& value) { return all.count(value) > 1; });
    return partial;
}

// "Dog < Pets" may be called "dog" as soon as the catalog has it, and the other way round.
bool IsSameKeyword(const QString& one, const QString& other)
{
    const auto path = [](QString text) { return text.toCaseFolded().remove(u' ') + u'<'; };
    return path(one).startsWith(path(other)) || path(other).startsWith(path(one));
}

} // namespace

class CMultiValueRichEditCtrl::CHighlighter : public QSyntaxHighlighter {
public:
    using QSyntaxHighlighter::QSyntaxHighlighter;

    void SetPartial(const QStringList& values)
    {
        m_partial = values;
        rehighlight();
    }

protected:
    void highlightBlock(const QString& text) override
    {
        QTextCharFormat slanted;
        slanted.setFontItalic(true);
        static const QRegularExpression value(u"[^,;]+"_s);
        const QStringList partial = WithoutRepeated(m_partial, text);
        for (auto found = value.globalMatch(text); found.hasNext();) {
            const auto match = found.next();
            if (partial.contains(match.captured().trimmed()))
                setFormat(static_cast<int>(match.capturedStart()), static_cast<int>(match.capturedLength()), slanted);
        }
    }

private:
    QStringList m_partial;
};

CMultiValueRichEditCtrl::CMultiValueRichEditCtrl(QWidget* parent)
    : CPropsTextEdit(parent)
    , m_highlighter(new CHighlighter(document()))
    , m_completer(new QCompleter(this))
{
    m_completer->setModel(new QStringListModel(m_completer));
    m_completer->setWidget(this);
    m_completer->setCaseSensitivity(Qt::CaseInsensitive);
    m_completer->setWrapAround(false); // else Down takes the choice away when there is only one
    connect(m_completer, qOverload<const QString&>(&QCompleter::activated), this, &CMultiValueRichEditCtrl::Complete);
}

void CMultiValueRichEditCtrl::SetValues(const QStringList& values, const QStringList& partial)
{
    m_partial = partial;
    {
        const QSignalBlocker blocker(this);
        m_highlighter->SetPartial(partial);
    }
    const bool isSame = HasKeyboard() && SplitAll(toPlainText()) == values; // whoever is there keeps his place
    SetTextQuietly(isSame ? toPlainText() : values.join(s_between)); // last: slanted letters may need another line
}

void CMultiValueRichEditCtrl::RenewValues(const QStringList& values, const QStringList& partial)
{
    QStringList others = values, typed, shown = SplitAll(toPlainText());
    std::ranges::reverse(shown); // a repeated one stands where it was typed last
    for (const QString& value : shown) {
        auto found = std::ranges::find(others, value);
        if (found == others.end())
            found = std::ranges::find_if(others, [&](const QString& other) { return IsSameKeyword(value, other); });
        if (found == others.end())
            continue;
        typed.prepend(*found);
        others.erase(found);
    }
    const QString before = toPlainText();
    const int caret = textCursor().position();
    SetValues(others + typed, partial);
    const QString now = toPlainText();
    if (now == before || caret == before.size() || textCursor().hasSelection())
        return;
    const qsizetype moved = now.startsWith(before.first(caret)) ? 0 : now.size() - before.size();
    QTextCursor place = textCursor();
    place.setPosition(static_cast<int>(std::max<qsizetype>(0, caret + moved)));
    setTextCursor(place);
}

void CMultiValueRichEditCtrl::ChangeValues(const QStringList& values, const QStringList& partial)
{
    SetValues(values, partial);
    Q_EMIT textChanged();
}

QStringList CMultiValueRichEditCtrl::GetValues() const
{
    return Split(toPlainText());
}

QStringList CMultiValueRichEditCtrl::GetPartial() const
{
    return WithoutRepeated(m_partial, toPlainText());
}

void CMultiValueRichEditCtrl::SetKnownValues(const QStringList& values)
{
    // Who types the whole of one means it: "Sun" and "Sun<Nature" come before "Sun dance" and "Sunset".
    QMap<QString, QString> sorted;
    for (const QString& value : values | std::views::reverse) // of two that differ in their capitals, the first stays
        sorted.insert(value.toCaseFolded().replace(u'<', u'\t'), value);
    static_cast<QStringListModel*>(m_completer->model())->setStringList(sorted.values());
}

QStringList CMultiValueRichEditCtrl::Split(const QString& text)
{
    QStringList values = SplitAll(text);
    values.removeDuplicates();
    return values;
}

int CMultiValueRichEditCtrl::StartOfValue() const
{
    const QString before = toPlainText().left(textCursor().position());
    qsizetype start = std::max(before.lastIndexOf(u','), before.lastIndexOf(u';')) + 1;
    while (start < before.size() && before[start].isSpace())
        ++start;
    return static_cast<int>(start);
}

void CMultiValueRichEditCtrl::Complete(const QString& value)
{
    static const QRegularExpression separator(u"[,;]"_s);
    const int start = StartOfValue();
    const QString text = toPlainText();
    const qsizetype end = text.indexOf(separator, start);
    QTextCursor cursor = textCursor();
    cursor.setPosition(static_cast<int>(end < 0 ? text.size() : end));
    cursor.setPosition(start, QTextCursor::KeepAnchor);
    cursor.insertText(value);
    setTextCursor(cursor);
}

void CMultiValueRichEditCtrl::ShowCompletions()
{
    const int start = StartOfValue();
    static const QRegularExpression blanks(u" *< *"_s); // "Dog < Ani" begins "Dog<Animals"
    const QString begun = toPlainText().mid(start, textCursor().position() - start).replace(blanks, u"<"_s);
    m_completer->setCompletionPrefix(begun);
    if (begun.isEmpty() || !m_completer->setCurrentRow(0) || m_completer->currentCompletion() == begun) {
        m_completer->popup()->hide();
        return;
    }
    QRect place = cursorRect();
    place.setWidth(m_completer->popup()->sizeHintForColumn(0) + 24);
    m_completer->complete(place);
    m_completer->popup()->setCurrentIndex(m_completer->completionModel()->index(0, 0));
}

void CMultiValueRichEditCtrl::keyPressEvent(QKeyEvent* event)
{
    if (m_completer->popup()->isVisible())
        switch (event->key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
        case Qt::Key_Escape:
            event->ignore(); // the list takes them
            return;
        default:
            break;
        }
    CPropsTextEdit::keyPressEvent(event);
    // Whoever deletes doesn't want it back.
    const bool isDeleting = event->key() == Qt::Key_Delete || event->key() == Qt::Key_Backspace;
    if (isDeleting)
        m_completer->popup()->hide();
    else if (hasFocus() && !event->text().isEmpty() && event->text().at(0).isPrint())
        ShowCompletions(); // they take the keys of the whole window
}

void CMultiValueRichEditCtrl::focusInEvent(QFocusEvent* event)
{
    CPropsTextEdit::focusInEvent(event);
    if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason
        || event->reason() == Qt::ShortcutFocusReason)
        BeginNextValue();
}

void CMultiValueRichEditCtrl::focusOutEvent(QFocusEvent* event)
{
    CPropsTextEdit::focusOutEvent(event);
    const bool isLeft = event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason;
    if (QString text = toPlainText(); isLeft && !isReadOnly() && text.endsWith(s_between)) {
        text.chop(s_between.size());
        SetTextQuietly(text);
    }
}

void CMultiValueRichEditCtrl::mouseReleaseEvent(QMouseEvent* event)
{
    CPropsTextEdit::mouseReleaseEvent(event);
    if (textCursor().atEnd() && !textCursor().hasSelection())
        BeginNextValue();
}

// Tab goes on with what the list has chosen.
bool CMultiValueRichEditCtrl::focusNextPrevChild(bool next)
{
    if (QAbstractItemView& list = *m_completer->popup(); list.isVisible() && list.currentIndex().isValid()) {
        list.hide();
        Complete(list.currentIndex().data().toString());
    }
    return CPropsTextEdit::focusNextPrevChild(next);
}

void CMultiValueRichEditCtrl::BeginNextValue()
{
    const QString text = toPlainText();
    if (!isReadOnly() && !text.trimmed().isEmpty() && !text.endsWith(s_between))
        SetTextQuietly(text + s_between);
    moveCursor(QTextCursor::End);
}
