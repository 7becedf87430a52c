// MirellMessageBox: the program's way to ask and to warn.
//
//     if (MirellMessageBox(this, Str(1302).arg(name), MessageButtons::OkCancel, MessageIcon::Question,
//             {.action = Str(2031)}) == MessageAnswer::Ok)
//
// The first sentence says what happened or is asked, the others what that means. Where agreeing destroys something for
// good, Enter must not agree: {.defaultAnswer = MessageAnswer::Cancel}.
#pragma once

#include <QString>

class QWidget;

enum class MessageIcon { None, Error, Question, Warning, Information };
enum class MessageButtons { Ok, OkCancel, YesNoCancel, YesNo, RetryCancel, AbortRetryIgnore, CancelTryContinue };
enum class MessageAnswer : unsigned {
    None = 0,
    Ok = 1,
    Cancel = 2,
    Abort = 3,
    Retry = 4,
    Ignore = 5,
    Yes = 6,
    No = 7,
    TryAgain = 10,
    Continue = 11
};

struct MessageExtras {
    QString action = {};  // names the button that agrees: "Delete" instead of "OK" or "Yes"
    QString title = {};   // the program's name when empty
    QString picture = {}; // an icon by name, instead of the usual one
    // A check box, shown when both are given. It is ticked when the answer isn't None; afterwards the answer is what
    // was pressed, or None when the box wasn't ticked. The caller keeps it and needn't ask again.
    QString checkText = {};
    MessageAnswer* remembered = nullptr;
    bool checkDisablesCancel = false;                  // "never ask, and always cancel" would make no sense
    MessageAnswer defaultAnswer = MessageAnswer::None; // what Enter means; without: the button that agrees
    QString cancel = {};                               // names the button that does nothing
    QString refusal = {};                              // names "No": "Don't save"
};

MessageAnswer MirellMessageBox(QWidget* owner, const QString& text, MessageButtons buttons = MessageButtons::Ok,
    MessageIcon icon = MessageIcon::Warning, const MessageExtras& extras = {});

// Asks for a name. Refused characters can't be typed. Nothing when it was cancelled; never an empty name.
struct NameQuestion {
    QString title, label, action;
    QString name = {};
    QString refused = {};
    QStringList suggestions = {};
    qsizetype selected = 0; // so many characters are replaced by typing; without: all
    int maxChars = 255;
};
std::optional<QString> AskForName(QWidget* owner, const NameQuestion& question);
