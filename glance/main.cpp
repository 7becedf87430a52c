// MirellGlance shows one picture file at once, and the others of its folder. Everything else is the main program's:
// it takes over what this viewer doesn't show, and every picture while it runs.
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Programs.h"
#include "Common/Platform/Usage.h"
#include "Common/PlugIns/CodecLease.h"
#include "Common/PlugIns/PlugInSettings.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/UIControls/SaveAs/SaveDialogs.h"
#include "Common/Utils/ResourceLibrary.h"
#include "glance/CanViewFile.h"
#include "glance/CMainFrameWnd.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/Start/LastSettings.h"
#include "Products/Mirell/Start/SingleInstance.h"
#include "Products/Mirell/Start/StartRequest.h"

#include <QApplication>
#include <QPointer>

#include <unistd.h>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

const QString s_settings = QString::fromUtf16(orv::ApplicationKeyPath);

// The file that this viewer shows, or nothing.
QString FindOwnFile(const HandedOver& commandLine)
{
    const StartRequest request = ParseCommandLine(commandLine.arguments, commandLine.currentFolder);
    const bool isOne = request.action == StartRequest::Action::ViewFiles && request.paths.size() == 1;
    if (!isOne || request.hasSwitches || !GlancerSettings::IsWanted() || orv::FindProgram(u"MirellDesk"_s))
        return {};
    const QString& path = request.paths.first();
    return CanViewFile(path, orv::PlugInSettings::Load().ignoresExtension) ? path : QString();
}

int BecomeMainProgram(char** argv)
{
    const std::string program = orv::ToFileBytes(orv::GetProgramFolder() + u"/MirellDesk"_s);
    argv[0] = const_cast<char*>(program.c_str());
    execv(argv[0], argv);
    perror(program.c_str());
    return 1;
}

} // namespace

int main(int argc, char** argv)
{
    if (orv::AnswersHelpOrVersion(
            argc, argv, "MirellGlance", "MirellGlance FILE    shows the picture, and the others of its folder\n"))
        return 0;
    const HandedOver commandLine = HandedOver::Own(argc, argv);
    const QString path = FindOwnFile(commandLine);
    if (path.isEmpty())
        return BecomeMainProgram(argv);

    SingleInstance instance(u"Glancer_of_MirellHemlar250"_s, s_settings + u"\\Glancer\\13\\Open"_s);
    if (!instance.Begin(
            commandLine, [](auto) {}, 1s)
        && !instance.CouldNotHandOver()) // else it shows the picture itself
        return 0;

    // The picture is decoded while the window is built, for the size that it had last time.
    const GlancerSettings settings;
    orv::PageOrder order;
    if (settings.OpensFitted())
        order.box = {settings.viewWidth, settings.viewHeight};
    order.useRawPreview = settings.useEmbeddedPreview;
    order.animate = !settings.disableAnimation;
    orv::CodecLease::SetIdleHelpers(0, std::chrono::seconds(2)); // a picture that is only looked at needs no decoder
    orv::EarlyPage early = orv::DecodeEarly(path, order);
    const auto image = early.image;

    QApplication application(argc, argv);
    QApplication::setDesktopFileName(u"MirellGlance"_s);
    QApplication::setApplicationVersion(QLatin1String(orv::ProgramVersion));
    if (QString missing; !orv::ResourceLibrary::Has(149) && !orv::ResourceLibrary::Load(u"MirellGlance"_s, &missing)) {
        qWarning("%s is missing", qPrintable(missing));
        return 1;
    }
    StartTheme(orv::COptions().Get<orv::CGenericOptions>()->theme);
    InstallSaveDialogs();
    CMainFrameWnd frame;
    frame.GetView()->Expect(std::move(early));
    frame.GetView()->Open(path, image);
    frame.ShowInPlace();

    EndInOrderOnSignals([&frame] {
        frame.KeepSettings();
        QApplication::exit();
    });
    RescueWithoutDisplay([frame = QPointer(&frame)] {
        if (frame)
            frame->KeepSettings();
        WriteLastSettings();
    });

    orv::UiPort port(&application);
    const auto look = [&] {
        port.Post([&] {
            for (const HandedOver& line : instance.TakeAll()) {
                const StartRequest request = ParseCommandLine(line.arguments, line.currentFolder);
                if (!line.activationToken.isEmpty())
                    qputenv("XDG_ACTIVATION_TOKEN", line.activationToken); // lets the window come to the front
                if (!request.paths.isEmpty())
                    frame.OpenPath(request.paths.first());
            }
        });
    };
    if (!instance.CouldNotHandOver()) // else they are for the copy that runs already
        instance.Listen(look);
    const int code = QApplication::exec();
    port.Close();
    WriteLastSettings();
    instance.Stop();
    return code;
}
