#include "tray/MobileSync/Windows/CReceiveQuestion.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using orv::Str;

CReceiveQuestion::CReceiveQuestion(
    const QString& phone, const QString& address, std::function<void(std::optional<bool> yes)> answer)
    : CMirellDialog(nullptr, Str(291030, "Pictures from a phone"), 440)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setWindowFlag(Qt::WindowStaysOnTopHint);
    setModal(QApplication::activeModalWidget()); // else that one would keep it from being answered

    auto* const question = new QLabel(phone.isEmpty() ? Str(291031, "Receive from %1?").arg(address)
                                                      : Str(291032, "Receive from %1 (%2)?").arg(phone, address));
    question->setTextFormat(Qt::PlainText); // a stranger's words
    question->setWordWrap(true);
    Body()->addWidget(question);
    Body()->addWidget(Note(Str(291033, "It may send pictures and videos until you stop")));

    QPushButton* const refuse = PushButton(Str(291034, "Don't receive"), ButtonKind::Default);
    QPushButton* const agree = PushButton(Str(291035, "Receive"));
    constexpr int Refused = 2; // who only closes the window is asked again when the phone comes again
    connect(refuse, &QPushButton::clicked, this, [this] { done(Refused); });
    connect(agree, &QPushButton::clicked, this, &QDialog::accept);
    SetButtons({nullptr, refuse, agree});
    refuse->setFocus();
    connect(this, &QDialog::finished, this, [answer = std::move(answer)](int result) {
        answer(result == Rejected ? std::nullopt : std::optional(result == Accepted));
    });
}
