// orv-show: the player of the shows that people give away. Each is a copy of this program with its pictures behind it;
// ending in ".scr" it is a screen saver. It starts itself again to play sounds.
#include "Common/Utils/ResourceLibrary.h"
#include "CPackedShow.h"
#include "Products/Mirell/Player/Engine/RunPlayer.h"
#include "Products/Mirell/Player/Playback/CPlayerProcess.h"
#include "Products/Mirell/SlideShow/Engine/ShowProgram.h"

#include <QMessageBox>
#include <QStyleFactory>

#include <cstring>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr char PlayerSwitch[] = "--player", Self[] = "/proc/self/exe";

// The colours of the suite, which has its own style.
QPalette MakePalette()
{
    QPalette palette;
    for (const auto& [role, colour] : std::initializer_list<std::pair<QPalette::ColorRole, QRgb>>{
             {QPalette::Window, 0x1F1F1F}, {QPalette::WindowText, 0xD6D6D6}, {QPalette::Base, 0x161616},
             {QPalette::Text, 0xD6D6D6}, {QPalette::Button, 0x333333}, {QPalette::ButtonText, 0xD6D6D6},
             {QPalette::Highlight, 0x5E9CCF}, {QPalette::Link, 0x7FB6E3}, {QPalette::Light, 0x333333},
             {QPalette::ToolTipBase, 0x262626}, {QPalette::ToolTipText, 0xD6D6D6}})
        palette.setColor(role, QColor(colour));
    return palette;
}

} // namespace

int main(int argc, char** argv)
{
    if (argc == 2 && std::strcmp(argv[1], PlayerSwitch) == 0)
        return orv::RunPlayer();
    CPlayerProcess::SetProgram(Self, PlayerSwitch);

    PrepareShowProgram(argc, argv);
    QApplication app(argc, argv);
    QApplication::setApplicationName(QFileInfo(QString::fromLocal8Bit(argv[0])).completeBaseName());
    QApplication::setStyle(QStyleFactory::create(u"Fusion"_s));
    QApplication::setPalette(MakePalette());

    CPackedShow show;
    if (const orv::Result<> opened = show.Open(QString::fromLatin1(Self)); !opened) {
        qWarning("%s", opened.error().message.c_str());
        if (!qEnvironmentVariableIsSet("XSCREENSAVER_WINDOW")) // there it would lie over the locked screen
            QMessageBox::critical(nullptr, QApplication::applicationName(), Str(266501, "This slide show is damaged"));
        return 1;
    }
    return RunShowProgram(app, show.settings, show.items);
}
