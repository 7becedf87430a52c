#include "Products/Mirell/OpenWith/COpenWithCommands.h"

#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Programs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/ShellOpenFile.h"
#include "Products/Mirell/OpenWith/Commands.h"
#include "Products/Mirell/OpenWith/COtherPrograms.h"
#include "Products/Mirell/OpenWith/CProgramsDialog.h"
#include "Products/Mirell/Shell/Services.h"

#include <QMenu>

using namespace Qt::StringLiterals;
using orv::DesktopProgram;
using orv::Str;

namespace {

QStringList PathsOf(const CDirRefTable& entries)
{
    QStringList paths;
    for (const DirEntryRefCountPtr& entry : entries)
        paths << entry->GetPath();
    return paths;
}

// Runs on a worker, and answers what the person has to know; mostly nothing.
void Ask(CModeFrameWnd& frame, const std::function<QString()>& run)
{
    frame.Workers().Start(u"Open in another program"_s, [=, &frame, port = frame.Port()](auto&) {
        if (const QString failure = run(); !failure.isEmpty())
            port.Post([&frame, failure] { MirellMessageBox(&frame, failure); });
    });
}

void Open(CModeFrameWnd& frame, const DesktopProgram& program, const QStringList& paths)
{
    if (paths.size() > 1 && !program.TakesSeveral()) {
        MirellMessageBox(&frame, Str(228117, "“%1” opens only one file at a time.").arg(program.name));
        return;
    }
    Ask(frame, [=] {
        QStringList files;
        for (const QString& path : paths) {
            const auto file = orv::CFileToTempFileManager::Get().GetFile(path);
            if (!file)
                return Str(228118, "“%1” can't be given to another program.")
                    .arg(orv::ToDisplayName(orv::GetFileNamePart(path)));
            files << *file;
        }
        return orv::StartProgramWithFiles(program, files) ? QString()
                                                          : Str(228113, "“%1” can't be started.").arg(program.name);
    });
}

} // namespace

COpenWithCommands::COpenWithCommands(CModeFrameWnd& frame, GetFiles getFiles)
    : m_frame(frame)
    , m_getFiles(std::move(getFiles))
{
    frame.Actions().Provide(u"OpenWith"_s, [this](QMenu& menu) { FillMenu(menu); });
    On(
        Cmd::OpenInOtherEditor, [this] { OpenInPreferred(); },
        [this](CmdUI& ui) { ui.enabled = !m_getFiles().IsEmpty(); });
    On(Cmd::ChoosePrograms, [this] { CProgramsDialog(&m_frame).exec(); });
    On(
        Cmd::ShowInFileManager,
        [this] {
            Ask(m_frame, [paths = PathsOf(m_getFiles())] {
                return ::ShowInFileManager(paths) ? QString()
                                                  : Str(228114, "The desktop has no file manager that shows files.");
            });
        },
        [this](CmdUI& ui) { ui.enabled = !m_getFiles().IsEmpty(); });
}

void COpenWithCommands::FillMenu(QMenu& menu) const
{
    menu.clear();
    const QStringList paths = PathsOf(m_getFiles());
    auto* const programs = Service<COtherPrograms>();
    if (programs && !paths.isEmpty()) {
        for (const DesktopProgram& program : programs->FindFor(paths)) {
            QAction* const action = menu.addAction(QString(program.name).replace(u'&', u"&&"_s),
                [this, program, paths] { Open(m_frame, program, paths); });
            action->setEnabled(paths.size() == 1 || program.TakesSeveral());
        }
        if (programs->IsRead())
            programs->Refresh(); // one may have been installed since
        else
            QObject::connect(
                programs, &COtherPrograms::Read, &menu, [this, &menu] { FillMenu(menu); }, Qt::SingleShotConnection);
    }
    if (menu.isEmpty())
        menu.addAction(Str(228112, "No program is known for these files"))->setEnabled(false);
}

void COpenWithCommands::OpenInPreferred() const
{
    const auto* const programs = Service<COtherPrograms>();
    if (!programs)
        return;
    if (!programs->GetPreferred() && CProgramsDialog(&m_frame).exec() != QDialog::Accepted)
        return;
    const QStringList paths = PathsOf(m_getFiles());
    if (const auto program = programs->GetPreferred(); program && !paths.isEmpty())
        Open(m_frame, *program, paths);
}

// Keys

COpenWithCommands::CProgramKeys::CProgramKeys(CModeFrameWnd& frame, COpenWithCommands& commands)
    : CNamedKeys(frame, orv::TextId(228100, "Other programs"))
    , m_commands(commands)
{
}

QStringList COpenWithCommands::CProgramKeys::GetNames() const
{
    QStringList names;
    if (const auto* const programs = Service<COtherPrograms>())
        for (const DesktopProgram& program : programs->FindFor({u"a.jpg"_s}))
            names << program.name;
    names.removeDuplicates();
    return names;
}

// Those of programs that have gone rest: another one may have got them since.
CNamedKeys::Keys COpenWithCommands::CProgramKeys::Load() const
{
    Keys keys = COtherPrograms::LoadKeys();
    const auto* const programs = Service<COtherPrograms>();
    if (!keys.empty() && programs && programs->IsRead())
        std::erase_if(keys, [names = GetNames()](const auto& each) { return !names.contains(each.first); });
    return keys;
}

bool COpenWithCommands::CProgramKeys::Save(const QString& name, const QKeySequence& keys)
{
    return COtherPrograms::SaveKeys(name, keys);
}

void COpenWithCommands::CProgramKeys::Run(const QString& name)
{
    const QStringList paths = PathsOf(m_commands.m_getFiles());
    const auto* const service = Service<COtherPrograms>();
    if (paths.isEmpty() || !service)
        return;
    const std::vector<DesktopProgram> programs = service->FindFor(paths);
    if (const auto program = std::ranges::find(programs, name, &DesktopProgram::name); program != programs.end())
        Open(m_commands.m_frame, *program, paths);
}
