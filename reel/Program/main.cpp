// MirellReel puts picture frames on the desktop.
#include "Common/Messaging/CSenderProcessManager.h"
#include "Common/Messaging/FrameMessages.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Programs.h"
#include "Common/Platform/Usage.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/Start/LastSettings.h"
#include "reel/CHideWnd.h"

#include <QApplication>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

const QString s_program = u"MirellReel"_s;
const QString s_lock = u"MirellReel25"_s; // of the one running copy

// Frames lie where people put them. Wayland lets no window choose its place, X11 and its stand-in there do.
void AskForPlaces()
{
    const QByteArray asked = qgetenv("QT_QPA_PLATFORM");
    if (asked.isEmpty() || asked.startsWith("wayland"))
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
}

// A copy that is only starting will soon listen.
void WaitForRunningCopy(const orv::CSenderProcessManager& frames)
{
    if (orv::FindLockOwner(s_lock))
        frames.WaitForPeer(std::chrono::seconds(10));
}

int End(const orv::CSenderProcessManager& frames)
{
    WaitForRunningCopy(frames);
    return orv::SetStartAtLogin(s_program, false) && orv::EndProgram(s_program) ? 0 : 1;
}

int Refuse(const QString& reason)
{
    MirellMessageBox(nullptr, reason, MessageButtons::Ok, MessageIcon::Error, {.title = Str(102, "MirellReel")});
    return 1;
}

} // namespace

int main(int argc, char** argv)
{
    if (orv::AnswersHelpOrVersion(argc, argv, "MirellReel",
            "MirellReel           shows your pictures in frames on the desktop\n"
            "MirellReel --kill    ends it, and it doesn't start at login any more\n"))
        return 0;
    const std::string_view argument = argc == 2 ? argv[1] : "";
    orv::CSenderProcessManager frames;
    frames.Init(orv::ProgramId::Frames, orv::ProgramId::Frames);
    if (argument == "--kill" || argument == "/kill")
        return End(frames);
    orv::CNamedMutex lock(s_lock);
    if (!lock.TryLock() && orv::FindLockOwner(s_lock)) { // else there is no place for locks
        WaitForRunningCopy(frames);
        return frames.SendCommand(static_cast<int32_t>(FrameMessage::ComeForward)) ? 0 : 1;
    }
    frames.Close();

    AskForPlaces();
    QApplication application(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false); // frames count as none
    QApplication::setDesktopFileName(s_program);
    QApplication::setApplicationVersion(QLatin1String(orv::ProgramVersion));
    if (QString missing; !orv::ResourceLibrary::Load(s_program, &missing)) {
        qWarning("%s is missing", qPrintable(missing));
        return 1;
    }
    StartTheme(orv::COptions().Get<orv::CGenericOptions>()->theme);

    if (!orv::FileExists(orv::GetProgramFolder() + u"/PlugIns/IDE_OrvStd.apl"_s))
        return Refuse(Str(104, "The slide show can't be started because"));
    CFrameThemes themes;
    if (!themes.LoadThemes(orv::GetProgramFolder() + u"/MirellReeler Themes"_s))
        return Refuse(Str(109, "The slide show can't be started because its frame"));
    CHideWnd owner(std::move(themes), argument == "/nodefaultfolder" || argument == "--nodefaultfolder");
    EndInOrderOnSignals([&owner] { owner.Destroy(); });
    const orv::CProgramMark mark(s_program); // it listens now
    const int code = QApplication::exec();
    WriteLastSettings();
    return code;
}
