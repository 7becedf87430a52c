// MirellTray works for the other programs while nobody looks: it receives what phones send, and has the collection
// catalogued when the person is away. The main program starts it.
#include "Common/Platform/Programs.h"
#include "Common/Platform/Usage.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/Start/LastSettings.h"
#include "Products/Mirell/Start/SingleInstance.h"
#include "tray/CThemeWatch.h"
#include "tray/CTrayWnd.h"
#include "tray/Hub/CHubManager.h"
#include "tray/MobileSync/MobileSyncReceiver.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

bool IsKill(const HandedOver& commandLine)
{
    return commandLine.arguments.contains("--kill") || commandLine.arguments.contains("/kill");
}

void TellOfLog(const QString& reason)
{
    MirellMessageBox(nullptr, reason);
}

} // namespace

int main(int argc, char** argv)
{
    if (orv::AnswersHelpOrVersion(argc, argv, "MirellTray",
            "MirellTray           waits beside the clock\n"
            "MirellTray --kill    ends the one that runs\n"))
        return 0;
    const HandedOver commandLine = HandedOver::Own(argc, argv);
    SingleInstance instance(u"MirellTovrinHemlar250-Instance"_s, orv::TrayKey().Path() + u"\\ADE"_s);
    if (!instance.Begin(commandLine, [](auto) {}))
        return instance.CouldNotHandOver() ? 1 : 0;
    if (IsKill(commandLine))
        return 0; // nothing ran

    QApplication application(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    QApplication::setDesktopFileName(u"MirellDesk"_s);
    QApplication::setApplicationVersion(QLatin1String(orv::ProgramVersion));
    if (QString missing; !orv::ResourceLibrary::Load(u"MirellTray"_s, &missing)) {
        qWarning("%s is missing", qPrintable(missing));
        return 1;
    }
    const CThemeWatch theme;
    EndInOrderOnSignals([] { QApplication::exit(); });

    orv::UiPort port(&application); // `instance` listens until the end
    int code = 0;
    {
        MobileSyncReceiver receiver;
        companion::CTrayWnd icon(receiver);
        CHubManager hub({.optionsChanged = [&] { port.Post([&] { icon.OnOptionsChanged(); }); },
            .logFailed = [&](const QString& reason) { port.Post([reason] { TellOfLog(reason); }); }});
        QObject::connect(&receiver, &MobileSyncReceiver::FilesReceived, &application, [&] { hub.OnFilesReceived(); });
        const orv::CProgramMark mark(u"MirellTray"_s); // from now on the other programs find it
        instance.Listen([&] {
            port.Post([&] {
                for (const HandedOver& line : instance.TakeAll())
                    if (IsKill(line))
                        DismissDialogsThen([] { QApplication::exit(); });
            });
        });
        code = QApplication::exec();
        port.Close();
    }
    WriteLastSettings();
    instance.Stop();
    return code;
}
