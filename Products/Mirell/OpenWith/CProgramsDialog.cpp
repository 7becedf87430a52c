#include "Products/Mirell/OpenWith/CProgramsDialog.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Shell/Services.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QSignalBlocker>
#include <QStandardPaths>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::DesktopProgram;
using orv::Str;

CProgramsDialog::CProgramsDialog(QWidget* owner)
    : CMirellDialog(owner, Str(228100, "Other programs"), 520)
    , m_preferred(new QComboBox)
{
    auto* form = new CFormPage;
    form->AddRow(Str(228101, "Used most"), m_preferred);
    form->AddNote(Str(228102, "It opens pictures with Ctrl+Alt+P."));
    form->AddHeading(Str(228103, "Programs that open pictures"));
    Body()->addWidget(form);
    Body()->addWidget(MakeList());
    Body()->addWidget(MakeForm());
    SetAction(Str(228109, "Save"));

    const auto* const service = Service<COtherPrograms>();
    m_programs = service ? service->FindFor({u"a.jpg"_s}) : COtherPrograms::GetOwn();
    const auto preferred = service ? service->GetPreferred() : std::nullopt;
    const auto found = std::ranges::find_if(m_programs, // it may have a new command
        [&](const DesktopProgram& each) {
            return preferred && each.id == preferred->id && each.name == preferred->name;
        });
    ShowPrograms(found == m_programs.end() ? -1 : static_cast<int>(found - m_programs.begin()), -1);
}

QWidget* CProgramsDialog::MakeList()
{
    m_list = new QListWidget;
    m_list->setAccessibleName(Str(228103, "Programs that open pictures"));
    m_list->setProperty(StyleMark::Framed, true);
    m_list->setMinimumHeight(150);
    m_up = IconButton(u"arrow-up"_s, Str(119015, "Move up"));
    m_down = IconButton(u"arrow-down"_s, Str(119016, "Move down"));
    connect(m_list, &QListWidget::currentRowChanged, this, [this] { ShowSelected(); });
    connect(m_up, &QToolButton::clicked, this, [this] { Move(-1); });
    connect(m_down, &QToolButton::clicked, this, [this] { Move(+1); });

    auto* moves = new QVBoxLayout;
    moves->addStretch();
    moves->addWidget(m_up);
    moves->addWidget(m_down);
    moves->addStretch();
    auto* whole = new QWidget;
    auto* row = new QHBoxLayout(whole);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(m_list, 1);
    row->addLayout(moves);
    return whole;
}

QWidget* CProgramsDialog::MakeForm()
{
    m_name = new QLineEdit;
    m_command = new QLineEdit;
    m_add = PushButton(Str(228107, "Add"));
    m_change = PushButton(Str(228115, "Change"));
    m_remove = PushButton(Str(228108, "Remove"));
    for (const QLineEdit* const edit : {m_name, m_command})
        connect(edit, &QLineEdit::textChanged, this, &CProgramsDialog::UpdateButtons);
    connect(m_add, &QPushButton::clicked, this, [this] { Add(); });
    connect(m_change, &QPushButton::clicked, this, [this] { Change(); });
    connect(m_remove, &QPushButton::clicked, this, [this] { Remove(); });

    auto* form = new CFormPage;
    form->AddHeading(Str(228116, "One that the desktop doesn't know"));
    form->AddRow(Str(228104, "Name"), m_name);
    form->AddRow(Str(228105, "Command"), m_command);
    form->AddNote(Str(228106, "The files follow the command; “%f” takes their place, one at a time."));
    auto* whole = new QWidget;
    auto* column = new QVBoxLayout(whole);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(form);
    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    for (QPushButton* const button : {m_remove, m_change, m_add}) {
        buttons->addWidget(button);
        // Pressed, it goes off, and the keyboard would go on to “Cancel”.
        connect(button, &QPushButton::clicked, m_name, qOverload<>(&QWidget::setFocus));
    }
    column->addLayout(buttons);
    return whole;
}

void CProgramsDialog::ShowPrograms(int preferred, int selected)
{
    {
        const QSignalBlocker blocker(m_list);
        m_preferred->clear();
        m_list->clear();
        for (const DesktopProgram& program : m_programs) {
            m_preferred->addItem(program.name);
            m_list->addItem(program.name);
        }
        m_preferred->setCurrentIndex(preferred);
        m_list->setCurrentRow(selected);
    }
    ShowSelected();
}

DesktopProgram* CProgramsDialog::GetSelectedOwn()
{
    const int row = m_list->currentRow();
    DesktopProgram* const program = row < 0 ? nullptr : &m_programs[static_cast<size_t>(row)];
    return program && program->id.isEmpty() ? program : nullptr;
}

void CProgramsDialog::ShowSelected()
{
    const DesktopProgram* const own = GetSelectedOwn();
    if (!own && (m_name->isModified() || m_command->isModified())) // a new one is being typed
        return UpdateButtons();
    m_name->setText(own ? own->name : QString());
    m_command->setText(own ? orv::JoinCommand(own->command) : QString());
    UpdateButtons();
}

bool CProgramsDialog::IsTyped()
{
    const DesktopProgram* const own = GetSelectedOwn();
    const QString command = m_command->text().trimmed();
    return !command.isEmpty()
        && !(own && own->name == m_name->text().trimmed() && orv::JoinCommand(own->command) == command);
}

void CProgramsDialog::UpdateButtons()
{
    const int row = m_list->currentRow();
    m_up->setEnabled(row > 0);
    m_down->setEnabled(row >= 0 && row + 1 < m_list->count());
    m_remove->setEnabled(GetSelectedOwn());
    m_change->setEnabled(GetSelectedOwn() && IsTyped());
    m_add->setEnabled(IsTyped());
}

void CProgramsDialog::Move(int by)
{
    if (GetSelectedOwn() && IsTyped() && !Change())
        return;
    const int row = m_list->currentRow();
    int preferred = m_preferred->currentIndex();
    preferred = preferred == row ? row + by : preferred == row + by ? row : preferred;
    std::swap(m_programs[static_cast<size_t>(row)], m_programs[static_cast<size_t>(row + by)]);
    ShowPrograms(preferred, row + by);
}

void CProgramsDialog::ForgetTyped()
{
    m_name->setText({});
    m_command->setText({});
}

std::optional<DesktopProgram> CProgramsDialog::TakeTyped(const DesktopProgram* changed)
{
    DesktopProgram program{.name = m_name->text().trimmed(), .command = orv::SplitCommand(m_command->text())};
    if (program.name.isEmpty())
        program.name = orv::GetFileNamePart(program.command.value(0));
    if (QStandardPaths::findExecutable(program.command.value(0)).isEmpty()) {
        MirellMessageBox(
            this, Str(228110, "There is no program “%1”.").arg(program.command.value(0, m_command->text())));
        return {};
    }
    if (std::ranges::any_of(
            m_programs, [&](const DesktopProgram& each) { return &each != changed && each.name == program.name; })) {
        MirellMessageBox(this, Str(228111, "“%1” is in the list already. Take another name.").arg(program.name));
        return {};
    }
    return program;
}

// Behind the person's other ones.
bool CProgramsDialog::Add()
{
    const std::optional<DesktopProgram> program = TakeTyped(nullptr);
    if (!program)
        return false;
    const auto last = std::ranges::find_if(
        m_programs.rbegin(), m_programs.rend(), [](const DesktopProgram& each) { return each.id.isEmpty(); });
    const int row = static_cast<int>(m_programs.rend() - last), preferred = m_preferred->currentIndex();
    m_programs.insert(m_programs.begin() + row, *program);
    ForgetTyped();
    ShowPrograms(preferred < 0 ? row : preferred + (preferred >= row), -1);
    return true;
}

bool CProgramsDialog::Change()
{
    DesktopProgram& own = *GetSelectedOwn();
    const std::optional<DesktopProgram> program = TakeTyped(&own);
    if (!program)
        return false;
    if (program->name != own.name) {
        const auto before = m_namesBefore.extract(own.name);
        m_namesBefore[program->name] = before.empty() ? own.name : before.mapped();
    }
    own = *program;
    ShowPrograms(m_preferred->currentIndex(), m_list->currentRow());
    return true;
}

void CProgramsDialog::Remove()
{
    const int row = m_list->currentRow(), preferred = m_preferred->currentIndex();
    ForgetTyped();
    m_programs.erase(m_programs.begin() + row);
    ShowPrograms(preferred == row ? -1 : preferred - (preferred > row), -1);
}

void CProgramsDialog::accept()
{
    if (IsTyped() && !(GetSelectedOwn() ? Change() : Add())) // and nobody pressed a button
        return;
    orv::CRegistryTransaction together;
    const auto keys = COtherPrograms::LoadKeys();
    for (const auto& [name, before] : m_namesBefore) // first, since two may have swapped their names
        COtherPrograms::SaveKeys(before, {});
    for (const auto& [name, before] : m_namesBefore)
        if (const auto found = keys.find(before); found != keys.end())
            COtherPrograms::SaveKeys(name, found->second);
    COtherPrograms::SetAll(m_programs);
    if (const int chosen = m_preferred->currentIndex(); chosen >= 0)
        COtherPrograms::SetPreferred(m_programs[static_cast<size_t>(chosen)]);
    if (together.Commit() != orv::RegResult::Done)
        return void(
            MirellMessageBox(this, Str(220078, "“%1” couldn't be saved. Check that your home").arg(windowTitle())));
    CMirellDialog::accept();
}
