// bench-online [FILES] [MEGABYTES] [MILLISECONDS]: sends so many files to the online storage of tests/online_service,
// and brings them back, with 30 ms of delay for each request; beside curl --parallel with as many blocks over as many
// connections. Preparing a file takes the milliseconds. Run it in the folder of the sources. Best of three runs.
#include "Products/Mirell/OnlineClient/COnlineClientContext.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QJsonDocument>
#include <QProcess>
#include <QTemporaryDir>

#include <fmt/format.h>

#include <fstream>
#include <latch>

using namespace Qt::StringLiterals;

namespace {

double GetHighestMemory() // of this program, in megabytes
{
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:"))
            return std::stod(line.substr(6)) / 1024;
    return 0;
}

double Measure(const std::function<bool()>& work)
{
    double best = 1e9;
    for (int run = 0; run < 3; ++run) {
        QElapsedTimer time;
        time.start();
        if (!work())
            return fmt::print("It failed.\n"), std::exit(1), 0;
        best = std::min(best, double(time.nsecsElapsed()) / 1e9);
    }
    return best;
}

template<typename Job, typename Add>
bool Transfer(std::vector<Job> jobs, int preparation, Add add)
{
    std::latch ended(static_cast<ptrdiff_t>(jobs.size()));
    std::atomic<bool> isDone = true;
    for (Job& job : jobs)
        job.callback = [&](Job& at) {
            if (at.state == TransferState::Active) {
                QThread::msleep(static_cast<unsigned long>(preparation));
            } else {
                isDone = isDone && at.state == TransferState::Completed;
                ended.count_down();
            }
            return true;
        };
    if (!add(jobs))
        return false;
    ended.wait();
    return isDone;
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    const int files = arguments.value(1, u"20"_s).toInt(), megabytes = arguments.value(2, u"8"_s).toInt();
    const int preparation = arguments.value(3).toInt();

    const QTemporaryDir folder;
    QProcess process;
    process.start(u"/usr/bin/python3"_s, {u"tests/online_service/service.py"_s, folder.filePath(u"service"_s)});
    process.waitForReadyRead();
    const QJsonObject ready = QJsonDocument::fromJson(process.readLine()).object();
    OnlineService service;
    service.api = service.upload = service.web = ParseOnlineHost(ready[u"address"].toString()).value();
    service.certificateFile = ready[u"certificate"].toString();

    const auto runCurl = [&](const QStringList& more, const QString& path, int connections) {
        const QString blocks = u"%1?[1-%2]"_s.arg(path).arg(files * megabytes * 16);
        return QProcess::execute(u"curl"_s,
                   QStringList{u"--no-progress-meter"_s, u"--parallel"_s, u"--parallel-max"_s,
                       QString::number(connections), u"--cacert"_s, service.certificateFile, u"-o"_s, u"/dev/null"_s,
                       service.api.SecureUrl(blocks)}
                       + more)
            == 0;
    };
    QProcess::execute(u"curl"_s,
        {u"--no-progress-meter"_s, u"-o"_s, u"/dev/null"_s, u"--cacert"_s, service.certificateFile, u"-d"_s,
            u"{\"delay\": 0.03}"_s, service.api.SecureUrl(u"/control"_s)});

    QFile block(folder.filePath(u"block"_s));
    if (!block.open(QIODevice::WriteOnly) || block.write(QByteArray(65'536 + 600, 'x')) < 0 || !block.flush())
        return 1;
    QFile picture(folder.filePath(u"picture"_s));
    if (!picture.open(QIODevice::WriteOnly) || !picture.resize(qint64(megabytes) << 20))
        return 1;

    COnlineClientContext client(service);
    std::promise<bool> signedIn;
    client.GetLogin().SignIn(
        u"ann"_s, u"correct horse"_s, [&](const COLMResult& result) { signedIn.set_value(result.isDone); });
    if (!signedIn.get_future().get())
        return fmt::print("No sign-in\n"), 1;
    const QString root = GetOnlineRootPath(client.GetLogin().GetUserId());
    std::vector<CUploadJob> uploads(static_cast<size_t>(files));
    std::vector<CDownloadJob> downloads(static_cast<size_t>(files));
    for (int i = 0; i < files; ++i) {
        const QString name = u"/%1.jpg"_s.arg(i);
        uploads[i].localPath = picture.fileName();
        downloads[i].localPath = folder.filePath(u"down%1"_s.arg(i));
        uploads[i].onlinePath = downloads[i].onlinePath = root + name;
    }

    const auto print = [&](const char* what, double ours, double peer) {
        fmt::print("{:5} {} files of {} MB: {:.2f} s, curl {:.2f} s, ratio {:.2f}\n", what, files, megabytes, ours,
            peer, ours / peer);
    };
    const double up = Measure([&] {
        return Transfer(uploads, preparation, [&](auto& jobs) { return client.GetTransfers().AddUploadJobs(jobs); });
    });
    print("up", up, Measure([&] { return runCurl({u"--data-binary"_s, u'@' + block.fileName()}, u"/bench"_s, 6); }));
    const double down = Measure([&] {
        return Transfer(downloads, 0, [&](auto& jobs) { return client.GetTransfers().AddDownloadJobs(jobs); });
    });
    print("down", down, Measure([&] { return runCurl({u"-d"_s, QString(696, u'x')}, u"/bench/block"_s, 9); }));
    fmt::print(
        "memory {:.0f} MB, processor {:.2f} s in all\n", GetHighestMemory(), double(std::clock()) / CLOCKS_PER_SEC);
    process.kill();
    process.waitForFinished();
    return 0;
}
