#include "Products/Mirell/App/AboutBox.h"

#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Programs.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandActions.h"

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
    line->setForegroundRole(QPalette::PlaceholderText);
    return line;
}

} // namespace

void ShowAboutBox(QWidget* owner)
{
    CMirellDialog box(owner, CommandName(57664), 460);
    auto* heading = new QLabel(Str(29466));
    heading->setFont(Look::Title());
    box.Body()->addWidget(heading);
    box.Body()->addWidget(QuietLine(
        Str(59004).arg(QCoreApplication::applicationVersion().section(u'.', 0, 1)).arg(QDate::currentDate().year())));

    const QString folder = orv::GetProgramFolder();
    if (const auto thanks = orv::ReadWholeFile(folder + u"/AboutBox.txt"_s, s_longestText)) {
        auto* text = new QPlainTextEdit(QString::fromUtf8(*thanks));
        text->setReadOnly(true);
        text->setAccessibleName(Str(59005));
        text->setMinimumHeight(180);
        box.Body()->addWidget(text);
    }

    auto* licences = new QPushButton(Str(59005));
    const QString notices = folder + u'/' + Str(636);
    licences->setAutoDefault(false);
    licences->setVisible(orv::FileExists(notices));
    QObject::connect(
        licences, &QPushButton::clicked, &box, [notices] { static_cast<void>(orv::OpenWithUserProgram(notices)); });
    auto* close = new QPushButton(Str(59006));
    close->setDefault(true);
    QObject::connect(close, &QPushButton::clicked, &box, &QDialog::accept);
    box.SetButtons({licences, nullptr, close});
    box.exec();
}
