#include "Products/Mirell/FileOperations/FileQuestion.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/FitPixmap.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include <ranges>

using orv::Str;
using orv::TextId;

namespace {

constexpr QSize PictureBox(220, 150);
constexpr int Sharpness = 2; // pixels for each point: enough for every screen

FileQuestion::File Describe(const IDirEntry& entry, int heading, bool withPicture, const std::stop_token& quit)
{
    FileQuestion::File file{Str(heading), {}, entry.GetIconName(), {}};
    if (withPicture)
        file.picture = MakeThumbnail(entry, PictureBox * Sharpness, quit);
    if (const auto info = orv::GetFileInfo(entry.GetPath()); info && info->kind == orv::FileKind::File)
        file.facts = {orv::FormatByteSize(info->size), orv::FormatDateTime(orv::ToQDateTime(info->modified))};
    return file;
}

int FailureText(const FileOpContext& context, FileOpKind kind)
{
    if (context.hasArrived)
        return TextId(120170, "“%1” has arrived, but couldn't be removed from its");
    constexpr int texts[] = {TextId(120150, "“%1” couldn't be copied."), TextId(120151, "“%1” couldn't be moved."),
        TextId(120152, "No link to “%1” could be made."), TextId(120153, "“%1” couldn't be deleted."),
        TextId(120154, "“%1” couldn't be renamed.")}; // in the order of the kinds
    return texts[static_cast<int>(kind)];
}

QLabel* PlainText(QLabel* label)
{
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    return label;
}

QLayout* MakeCard(const FileQuestion::File& file, const QWidget& window)
{
    auto* picture = new QLabel;
    picture->setFixedSize(PictureBox);
    picture->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    picture->setPixmap(
        file.picture.isNull() ? ThemeIcon(file.icon).pixmap(64) : FitPixmap(file.picture, PictureBox, window));

    auto* card = new QVBoxLayout;
    card->setSpacing(4);
    card->addWidget(new QLabel(file.heading));
    card->addWidget(picture);
    card->addWidget(Note(file.facts.join(u" · ")));
    return card;
}

} // namespace

FileQuestion MakeFileQuestion(
    const FileOpContext& context, FileOpKind kind, bool showsPictures, const std::stop_token& quit)
{
    using enum FileOpAnswer;
    const QString name = context.entry->GetDisplayName();
    const bool deletes = kind == FileOpKind::Delete;
    FileQuestion question;
    question.mayRepeat = context.count > 1;
    switch (context.state) {
    case FileOpContext::State::Exists: {
        const DirEntryRefCountPtr there = context.entry->GetDataManager()->GetEntryForPath(context.targetPath);
        there->Exists(true);
        constexpr int text = TextId(122050, "There is already a file named “%1” in “%2”."),
                      textWithoutTrash = TextId(122056, "There is already a file named “%1” in “%2”.");
        question.saysThereIsNoTrash = orv::FindContainer(orv::GetParentPath(context.targetPath)) != nullptr;
        question.text = Str(question.saysThereIsNoTrash ? textWithoutTrash : text)
                            .arg(there->GetDisplayName(), there->GetParent()->GetDisplayName());
        question.choices = {{TextId(122051, "Keep both"), KeepBoth}, {TextId(122052, "Replace"), Replace}};
        question.files = {Describe(*there, TextId(120106, "In the folder"), showsPictures, quit),
            Describe(*context.entry, TextId(120107, "New"), showsPictures, quit)};
        break;
    }
    case FileOpContext::State::SidecarTaken:
        question.text = Str(215030, "“%1” can't have its name there: “%2” would")
                            .arg(name, orv::ToDisplayName(orv::GetFileNamePart(context.targetPath)))
            + u'\n' + Str(215031, "To keep both, this picture gets a number");
        question.choices = {{TextId(122051, "Keep both"), KeepBoth}};
        break;
    case FileOpContext::State::LacksWords:
        question.text = Str(215013, "“%1” would arrive without its rating and").arg(name) + u'\n'
            + Str(215014, "The catalog doesn't take them. It may be busy");
        question.choices = {{TextId(122057, "Try again"), Retry}};
        if (kind == FileOpKind::Copy) // the original keeps them
            question.choices.push_back({TextId(215015, "Copy anyway"), Continue});
        break;
    case FileOpContext::State::LeavesCatalog: // asked once, and Enter destroys nothing
        question.text = Str(215032, "What only the catalog knows about “%1” will be lost").arg(name) + u'\n'
            + Str(215033, "“%1” is kept out of the catalog, as cards")
                  .arg(orv::ToDisplayName(orv::GetFileNamePart(context.targetPath)));
        question.choices = {{TextId(122053, "Skip"), Skip}, {TextId(215034, "Move anyway"), Continue}};
        return question;
    case FileOpContext::State::NoTrash:
        // The Enter that agreed to the trash, pressed twice, must not destroy anything.
        question.text = Str(context.isDiskFull ? TextId(122060, "“%1” can't go to the trash, because the")
                                               : TextId(122054, "“%1” can't go to the trash, because this"))
                            .arg(name);
        question.choices = {{TextId(122053, "Skip"), Skip}, {TextId(122055, "Delete for ever"), Replace}};
        return question;
    case FileOpContext::State::ReadOnly:
        question.text
            = Str(deletes ? TextId(120104, "“%1” is read-only.") : TextId(120105, "“%1” is read-only.")).arg(name);
        if (deletes) { // it was protected against just this Enter
            question.choices = {{TextId(122053, "Skip"), Skip}, {TextId(122044, "Delete"), Continue}};
            return question;
        }
        question.choices = {{TextId(18100, "Rename"), Continue}};
        break;
    default:
        question.text = Str(FailureText(context, kind)).arg(name) + u'\n'
            + (context.error.endsWith(u'.') ? context.error // of a camera: a sentence for people
                                            : Str(120155, "The reason given is: %1.").arg(context.error));
        question.choices = {{TextId(122057, "Try again"), Retry}};
        break;
    }
    if (question.mayRepeat)
        question.choices.push_back({TextId(122053, "Skip"), Skip});
    return question;
}

FileDecision AskFileQuestion(QWidget* owner, const FileQuestion& question)
{
    CMirellDialog dialog(owner, QApplication::applicationDisplayName(), 500);
    dialog.Body()->addWidget(PlainText(Heading(question.text.section(u'\n', 0, 0))));
    dialog.Body()->addWidget(PlainText(Note(question.text.section(u'\n', 1))));
    auto* cards = new QHBoxLayout;
    cards->setSpacing(20);
    for (const FileQuestion::File& file : question.files)
        cards->addLayout(MakeCard(file, dialog)); // its owner may be none
    dialog.Body()->addLayout(cards);
    auto* forAll = new QCheckBox(Str(122061, "Do the same for all that follow"));
    dialog.Body()->addWidget(forAll);
    forAll->setVisible(question.mayRepeat);

    FileDecision decision;
    QPushButton* cancel = PushButton(Str(17421, "Cancel"));
    QObject::connect(cancel, &QPushButton::clicked, &dialog, &QDialog::reject);
    auto* choices = new QWidget;
    auto* row = new QHBoxLayout(choices);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(8);
    QPushButton* usual = nullptr;
    for (const FileQuestion::Choice& choice : std::views::reverse(question.choices)) { // the usual one at the right
        const bool isUsual = &choice == &question.choices.front();
        usual = PushButton(Str(choice.text), isUsual ? ButtonKind::Default : ButtonKind::Normal);
        QObject::connect(usual, &QPushButton::clicked, &dialog, [&dialog, &decision, answer = choice.answer] {
            decision.answer = answer;
            dialog.accept();
        });
        row->addWidget(usual);
    }
    dialog.SetButtons({nullptr, cancel, choices});
    usual->setFocus();
    dialog.exec();
    // Trying again without ever asking would have no end.
    decision.forAll
        = forAll->isChecked() && decision.answer != FileOpAnswer::Cancel && decision.answer != FileOpAnswer::Retry;
    return decision;
}
