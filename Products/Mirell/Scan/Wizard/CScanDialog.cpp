#include "Products/Mirell/Scan/Wizard/CScanDialog.h"

#include "Common/PlugIns/PlugInManager.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Scan/Panel/CScanPanel.h"
#include "Products/Mirell/Scan/Run/CScanStore.h"

#include <QDateTime>
#include <QLocale>
#include <QVBoxLayout>

#include <cerrno>

using namespace Qt::StringLiterals;
using orv::Str;

CScanDialog::CScanDialog(QWidget* owner, CDataManager& dataManager, const ScannerSource& source, const QString& folder)
    : CMirellDialog(owner, Str(265120, "Scan"), 860)
    , m_dataManager(dataManager)
    , m_folder(folder)
    , m_scanner(source.name)
    , m_panel(new CScanPanel(std::make_shared<CTwainConnection>(source)))
{
    Body()->addWidget(m_panel, 1);
    connect(m_panel, &CScanPanel::ScanWanted, this, &CScanDialog::Scan);
}

void CScanDialog::Scan()
{
    const QString name
        = Str(29821, "Scan_") + QLocale::c().toString(QDateTime::currentDateTime(), u"ddd-MMM-dd_HH-mm-ss"_s);
    const auto keepBoth = [](const QString&) { return std::optional(CScanStore::IfTaken::KeepBoth); };
    auto store = std::make_shared<CScanStore>(
        m_dataManager, ScanTarget{m_folder, name, orv::FormatId("JPG"), {}, {}}, 1, keepBoth);
    m_panel->Scan(
        [this, port = m_port, store](const orv::CDIBPtr& page) -> orv::Result<> {
            const auto path = store->StorePage(page);
            if (!path)
                return tl::unexpected(path.error());
            port.Post([this, path = *path] { m_scanned << path; });
            return {};
        },
        [this](const std::optional<orv::Error>& error) {
            if (error && error->code != ECANCELED)
                MirellMessageBox(this,
                    error->code == 0 ? QString::fromStdString(error->message) : ExplainDeviceError(*error, m_scanner));
            if (m_closesWhenStopped || !error)
                m_scanned.isEmpty() ? CMirellDialog::reject() : accept();
        });
}

void CScanDialog::reject()
{
    if (m_panel->IsScanning()) { // it closes as soon as the scanner has stopped
        m_closesWhenStopped = true;
        return m_panel->Stop();
    }
    m_scanned.isEmpty() ? CMirellDialog::reject() : accept();
}
