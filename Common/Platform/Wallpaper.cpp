#include "Common/Platform/Wallpaper.h"

#include "Common/Platform/CPortalRequest.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>
#include <QEventLoop>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QRegularExpression>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// What a desktop says about its wallpaper: the names of its settings and their values, in its own form.
using Settings = QJsonObject;

struct Desktop {
    QLatin1StringView name; // as XDG_CURRENT_DESKTOP has it
    QLatin1StringView schema = {};
    Settings (*read)(const Desktop&);
    bool (*write)(const Desktop&, const Settings&);
    void (*change)(Settings&, const QString& path); // so that this picture is shown
};

std::optional<QString> Run(const QString& program, const QStringList& arguments)
{
    constexpr int PatienceMs = 10000;
    QProcess process;
    process.start(program, arguments);
    if (!process.waitForFinished(PatienceMs) || process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0)
        return {};
    return QString::fromUtf8(process.readAllStandardOutput());
}

QString ToUrl(const QString& path)
{
    return QString::fromLatin1("file://" + QByteArray::fromStdString(ToFileBytes(path)).toPercentEncoding("/"));
}

// Reads lines of a name and a value.
Settings ReadLines(const QString& lines, const QRegularExpression& wanted)
{
    Settings settings;
    for (const QString& line : lines.split(u'\n'))
        if (const auto match = wanted.match(line); match.hasMatch())
            settings.insert(match.captured(1), match.captured(2));
    return settings;
}

// ---- GNOME and its relatives: gsettings. Values are in its text form, with quotes.

Settings ReadGSettings(const Desktop& desktop)
{
    static const QRegularExpression s_wanted(u"^\\S+ (picture-\\S+) (.*)$"_s);
    return ReadLines(Run(u"gsettings"_s, {u"list-recursively"_s, desktop.schema}).value_or(QString()), s_wanted);
}

bool WriteGSettings(const Desktop& desktop, const Settings& settings)
{
    bool isDone = !settings.isEmpty();
    for (auto each = settings.begin(); each != settings.end(); ++each)
        isDone &= Run(u"gsettings"_s, {u"set"_s, desktop.schema, each.key(), each->toString()}).has_value();
    return isDone;
}

void ChangeGSettings(Settings& settings, const QString& path)
{
    for (auto each = settings.begin(); each != settings.end(); ++each) {
        if (each.key().startsWith("picture-uri"_L1))
            *each = u"'%1'"_s.arg(ToUrl(path).replace(u'\'', u"%27"_s));
        else if (each.key() == "picture-filename"_L1)
            *each = u"'%1'"_s.arg(QString(path).replace(u'\\', u"\\\\"_s).replace(u'\'', u"\\'"_s));
        else if (each.key() == "picture-options"_L1)
            *each = u"'zoom'"_s;
    }
}

// ---- Xfce: xfconf-query. Each screen and workspace has settings of its own.

Settings ReadXfce(const Desktop& /*desktop*/)
{
    static const QRegularExpression s_wanted(u"^(/backdrop/\\S+/(?:last-image|image-style)) +(.*)$"_s);
    return ReadLines(Run(u"xfconf-query"_s, {u"-c"_s, u"xfce4-desktop"_s, u"-lv"_s}).value_or(QString()), s_wanted);
}

bool WriteXfce(const Desktop& /*desktop*/, const Settings& settings)
{
    bool isDone = !settings.isEmpty();
    for (auto each = settings.begin(); each != settings.end(); ++each)
        isDone &= Run(u"xfconf-query"_s, {u"-c"_s, u"xfce4-desktop"_s, u"-p"_s, each.key(), u"-s"_s, each->toString()})
                      .has_value();
    return isDone;
}

void ChangeXfce(Settings& settings, const QString& path)
{
    constexpr auto Zoomed = "5"_L1;
    for (auto each = settings.begin(); each != settings.end(); ++each)
        *each = each.key().endsWith("last-image"_L1) ? path : QString(Zoomed);
}

// ---- Plasma: scripts of its shell. The settings are one list, with an object for each screen.

std::optional<QString> RunPlasmaScript(const QString& script)
{
    auto call = QDBusMessage::createMethodCall(
        u"org.kde.plasmashell"_s, u"/PlasmaShell"_s, u"org.kde.PlasmaShell"_s, u"evaluateScript"_s);
    call << script;
    const QDBusMessage answer = QDBusConnection::sessionBus().call(call);
    if (answer.type() != QDBusMessage::ReplyMessage)
        return {};
    return answer.arguments().value(0).toString();
}

Settings ReadPlasma(const Desktop& /*desktop*/)
{
    const auto answer
        = RunPlasmaScript(u"print(JSON.stringify(desktops().map(function(d) {"
                          "d.currentConfigGroup = ['Wallpaper', 'org.kde.image', 'General'];"
                          "return {id: d.id, plugin: d.wallpaperPlugin, image: '' + d.readConfig('Image')}; })))"_s);
    const QJsonArray screens = QJsonDocument::fromJson(answer.value_or(QString()).toUtf8()).array();
    return screens.isEmpty() ? Settings() : Settings{{u"screens"_s, screens}};
}

bool WritePlasma(const Desktop& /*desktop*/, const Settings& settings)
{
    const QJsonArray screens = settings.value("screens"_L1).toArray();
    return !screens.isEmpty()
        && RunPlasmaScript(u"%1.forEach(function(s) { var d = desktopById(s.id); if (!d) return;"
                           "d.wallpaperPlugin = s.plugin;"
                           "d.currentConfigGroup = ['Wallpaper', 'org.kde.image', 'General'];"
                           "d.writeConfig('Image', s.image); })"_s.arg(
                               QString::fromUtf8(QJsonDocument(screens).toJson(QJsonDocument::Compact))))
               .has_value();
}

void ChangePlasma(Settings& settings, const QString& path)
{
    QJsonArray screens = settings.value("screens"_L1).toArray();
    for (auto&& each : screens) {
        QJsonObject screen = each.toObject();
        screen.insert("plugin"_L1, u"org.kde.image"_s);
        screen.insert("image"_L1, ToUrl(path));
        each = screen;
    }
    settings.insert("screens"_L1, screens);
}

constexpr Desktop GnomeLike(QLatin1StringView name, QLatin1StringView schema)
{
    return {name, schema, ReadGSettings, WriteGSettings, ChangeGSettings};
}
constexpr Desktop s_desktops[] = {GnomeLike("MATE"_L1, "org.mate.background"_L1),
    GnomeLike("X-Cinnamon"_L1, "org.cinnamon.desktop.background"_L1),
    GnomeLike("GNOME"_L1, "org.gnome.desktop.background"_L1), GnomeLike("Unity"_L1, "org.gnome.desktop.background"_L1),
    GnomeLike("Budgie"_L1, "org.gnome.desktop.background"_L1),
    GnomeLike("Pantheon"_L1, "org.gnome.desktop.background"_L1), {"XFCE"_L1, {}, ReadXfce, WriteXfce, ChangeXfce},
    {"KDE"_L1, {}, ReadPlasma, WritePlasma, ChangePlasma}};

const Desktop* FindDesktop()
{
    const QStringList names = qEnvironmentVariable("XDG_CURRENT_DESKTOP").split(u':');
    for (const Desktop& desktop : s_desktops)
        if (names.contains(desktop.name))
            return &desktop;
    return nullptr;
}

Result<> AskPortal(const QString& path, const std::function<bool()>& goesOn)
{
    const auto file = OpenFile(path);
    if (!file)
        return tl::unexpected(file.error());
    QEventLoop waiting;
    Result<> outcome;
    const auto end = [&](Result<> how) {
        outcome = std::move(how);
        waiting.quit();
    };
    QTimer look;
    look.callOnTimeout([&] {
        if (!goesOn())
            end(Failure("cancelled", ECANCELED));
    });
    look.start(100);
    QObject owner;
    CPortalRequest::Ask(&owner, u"Wallpaper"_s, u"SetWallpaperFile"_s,
        {QString(), QVariant::fromValue(QDBusUnixFileDescriptor((*file)->handle()))},
        {{u"show-preview"_s, false}, {u"set-on"_s, u"background"_s}}, [&](const Result<QVariantMap>& answer) {
            end(answer ? Result<>() : Result<>(tl::unexpected(answer.error())));
        });
    waiting.exec();
    return outcome;
}

} // namespace

QString ReadWallpaper()
{
    const Desktop* const desktop = FindDesktop();
    const Settings settings = desktop ? desktop->read(*desktop) : Settings();
    if (settings.isEmpty())
        return {};
    return QString::fromUtf8(
        QJsonDocument(QJsonObject{{QString(desktop->name), settings}}).toJson(QJsonDocument::Compact));
}

Result<> SetWallpaper(const QString& path, const std::function<bool()>& goesOn)
{
    const Result<> asked = AskPortal(path, goesOn);
    if (asked || asked.error().code == ECANCELED)
        return asked;
    const Desktop* const desktop = FindDesktop();
    Settings settings = desktop ? desktop->read(*desktop) : Settings();
    if (settings.isEmpty())
        return Failure("This desktop has no known setting: " + asked.error().message, ENOTSUP);
    desktop->change(settings, path);
    return desktop->write(*desktop, settings) ? Result<>() : Failure("The desktop didn't take its setting", EIO);
}

Result<> RestoreWallpaper(const QString& saved)
{
    const Desktop* const desktop = FindDesktop();
    const Settings settings
        = desktop ? QJsonDocument::fromJson(saved.toUtf8()).object().value(desktop->name).toObject() : Settings();
    if (settings.isEmpty())
        return Failure("It was saved on another desktop", ENOTSUP);
    return desktop->write(*desktop, settings) ? Result<>() : Failure("The desktop didn't take its setting", EIO);
}

} // namespace orv
