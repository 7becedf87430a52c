#include "Products/Mirell/FileOperations/FileQuestion.h"

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>

FileDecision AskFileQuestion(QWidget* owner, const FileQuestion& question)
{
    CMirellDialog dialog(owner, QString(), 440);
    auto* text = new QLabel(question.text);
    text->setWordWrap(true);
    dialog.Body()->addWidget(text);
    auto* forAll = new QCheckBox(orv::Str(122061));
    forAll->setVisible(question.mayRepeat);
    dialog.Body()->addWidget(forAll);

    FileDecision decision;
    QPushButton* cancel = PushButton(orv::Str(17421));
    QObject::connect(cancel, &QPushButton::clicked, &dialog, &QDialog::reject);
    std::vector<QPushButton*> buttons;
    for (const FileQuestion::Choice& choice : question.choices) {
        QPushButton* button
            = PushButton(orv::Str(choice.text), buttons.empty() ? ButtonKind::Default : ButtonKind::Normal);
        QObject::connect(button, &QPushButton::clicked, &dialog, [&dialog, &decision, answer = choice.answer] {
            decision.answer = answer;
            dialog.accept();
        });
        buttons.push_back(button);
    }
    // From the right: the usual choice, the others, and Cancel at the far left.
    if (buttons.size() == 3)
        dialog.SetButtons({cancel, nullptr, buttons[2], buttons[1], buttons[0]});
    else
        dialog.SetButtons({cancel, nullptr, buttons[1], buttons[0]});
    dialog.exec();
    decision.forAll = forAll->isChecked() && decision.answer != FileOpAnswer::Cancel;
    return decision;
}
