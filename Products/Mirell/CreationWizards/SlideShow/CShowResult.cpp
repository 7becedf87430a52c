#include "Products/Mirell/CreationWizards/SlideShow/CShowResult.h"

#include "Common/Platform/DesktopPrograms.h"
#include "Common/Platform/DesktopSavers.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace orv;
using namespace Qt::StringLiterals;

CShowResult::CShowResult()
    : m_start(PushButton({}))
    , m_install(PushButton(Str(266540, "Install the screen saver")))
    , m_isCurrent(new QCheckBox(Str(266541, "Show it from now on")))
{
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(Look::RowGap);
    for (QWidget* const part : std::initializer_list<QWidget*>{m_start, m_install, m_isCurrent})
        row->addWidget(part);
    row->addStretch();
    m_isCurrent->setChecked(true);
    connect(m_start, &QPushButton::clicked, this, &CShowResult::Start);
    connect(m_install, &QPushButton::clicked, this, &CShowResult::Install);
}

CShowResult::~CShowResult()
{
    m_port.Close();
}

void CShowResult::SetShow(const QString& path, ShowKind kind)
{
    m_path = path;
    m_isSaver = kind == ShowKind::ScreenSaver;
    m_start->setText(m_isSaver ? Str(266542, "Try it out") : Str(266543, "Start the show"));
    m_install->setVisible(m_isSaver);
    m_isCurrent->setVisible(m_isSaver && TakesSavers());
    setVisible(!path.isEmpty() && kind != ShowKind::Flash);
}

void CShowResult::Start()
{
    DesktopProgram program{.name = {}, .command = {m_path}};
    if (m_isSaver)
        program.command.append(u"-s"_s);
    if (!StartProgramWithFiles(program, {}))
        MirellMessageBox(
            this, Str(266544, "“%1” can't be started. Files in this folder may").arg(ToDisplayName(m_path)));
}

void CShowResult::Install()
{
    if (!TakesSavers()) {
        MirellMessageBox(this, Str(266545, "Only XScreenSaver takes screen savers from"));
        return;
    }
    // The saver's settings have a line for each program, which a line break or a backslash in its name would end.
    const QString name = ToDisplayName(GetFileNamePart(m_path)).replace(u'\\', u'_'),
                  folder = LocalDataPath(u"Orv Systems/ScreenSavers"_s), target = PathCombine(folder, name);
    if (FileExists(target)
        && MirellMessageBox(this, Str(45436, "“%1” already exists. Replace it?").arg(name), MessageButtons::OkCancel,
               MessageIcon::Question, {.action = Str(281017, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
        return;
    m_install->setEnabled(false); // a show may be large
    m_runner.Run(
        [this, port = m_port, path = m_path, folder, target,
            saver = DesktopSaver{ReplaceFileExtension(name, {}), target},
            use = m_isCurrent->isChecked() ? SaverUse::Current : SaverUse::Listed](const std::stop_token& stop) {
            const bool isInstalled = CreateFolders(folder)
                && CopyFile(path, target, IfThere::Replace, [&stop](uint64_t) { return !stop.stop_requested(); })
                && AddDesktopSaver(saver, use);
            port.Post([this, isInstalled] {
                m_install->setEnabled(true);
                MirellMessageBox(this,
                    isInstalled ? Str(10082, "The screen saver has been installed.")
                                : Str(10083, "The screen saver couldn't be installed."),
                    MessageButtons::Ok, isInstalled ? MessageIcon::Information : MessageIcon::Error);
            });
        });
}
