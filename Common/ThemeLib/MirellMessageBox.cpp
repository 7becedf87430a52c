#include "Common/ThemeLib/MirellMessageBox.h"

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/CMirellEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/SaveQuestion.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QClipboard>
#include <QCompleter>
#include <QKeyEvent>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QWindow>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

// Where the first sentence ends; names in quotation marks may hold full stops.
qsizetype FirstSentenceEnd(const QString& text)
{
    int quotes = 0;
    for (qsizetype i = 0; i + 1 < text.size(); ++i) {
        quotes += text[i] == u'“';
        quotes -= text[i] == u'”';
        const bool endsWord = i > 0 && !text[i - 1].isSpace() && text[i + 1].isSpace(); // not in a list of signs
        if (text[i] == u'\n' || (!quotes && (text[i] == u'.' || text[i] == u'?') && endsWord))
            return i + 1;
    }
    return text.size();
}

QString IconName(MessageIcon icon)
{
    switch (icon) {
    case MessageIcon::Error:
        return u"exclamation-octagon"_s;
    case MessageIcon::Question:
        return u"question-circle"_s;
    case MessageIcon::Warning:
        return u"exclamation-triangle"_s;
    case MessageIcon::Information:
        return u"info-circle"_s;
    case MessageIcon::None:
        break;
    }
    return {};
}

struct Button {
    MessageAnswer answer;
    int textId;
};

// From left to right: the one that does nothing is the first, the one that agrees the last.
std::vector<Button> ButtonsOf(MessageButtons buttons)
{
    constexpr Button ok{MessageAnswer::Ok, orv::TextId(17420, "OK")},
        cancel{MessageAnswer::Cancel, orv::TextId(17421, "Cancel")};
    constexpr Button yes{MessageAnswer::Yes, orv::TextId(18162, "Yes")},
        no{MessageAnswer::No, orv::TextId(18163, "No")};
    switch (buttons) {
    case MessageButtons::OkCancel:
        return {cancel, ok};
    case MessageButtons::YesNoCancel:
        return {cancel, no, yes};
    case MessageButtons::YesNo:
        return {no, yes};
    case MessageButtons::RetryCancel:
        return {cancel, {MessageAnswer::Retry, orv::TextId(21992, "Try again")}};
    case MessageButtons::AbortRetryIgnore:
        return {{MessageAnswer::Abort, orv::TextId(115030, "Stop")},
            {MessageAnswer::Ignore, orv::TextId(115031, "Ignore")},
            {MessageAnswer::Retry, orv::TextId(21992, "Try again")}};
    case MessageButtons::CancelTryContinue:
        return {cancel, {MessageAnswer::Continue, orv::TextId(115032, "Continue")},
            {MessageAnswer::TryAgain, orv::TextId(21992, "Try again")}};
    case MessageButtons::Ok:
        break;
    }
    return {ok};
}

class CMirellMessageBox : public CMirellDialog {
public:
    CMirellMessageBox(QWidget* owner, const QString& text, const std::vector<Button>& buttons, MessageIcon icon,
        const MessageExtras& extras)
        : CMirellDialog(owner, extras.title.isEmpty() ? QApplication::applicationDisplayName() : extras.title, 460)
        , m_text(text)
    {
        auto* row = new QHBoxLayout;
        row->setSpacing(16);
        Body()->addLayout(row);
        const QString picture = extras.picture.isEmpty() ? IconName(icon) : extras.picture;
        if (!picture.isEmpty())
            row->addWidget(IconPicture(picture, 28), 0, Qt::AlignTop);

        auto* column = new QVBoxLayout;
        column->setSpacing(8);
        row->addLayout(column, 1);
        const qsizetype end = FirstSentenceEnd(text);
        QLabel* first = end < text.size() ? Heading(text.left(end).trimmed()) : new QLabel(text);
        first->setWordWrap(true);
        column->addWidget(first);
        if (end < text.size())
            column->addWidget(Note(text.mid(end).trimmed()));
        else
            BreakLongWords(*first);
        for (QLabel* label : findChildren<QLabel*>())
            label->setTextFormat(Qt::PlainText); // a file may be called "<b>"

        if (!extras.checkText.isEmpty() && extras.remembered) {
            m_check = new QCheckBox(extras.checkText);
            m_check->setChecked(*extras.remembered != MessageAnswer::None);
            column->addSpacing(4);
            column->addWidget(m_check);
        }
        AddButtons(buttons, extras);
    }

    [[nodiscard]] bool IsChecked() const { return m_check && m_check->isChecked(); }

protected:
    // Escape, the window's cross, the end of the session.
    void reject() override
    {
        if (m_check && !m_buttons.front()->isEnabled())
            m_check->setChecked(false);
        done(static_cast<int>(m_cancel));
    }

    void keyPressEvent(QKeyEvent* event) override
    {
        if (event->matches(QKeySequence::Copy))
            QGuiApplication::clipboard()->setText(AsText());
        else
            CMirellDialog::keyPressEvent(event);
    }

private:
    void AddButtons(const std::vector<Button>& all, const MessageExtras& extras)
    {
        auto* row = new QWidget;
        auto* layout = new QHBoxLayout(row);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(8);
        m_cancel = all.front().answer;
        MessageAnswer standard = extras.defaultAnswer == MessageAnswer::None ? all.back().answer : extras.defaultAnswer;
        if (std::ranges::find(all, standard, &Button::answer) == all.end())
            standard = m_cancel; // whoever names one wants to be careful

        QPushButton* focused = nullptr;
        for (const Button& entry : all) {
            QString own = &entry == &all.back()                                  ? extras.action
                : entry.answer == MessageAnswer::No && !extras.refusal.isEmpty() ? extras.refusal
                : entry.answer == m_cancel                                       ? extras.cancel
                                                                                 : QString();
            QPushButton* button = PushButton(own.isEmpty() ? Str(entry.textId) : own.remove(u'&').remove(u'…'),
                entry.answer == standard ? ButtonKind::Default : ButtonKind::Normal);
            connect(button, &QPushButton::clicked, this, [this, entry] { done(static_cast<int>(entry.answer)); });
            layout->addWidget(button);
            m_buttons.append(button);
            if (entry.answer == standard)
                focused = button;
        }
        SetButtons({nullptr, row});
        focused->setFocus();
        if (m_check && extras.checkDisablesCancel && all.size() > 1) {
            const auto follow = [this, isStandard = standard == m_cancel](bool isChecked) {
                m_buttons.front()->setDisabled(isChecked);
                if (isStandard) // Enter means what is left
                    (isChecked ? m_buttons.back() : m_buttons.front())->setDefault(true);
            };
            connect(m_check, &QCheckBox::toggled, this, follow);
            follow(m_check->isChecked());
        }
    }

    [[nodiscard]] QString AsText() const
    {
        QStringList parts{windowTitle(), m_text};
        if (m_check)
            parts << (m_check->isChecked() ? u"[X] "_s : u"[ ] "_s) + m_check->text();
        QString buttons;
        for (const QPushButton* button : m_buttons)
            buttons += u"[ %1 ] "_s.arg(button->text());
        const QString rule = QString(27, u'-') + u'\n';
        return rule + (parts << buttons).join(u'\n' + rule) + u'\n' + rule;
    }

    QList<QPushButton*> m_buttons;
    QString m_text;
    QCheckBox* m_check = nullptr;
    MessageAnswer m_cancel = MessageAnswer::None; // what Escape means
};

// When the answer also closes the dialog below, at once or a moment later, some desktops give the keyboard to nobody,
// or to another window.
void KeepKeyboard(const QWidget& below)
{
    const auto* const dialog = qobject_cast<const QDialog*>(below.window());
    if (!dialog || !dialog->parentWidget())
        return;
    const auto closing = QObject::connect(dialog, &QDialog::finished, dialog->parentWidget(), &QWidget::activateWindow);
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, dialog, [closing](const QWindow* window) {
        if (window) // it is back already
            QObject::disconnect(closing);
    });
}

MessageAnswer Ask(QWidget* owner, const QString& text, const std::vector<Button>& buttons, MessageIcon icon,
    const MessageExtras& extras)
{
    CMirellMessageBox box(owner ? owner : QApplication::activeWindow(), text, buttons, icon, extras);
    const QPointer<QWidget> below = box.parentWidget();
    const auto answer = static_cast<MessageAnswer>(box.exec());
    if (below)
        KeepKeyboard(*below);
    if (extras.remembered)
        *extras.remembered = box.IsChecked() ? answer : MessageAnswer::None;
    return answer;
}

} // namespace

MessageAnswer MirellMessageBox(
    QWidget* owner, const QString& text, MessageButtons buttons, MessageIcon icon, const MessageExtras& extras)
{
    return Ask(owner, text, ButtonsOf(buttons), icon, extras);
}

SaveAnswer AskToSave(QWidget* owner, const QString& question, bool canReplace, const MessageExtras& extras)
{
    std::vector<Button> buttons{{MessageAnswer::Cancel, orv::TextId(17421, "Cancel")},
        {MessageAnswer::No, orv::TextId(129020, "Don't save")},
        {MessageAnswer::Continue, orv::TextId(167074, "Save as")}};
    if (canReplace)
        buttons.push_back({MessageAnswer::Yes, orv::TextId(143217, "Save")});
    switch (Ask(owner, question, buttons, MessageIcon::Question, extras)) {
    case MessageAnswer::Yes:
        return SaveAnswer::Save;
    case MessageAnswer::Continue:
        return SaveAnswer::SaveAs;
    case MessageAnswer::No:
        return SaveAnswer::Drop;
    default: // also when the program's end took the question away
        return SaveAnswer::Cancel;
    }
}

std::optional<QString> AskForName(QWidget* owner, const NameQuestion& question)
{
    CMirellDialog dialog(owner, question.title, 420);
    auto* form = new CFormPage(80);
    auto* edit = new CMirellAlphanumericEdit(
        {.maxChars = RoomForNames(question.maxChars, question.suggestions), .refused = question.refused});
    edit->setText(question.name);
    edit->setSelection(0, int(question.selected > 0 ? question.selected : question.name.size()));
    if (!question.suggestions.isEmpty()) {
        auto* const completer = new QCompleter(question.suggestions, edit);
        completer->setCaseSensitivity(Qt::CaseInsensitive);
        completer->setFilterMode(Qt::MatchContains);
        edit->setCompleter(completer);
    }
    form->AddRow(question.label, edit);
    dialog.Body()->addWidget(form);

    QPushButton* action = dialog.SetAction(question.action);
    // The list of suggestions takes the key away from the button, also when nothing in it is chosen.
    QObject::connect(edit, &QLineEdit::returnPressed, &dialog, [=] {
        const QAbstractItemView* list = edit->completer() ? edit->completer()->popup() : nullptr;
        if (list && list->isVisible() && !list->currentIndex().isValid())
            action->click();
    });
    const auto update = [=] { action->setEnabled(!edit->text().trimmed().isEmpty()); };
    QObject::connect(edit, &QLineEdit::textChanged, &dialog, update);
    update();
    if (dialog.exec() != QDialog::Accepted)
        return {};
    return edit->text().trimmed();
}
