#include "Products/Mirell/OpenWith/CProgramsDialog.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Shell/Services.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QStandardPaths>

using namespace Qt::StringLiterals;
using orv::DesktopProgram;
using orv::Str;

CProgramsDialog::CProgramsDialog(QWidget* owner)
    : CMirellDialog(owner, Str(228100, "Other programs"), 520)
    , m_preferred(new QComboBox)
    , m_list(new QListWidget)
    , m_name(new QLineEdit)
    , m_command(new QLineEdit)
{
    auto* form = new CFormPage;
    form->AddRow(Str(228101, "Used most"), m_preferred);
    form->AddNote(Str(228102, "It opens pictures with Ctrl+Alt+P."));
    form->AddHeading(Str(228103, "Programs that the desktop doesn't know"));
    Body()->addWidget(form);
    m_list->setAccessibleName(Str(228103, "Programs that the desktop doesn't know"));
    m_list->setMinimumHeight(110);
    Body()->addWidget(m_list);

    auto* more = new CFormPage;
    more->AddRow(Str(228104, "Name"), m_name);
    more->AddRow(Str(228105, "Command"), m_command);
    more->AddNote(Str(228106, "The files follow the command; “%f” takes their place, one at a time."));
    Body()->addWidget(more);
    QPushButton *const add = PushButton(Str(228107, "Add")), *const remove = PushButton(Str(228108, "Remove"));
    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(remove);
    buttons->addWidget(add);
    Body()->addLayout(buttons);
    SetAction(Str(228109, "Save"));

    const auto update = [=, this] {
        add->setEnabled(!m_command->text().trimmed().isEmpty());
        remove->setEnabled(m_list->currentRow() >= 0);
    };
    connect(m_name, &QLineEdit::textChanged, this, update);
    connect(m_command, &QLineEdit::textChanged, this, update);
    connect(m_list, &QListWidget::currentRowChanged, this, [=, this](int row) { // to be changed
        m_name->setText(row < 0 ? QString() : m_own[static_cast<size_t>(row)].name);
        m_command->setText(row < 0 ? QString() : orv::JoinCommand(m_own[static_cast<size_t>(row)].command));
        update();
    });
    connect(add, &QPushButton::clicked, this, [this] { Add(); });
    connect(remove, &QPushButton::clicked, this, [this] { Remove(); });

    for (const DesktopProgram& program : m_own)
        m_list->addItem(program.name);
    const auto* const programs = Service<COtherPrograms>();
    FillChoice(programs ? programs->GetPreferred().value_or(DesktopProgram()) : DesktopProgram());
    update();
}

void CProgramsDialog::FillChoice(const DesktopProgram& chosen)
{
    m_offered = m_own;
    if (const auto* const programs = Service<COtherPrograms>())
        for (const DesktopProgram& program : programs->FindFor({u"a.jpg"_s}))
            if (!program.id.isEmpty())
                m_offered.push_back(program);
    m_preferred->clear();
    for (const DesktopProgram& program : m_offered)
        m_preferred->addItem(program.name);
    const auto found = std::ranges::find_if(m_offered, // it may have a new command
        [&](const DesktopProgram& program) { return program.id == chosen.id && program.name == chosen.name; });
    m_preferred->setCurrentIndex(found == m_offered.end() ? -1 : static_cast<int>(found - m_offered.begin()));
}

// Of a program that is selected in the list, the typed command takes the old one's place.
bool CProgramsDialog::Add()
{
    DesktopProgram program{.name = m_name->text().trimmed(), .command = orv::SplitCommand(m_command->text())};
    if (program.name.isEmpty())
        program.name = orv::GetFileNamePart(program.command.value(0));
    if (QStandardPaths::findExecutable(program.command.value(0)).isEmpty()) {
        MirellMessageBox(
            this, Str(228110, "There is no program “%1”.").arg(program.command.value(0, m_command->text())));
        return false;
    }
    const int chosen = m_preferred->currentIndex();
    const auto known = std::ranges::find(m_own, program.name, &DesktopProgram::name);
    if (known == m_own.end()) {
        m_own.push_back(program);
        m_list->addItem(program.name);
    } else if (known - m_own.begin() == m_list->currentRow()) {
        *known = program;
    } else {
        MirellMessageBox(this, Str(228111, "“%1” is in the list already. Take another name.").arg(program.name));
        return false;
    }
    FillChoice(chosen < 0 ? program : DesktopProgram(m_offered[static_cast<size_t>(chosen)]));
    m_list->setCurrentRow(-1);
    m_name->clear();
    m_command->clear();
    return true;
}

void CProgramsDialog::Remove()
{
    const int row = m_list->currentRow(), chosen = m_preferred->currentIndex();
    const DesktopProgram preferred = chosen < 0 ? DesktopProgram() : m_offered[static_cast<size_t>(chosen)];
    delete m_list->takeItem(row); // which selects another one, by its old number
    m_own.erase(m_own.begin() + row);
    FillChoice(preferred);
}

void CProgramsDialog::accept()
{
    const int row = m_list->currentRow();
    const bool isOnlyShown = row >= 0 && m_name->text() == m_own[static_cast<size_t>(row)].name
        && m_command->text() == orv::JoinCommand(m_own[static_cast<size_t>(row)].command);
    if (!isOnlyShown && !m_command->text().trimmed().isEmpty() && !Add()) // typed, and nobody pressed "Add"
        return;
    COtherPrograms::SetOwn(m_own);
    if (const int chosen = m_preferred->currentIndex(); chosen >= 0)
        COtherPrograms::SetPreferred(m_offered[static_cast<size_t>(chosen)]);
    CMirellDialog::accept();
}
