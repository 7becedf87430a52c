#include "Products/Mirell/Chrome/AboutBox.h"

#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/Chrome/Help.h"

#include <QCoreApplication>
#include <QDate>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr qint64 s_longestText = 60000; // bytes

QLabel* QuietLine(const QString& text)
{
    auto* line = new QLabel(text);
    line->setProperty(StyleMark::Quiet, true);
    return line;
}

// Hidden when there is nothing to open.
QPushButton* OpeningButton(const QString& text, const QString& pathOrUrl)
{
    auto* button = new QPushButton(text);
    button->setAutoDefault(false);
    if (pathOrUrl.isEmpty())
        button->hide();
    QObject::connect(button, &QPushButton::clicked, button, [button, pathOrUrl] { OpenOrTell(button, pathOrUrl); });
    return button;
}

} // namespace

void ShowAboutBox(QWidget* owner, const AboutProgram& program)
{
    CMirellDialog box(owner, program.title.isEmpty() ? CommandName(Cmd::About) : program.title, 460);
    auto* heading = new QLabel(program.name.isEmpty() ? Str(29466, "MirellDesk") : program.name);
    heading->setFont(Look::Title());
    auto* head = new QGridLayout;
    head->setHorizontalSpacing(Look::PaneMargin);
    head->setVerticalSpacing(0);
    head->setColumnStretch(1, 1);
    head->addWidget(IconPicture(u"camera2"_s, 44), 0, 0, 2, 1);
    head->addWidget(heading, 0, 1);
    const QString version = QCoreApplication::applicationVersion().section(u'.', 0, 1);
    head->addWidget(
        QuietLine(Str(59004, "Version %1 · © %2 Orv Systems").arg(version).arg(QDate::currentDate().year())), 1, 1);
    box.Body()->addLayout(head);

    if (!program.purpose.isEmpty())
        box.Body()->addWidget(Note(program.purpose));

    const QString folder = orv::GetProgramFolder();
    if (const auto thanks = orv::ReadWholeFile(folder + u"/AboutBox.txt"_s, s_longestText)) {
        auto* text = new QPlainTextEdit(QString::fromUtf8(*thanks));
        text->setReadOnly(true);
        text->setAccessibleName(box.windowTitle());
        text->setMinimumHeight(180);
        box.Body()->addWidget(text);
    }

    const QString notices = folder + u'/' + Str(636, "NOTICES.txt");
    QPushButton* licences = OpeningButton(Str(59005, "Licences"), orv::FileExists(notices) ? notices : QString());
    auto* close = new QPushButton(Str(59006, "Close"));
    close->setDefault(true);
    QObject::connect(close, &QPushButton::clicked, &box, &QDialog::accept);
    box.SetButtons(
        {licences, OpeningButton(Str(59007, "Website"), GetWebPage(Str(47659, "https://mirelldesk.example/about"))),
            nullptr, close});
    close->setFocus();
    box.exec();
}
