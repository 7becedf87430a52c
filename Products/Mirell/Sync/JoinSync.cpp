// Folders are kept in step with copies elsewhere, and the cards and drives that an older catalog knows are still there.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Import/ImportFrom.h"
#include "Products/Mirell/Import/Source/ImportSources.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Sync/Commands.h"
#include "Products/Mirell/Sync/Devices/KnownCards.h"
#include "Products/Mirell/Sync/Windows/CSyncMainSettings.h"
#include "Products/Mirell/Sync/Windows/CSyncWizard.h"
#include "Products/Mirell/Sync/Windows/DoWaiting.h"

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

class CSyncFeature final : public IManageFeature {
public:
    explicit CSyncFeature(IManageHost& host)
        : m_host(host)
    {
        On(
            Cmd::NewFolderSync, [this] { MakeJob(); },
            [this](CmdUI& ui) { ui.enabled = m_host.GetDataManager()->IsConnected(); });
        On(
            Cmd::ManageFolderSyncs, [this] { Manage(SyncKind::Folder); },
            [this](CmdUI& ui) { ui.enabled = !m_folders.empty(); });
        On(
            Cmd::ManageDeviceSyncs, [this] { Manage(SyncKind::Device); },
            [this](CmdUI& ui) { ui.isShown = !m_devices.empty(); });
        Provide(u"FolderSyncs"_s, m_folders, [this](const CDBSyncDeviceRec& job) {
            static_cast<void>(DoWaiting(m_host.GetFrameWnd(), [&] { return RunSyncJob(job); }));
        });
        Provide(u"DeviceSyncs"_s, m_devices, [this](const CDBSyncDeviceRec& device) { ImportFromDevice(device); });
    }
    ~CSyncFeature() override { m_port.Close(); }

    void OnStarted() override { Reload(); }

private:
    using Records = std::vector<CDBSyncDeviceRec>;

    // They stand above the menu's own items.
    void Provide(const QString& provider, const Records& records, std::function<void(const CDBSyncDeviceRec&)> run)
    {
        m_host.GetFrameWnd()->Actions().Provide(provider, [this, provider, &records, run](QMenu& menu) {
            for (QAction* const before : menu.findChildren<QAction*>(provider))
                delete before;
            QAction* const commands = menu.actions().value(0);
            const auto add = [&](QAction* action) {
                action->setObjectName(provider);
                menu.insertAction(commands, action);
            };
            for (const CDBSyncDeviceRec& record : records) {
                auto* const action = new QAction(QString(record.NAME).replace(u'&', u"&&"_s), &menu);
                connect(action, &QAction::triggered, this, [run, record] { run(record); });
                add(action);
            }
            if (!records.empty()) {
                auto* const separator = new QAction(&menu);
                separator->setSeparator(true);
                add(separator);
            }
            Reload(); // another window may have changed them: for the next time
        });
    }

    void Reload()
    {
        m_worker.Run([this, port = m_port, &data = *m_host.GetDataManager()](const std::stop_token&) {
            CDatabaseAccess* const database = data.GetDatabase();
            const auto folders = database ? GetSyncRecords(*database, SyncKind::Folder) : std::nullopt;
            const auto devices = database ? GetSyncRecords(*database, SyncKind::Device) : std::nullopt;
            if (folders && devices)
                port.Post([=, this] {
                    m_folders = *folders;
                    m_devices = *devices;
                });
        });
    }

    void MakeJob()
    {
        CDatabaseAccess& database = *m_host.GetDataManager()->GetDatabase();
        QString name;
        static_cast<void>(DoWaiting(m_host.GetFrameWnd(), [&] {
            name = FindFreeSyncName(database);
            return SyncChange();
        }));
        const DirEntryRefCountPtr source = m_host.GetTargetFolder();
        const bool isShown = source && !CPrivateFolderRoot::IsPrivate(*source); // where that one lies is its secret
        CSyncWizard(m_host.GetFrameWnd(), database, isShown ? source->GetPath() : QString(), name).exec();
        Reload();
    }

    void Manage(SyncKind kind)
    {
        CSyncMainSettings(m_host, kind).exec();
        Reload();
    }

    void ImportFromDevice(const CDBSyncDeviceRec& device)
    {
        std::optional<ImportSource> source;
        const auto find = [&] {
            for (const orv::Volume& volume : orv::GetAnsweringVolumes())
                if (!source && GetVolumeSignature(volume.mountPoint) == device.DEV_IDENT.toUInt()
                    && device.DEV_IDENT.toUInt() != 0)
                    source = DescribeImportSource(volume.mountPoint);
            return SyncChange{source ? QString() : Str(15, "The device for this synchronisation isn't connected.")};
        };
        if (DoWaiting(m_host.GetFrameWnd(), find))
            ImportFrom(m_host, *source, [id = device.SYNCDEV_ID](CDataManager& data, const ImportSource&) {
                return GetCardOfCatalog(data, id);
            });
    }

    IManageHost& m_host;
    Records m_folders, m_devices;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_worker;
};

} // namespace

void JoinSync()
{
    AddManageFeature<CSyncFeature>();
    SetKnownCards(FindCardOfCatalog);
}
