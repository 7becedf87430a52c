#include "Products/Mirell/OpenWith/CProgramsDialog.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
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
        add->setEnabled(!m_name->text().trimmed().isEmpty() && !m_command->text().trimmed().isEmpty());
        remove->setEnabled(m_list->currentRow() >= 0);
    };
    connect(m_name, &QLineEdit::textChanged, this, update);
    connect(m_command, &QLineEdit::textChanged, this, update);
    connect(m_list, &QListWidget::currentRowChanged, this, update);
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
    const auto found = std::ranges::find(m_offered, chosen);
    m_preferred->setCurrentIndex(found == m_offered.end() ? -1 : static_cast<int>(found - m_offered.begin()));
}

void CProgramsDialog::Add()
{
    const DesktopProgram program{.name = m_name->text().trimmed(), .command = orv::SplitCommand(m_command->text())};
    if (QStandardPaths::findExecutable(program.command.value(0)).isEmpty()) {
        MirellMessageBox(
            this, Str(228110, "There is no program “%1”.").arg(program.command.value(0, m_command->text())));
        return;
    }
    if (std::ranges::find(m_own, program.name, &DesktopProgram::name) != m_own.end()) {
        MirellMessageBox(this, Str(228111, "“%1” is in the list already. Take another name.").arg(program.name));
        return;
    }
    const int chosen = m_preferred->currentIndex();
    m_own.push_back(program);
    m_list->addItem(program.name);
    FillChoice(chosen < 0 ? program : DesktopProgram(m_offered[static_cast<size_t>(chosen)]));
    m_name->clear();
    m_command->clear();
}

void CProgramsDialog::Remove()
{
    const int row = m_list->currentRow(), chosen = m_preferred->currentIndex();
    const DesktopProgram preferred = chosen < 0 ? DesktopProgram() : m_offered[static_cast<size_t>(chosen)];
    m_own.erase(m_own.begin() + row);
    delete m_list->takeItem(row);
    FillChoice(preferred);
}

void CProgramsDialog::accept()
{
    COtherPrograms::SetOwn(m_own);
    if (const int chosen = m_preferred->currentIndex(); chosen >= 0)
        COtherPrograms::SetPreferred(m_offered[static_cast<size_t>(chosen)]);
    CMirellDialog::accept();
}
