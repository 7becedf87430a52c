// bench-settings: the settings store beside QSettings, with as many values as a start reads and an end writes.
//
//     build/release/bin/bench-settings
#include "Common/Settings/COptionsTemplate.h"
#include "Common/Utils/RegKeyMonitor.h"

#include <QCoreApplication>
#include <QProcess>
#include <QSettings>
#include <QTemporaryDir>
#include <QThread>

#include <fmt/format.h>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace orv;
using Clock = std::chrono::steady_clock; // the same in all processes

namespace {

constexpr int s_count = 2000;
const QString s_path = u"Software\\Bench"_s;

QString NameOf(int i)
{
    return u"SomeSettingOfTheProgram%1"_s.arg(i);
}

class CBenchOptions : public COptionsTemplate {
public:
    CBenchOptions()
        : COptionsTemplate(s_path)
    {
        for (int i = 0; i < s_count; ++i) {
            m_names.push_back(NameOf(i).toStdString());
            m_values.push_back(std::make_unique<Option<int>>(this, m_names.back().c_str(), 0));
        }
    }
    void SetAll(int value)
    {
        for (const auto& one : m_values)
            *one = value;
    }

private:
    std::list<std::string> m_names;
    std::vector<std::unique_ptr<Option<int>>> m_values;
};

double Milliseconds(const std::function<void()>& work)
{
    const auto begin = Clock::now();
    work();
    return std::chrono::duration<double, std::milli>(Clock::now() - begin).count();
}

double Median(std::vector<double> times)
{
    std::sort(times.begin(), times.end());
    return times[times.size() / 2];
}

// The same program again, as one that starts: only there the store must be opened first.
QByteArray RunSelf(const QString& what)
{
    QProcess process;
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.start(QCoreApplication::applicationFilePath(), {what});
    process.waitForFinished();
    return process.readAllStandardOutput();
}

double MedianOfStarts(const QString& what)
{
    std::vector<double> times;
    for (int i = 0; i < 15; ++i)
        times.push_back(RunSelf(what).toDouble());
    return Median(times);
}

double ReadAll()
{
    return Milliseconds([] {
        const RegKey key(RegRoot::User, s_path);
        for (int i = 0; i < s_count; ++i)
            if (key.GetDWORD(NameOf(i), 0) == 0)
                exit(1);
    });
}

double ReadAllWithQSettings(const QString& file)
{
    return Milliseconds([&] {
        const QSettings settings(file, QSettings::IniFormat);
        for (int i = 0; i < s_count; ++i)
            if (settings.value(NameOf(i)).toInt() == 0)
                exit(1);
    });
}

double SaveWithQSettings(const QString& file, int value)
{
    return Milliseconds([&] {
        QSettings settings(file, QSettings::IniFormat);
        for (int i = 0; i < s_count; ++i)
            settings.setValue(NameOf(i), value);
        settings.sync();
    });
}

// Tells for each change how long ago it was written.
void Watch()
{
    const CRegistryKey key(RegRoot::User, s_path + u"\\Watched"_s);
    const RegKey values(RegRoot::User, key.Path());
    RegKeyMonitor monitor;
    monitor.Start(key, [&] {
        const auto written = Clock::time_point(Clock::duration(values.GetQWORD(u"Time"_s)));
        fmt::print("{}\n", std::chrono::duration<double, std::milli>(Clock::now() - written).count());
        fflush(stdout);
    });
    fmt::print("ready\n");
    fflush(stdout);
    getchar();
}

std::vector<double> MeasureChanges()
{
    QProcess watcher;
    watcher.start(QCoreApplication::applicationFilePath(), {u"watch"_s});
    watcher.waitForReadyRead();
    watcher.readLine();
    const RegKey key(RegRoot::User, s_path + u"\\Watched"_s);
    std::vector<double> times;
    for (int i = 0; i < 50; ++i) {
        key.SetQWORD(u"Time"_s, static_cast<uint64_t>(Clock::now().time_since_epoch().count()));
        if (watcher.waitForReadyRead(1000))
            times.push_back(watcher.readLine().toDouble());
        QThread::msleep(5);
    }
    watcher.closeWriteChannel();
    watcher.waitForFinished();
    std::sort(times.begin(), times.end());
    return times;
}

void Print(const char* what, double ours, double peer)
{
    fmt::print("{:42} {:8.2f} ms   QSettings {:8.2f} ms   {:5.1f} times as fast\n", what, ours, peer, peer / ours);
}

} // namespace

int main(int argc, char** argv)
{
    const QTemporaryDir home;
    const QString what = QString::fromLocal8Bit(argc > 1 ? argv[1] : "");
    if (what.isEmpty())
        for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_CONFIG_DIRS"})
            qputenv(name, home.path().toLocal8Bit());
    const QCoreApplication application(argc, argv);
    const QString file = qEnvironmentVariable("HOME") + u"/peer.ini"_s;
    if (what == u"read") {
        fmt::print("{}", ReadAll());
    } else if (what == u"read-peer") {
        fmt::print("{}", ReadAllWithQSettings(file));
    } else if (what == u"watch") {
        Watch();
    } else {
        std::vector<double> ours, peer;
        CBenchOptions options;
        for (int i = 1; i <= 15; ++i) {
            options.SetAll(i);
            ours.push_back(Milliseconds([&] { options.Save(); }));
            peer.push_back(SaveWithQSettings(file, i));
        }
        Print("2000 changed values saved by a group", Median(ours), Median(peer));
        Print("2000 values read by a start", MedianOfStarts(u"read"_s), MedianOfStarts(u"read-peer"_s));
        const std::vector<double> changes = MeasureChanges();
        fmt::print("{:42} {:8.2f} ms   slowest of {} {:8.2f} ms\n", "a change seen by another program", Median(changes),
            changes.size(), changes.back());
    }
    return 0;
}
