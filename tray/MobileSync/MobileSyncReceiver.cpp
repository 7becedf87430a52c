#include "tray/MobileSync/MobileSyncReceiver.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Programs.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/MobileSyncFolder.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "tray/MobileSync/Network/CNetworkDaemonService.h"
#include "tray/MobileSync/Protocol/Traces.h"
#include "tray/MobileSync/Windows/CMobileSyncAlert.h"
#include "tray/MobileSync/Windows/CMobileSyncQRCodeDlg.h"
#include "tray/MobileSync/Windows/CReceiveQuestion.h"

#include <QPointer>
#include <QSysInfo>
#include <QTimer>

#include <cstring>
#include <thread>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int s_usualPort = 22052;

void OpenInMainProgram(const QString& folder)
{
    if (const auto started = orv::StartProgram(u"MirellDesk"_s, {u"--mobilesync"_s, folder}); !started)
        CMobileSyncAlert::Show(
            Str(203, "MirellDesk can't be started").arg(QString::fromStdString(started.error().message)), {}, {});
}

QPointer<CMobileSyncQRCodeDlg> s_details;

// Lists that couldn't be written, on a full disk for instance. They wait for the next one.
class CUnwrittenLists {
public:
    void Notify(const QStringList& paths)
    {
        const std::lock_guard guard(m_lock);
        m_lists.push_back(paths);
        std::erase_if(m_lists, orv::CFileScanNotifier::Notify);
    }
    void Retry() { Notify({}); }

private:
    std::mutex m_lock;
    std::vector<QStringList> m_lists;
};

} // namespace

// Threads of phones may outlive it by a moment, so they hold a port and what they share.
class MobileSyncReceiver::Listening {
public:
    explicit Listening(MobileSyncReceiver& owner)
        : m_permissions(std::make_shared<CReceivePermissions>(
            [port = owner.m_port, question = m_question](
                const QString& phone, const QHostAddress& address, const CReceivePermissions::Answer& answer) {
                port.Post([=] {
                    delete *question;
                    *question = new CReceiveQuestion(phone, address.toString(), answer);
                    (*question)->show();
                });
            },
            [port = owner.m_port, question = m_question] { port.Post([question] { delete *question; }); }))
        , m_daemon(GetPort(), std::make_shared<CMobileSyncSessionManager>(MakeNews(owner), m_permissions),
              [port = owner.m_port, isTold = false](const NDSListenerStatus& status) mutable {
                  Publish(status);
                  if (!status.problem.isEmpty() && !std::exchange(isTold, true))
                      port.Post([] { CMobileSyncAlert::Show(orv::ReadMobileSyncServerInfo().problem, {}, {}); });
              })
    {
        m_retry.callOnTimeout([lists = m_lists] { lists->Retry(); });
        m_retry.start(1min);
    }

    ~Listening()
    {
        m_daemon.Stop();
        delete *m_question;
        orv::PublishMobileSyncServerInfo({});
    }

    void UpdateTxtRecord() { m_daemon.UpdateTxtRecord(); }
    void WaitForPhones() // at the program's end; a disk that hangs isn't waited for
    {
        m_daemon.Stop();
        m_daemon.WaitForConnections(5s);
    }

private:
    static int GetPort()
    {
        const orv::RegKey testing(
            orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\MobileSyncTesting"_s);
        return static_cast<int>(testing.GetDWORD(u"Port"_s, s_usualPort));
    }

    static void Publish(const NDSListenerStatus& status)
    {
        if (status.problem.isEmpty())
            orv::PublishMobileSyncServerInfo(
                {QSysInfo::machineHostName(), status.address, status.port, status.isAnnounced});
        else
            orv::PublishMobileSyncServerInfo(
                {.problem = Str(291002, "Pictures from phones can't be received").arg(status.problem)});
    }

    ReceiverNews MakeNews(MobileSyncReceiver& owner)
    {
        const auto hasFailed = std::make_shared<std::atomic<bool>>(false); // people are told once
        return {.onFilesReceived =
                    [&owner, port = owner.m_port, lists = m_lists, hasFailed](const QStringList& paths) {
                        lists->Notify(paths);
                        *hasFailed = false;
                        port.Post([&owner] { Q_EMIT owner.FilesReceived(); });
                    },
            .onTransferReceived =
                [port = owner.m_port](const QString& text, const QString& folder) {
                    port.Post([=] {
                        CMobileSyncAlert::Show(
                            text, Str(291040, "Open the folder"), [folder] { OpenInMainProgram(folder); });
                    });
                },
            .onFailure =
                [port = owner.m_port, hasFailed](const orv::Error& error) {
                    if (hasFailed->exchange(true))
                        return;
                    const QString reason = QString::fromLocal8Bit(std::strerror(std::max(error.code, 0)));
                    port.Post([=] {
                        CMobileSyncAlert::Show(Str(291003, "What a phone sends can't be saved in “%1”: %2.")
                                                   .arg(orv::ToDisplayName(orv::GetMobileSyncFolder()), reason),
                            {}, {});
                    });
                }};
    }

    const std::shared_ptr<QPointer<CReceiveQuestion>> m_question = std::make_shared<QPointer<CReceiveQuestion>>();
    const std::shared_ptr<CUnwrittenLists> m_lists = std::make_shared<CUnwrittenLists>();
    const std::shared_ptr<CReceivePermissions> m_permissions;
    CNetworkDaemonService m_daemon;
    QTimer m_retry;
};

MobileSyncReceiver::MobileSyncReceiver()
{
    ApplyMobileSyncDebugLevel();
    orv::PublishMobileSyncServerInfo({}); // of a companion that was killed
    std::thread([this, port = m_port] {
        CIncomingFolder::CleanUpAfterKill();
        port.Post([this] {
            m_isClean = true;
            Follow();
        });
    }).detach();
    m_wish.Start(orv::ReceiverKey(), [this, port = m_port] { port.Post([this] { Follow(); }); });
    m_settings.Start({orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)}, [this, port = m_port] {
        port.Post([this] {
            if (m_listening)
                m_listening->UpdateTxtRecord(); // the server may have a new name
        });
    });
}

MobileSyncReceiver::~MobileSyncReceiver()
{
    m_wish.Stop();
    m_settings.Stop();
    m_port.Close();
    delete s_details;
    if (m_listening)
        m_listening->WaitForPhones();
}

bool MobileSyncReceiver::IsRunning() const
{
    return m_listening != nullptr;
}

static void WantReceiving(bool isWanted)
{
    if (orv::SetReceivingWanted(isWanted) != orv::RegResult::Done)
        CMobileSyncAlert::Show(Str(291053, "The setting can't be stored. Check that your disk has free space"), {}, {});
}

void MobileSyncReceiver::Start()
{
    WantReceiving(true);
}

void MobileSyncReceiver::Stop()
{
    WantReceiving(false);
}

// It stays open while the phone reads the code, and so while the person is asked about that phone.
void MobileSyncReceiver::ShowDetails(QWidget* owner)
{
    if (!s_details)
        s_details = new CMobileSyncQRCodeDlg(owner);
    s_details->show();
    s_details->raise();
    s_details->activateWindow();
}

void MobileSyncReceiver::Follow()
{
    const bool isWanted = orv::IsReceivingWanted() && orv::IsReceivingAllowed();
    if (isWanted == IsRunning() || !m_isClean)
        return;
    if (isWanted)
        m_listening = std::make_unique<Listening>(*this);
    else
        m_listening.reset();
    Q_EMIT RunningChanged();
}
