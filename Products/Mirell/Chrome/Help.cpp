#include "Products/Mirell/Chrome/Help.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/CHelpLauncher.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QUrl>

#include <unistd.h>

void ShowHelp(int topic)
{
    OpenPage(orv::CHelpLauncher(QString::fromUtf16(orv::ApplicationKeyPath)).GetAddress(topic));
}

void OpenPage(const QString& address)
{
    const auto tellFailure = [] {
        MirellMessageBox(
            QApplication::activeWindow(), orv::Str(21077, "The page can't be opened. Check that a web browser"));
    };
    // Nobody owns it: it may end only with the browser, which stays when this program is closed.
    auto* const opener = new QProcess;
    opener->setStandardOutputFile(QProcess::nullDevice());
    opener->setStandardErrorFile(QProcess::nullDevice());
    opener->setChildProcessModifier([] { setsid(); });
    QObject::connect(opener, &QProcess::errorOccurred, qApp, [opener, tellFailure](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart) {
            opener->deleteLater();
            tellFailure();
        }
    });
    QElapsedTimer sinceStart;
    sinceStart.start();
    QObject::connect(opener, &QProcess::finished, qApp, [opener, tellFailure, sinceStart](int answer) {
        constexpr int NoBrowser = 3, ItFailed = 4; // also much later, when the browser is ended
        constexpr int SoonMs = 10'000;
        opener->deleteLater();
        if (answer == NoBrowser || (answer == ItFailed && sinceStart.elapsed() < SoonMs))
            tellFailure();
    });
    opener->start(QStringLiteral("xdg-open"), {address});
}

QString GetWebPage(const QString& address)
{
    return QUrl(address).host().endsWith(QLatin1String(".example")) ? QString() : address;
}
