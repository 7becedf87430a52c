#include "Products/Mirell/Uploaders/CUploaderManagerDlg.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/PlugIns/ModuleTables.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Controls/EmptyHint.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/OnlineClient/DownloadFile.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QCryptographicHash>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr auto s_addressName = "UploaderCatalog"_L1;
constexpr int s_usualPort = 443;
constexpr qsizetype s_mostCatalog = 4 << 20, s_mostModule = 256 << 20;

orv::RegKey Settings()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

orv::Result<QByteArray> Download(QWidget* owner, const QString& title, const QUrl& address, qsizetype most)
{
    orv::Result<QByteArray> bytes = orv::Failure("cancelled", ECANCELED);
    CMirellMarqueeProgressDialog::Run(
        owner, {.title = title, .text = Str(21323, "Downloading"), .work = [&](MP_Callbacks& progress) {
                    bytes = DownloadFile(address, most, [&progress] { return !progress.IsCancelled(); });
                    return true;
                }});
    return bytes;
}

// A helper looks at it first: what can't be used never gets into the folder of the plug-ins.
orv::Result<> PutIntoPlace(const UploaderPlugInInfo& entry, const QByteArray& bytes)
{
    const auto write = [&](const QString& folder) -> orv::Result<> {
        if (auto made = orv::CreateFolders(folder); !made)
            return made;
        orv::CFileReplacement file(orv::PathCombine(folder, entry.name));
        if (auto opened = file.Open(); !opened)
            return opened;
        if (auto written = file.Write(bytes); !written)
            return written;
        return file.Commit();
    };
    const orv::CTemporaryFolder trial;
    if (auto written = write(trial.GetPath()); !written)
        return written;
    const auto found = orv::DescribePlugIns({trial.GetPath()});
    if (found.empty() || !(found[0].second.kinds & ORV_SHARING))
        return orv::Failure("no module with commands", ENOEXEC);
    return write(orv::PlugInManager::GetUserFolder());
}

std::vector<orv::PlugInModule> FindInstalled()
{
    const orv::PlugInManager manager(QStringList{orv::PlugInManager::GetUserFolder()});
    return manager.GetModules();
}

QListWidget* MakeList(const QString& name)
{
    auto* const list = new QListWidget;
    list->setAccessibleName(name);
    list->setProperty(StyleMark::Framed, true);
    list->setMinimumHeight(110);
    return list;
}

} // namespace

CUploaderManagerDlg::CUploaderManagerDlg(IBrowser& browser, CDirRefTable entries)
    : CMirellDialog(browser.GetFrameWnd(), Str(295521, "Plug-ins that upload"), 560)
    , m_browser(browser)
    , m_entries(std::move(entries))
    , m_address(new QLineEdit(Settings().GetString(s_addressName, {})))
    , m_installed(MakeList(Str(295522, "Installed")))
    , m_available(MakeList(Str(295523, "Not installed")))
    , m_use(PushButton(Str(295524, "Use")))
    , m_install(PushButton(Str(295525, "Install")))
    , m_info(PushButton(Str(295526, "More about it")))
    , m_help(PushButton(Str(295527, "Instructions")))
{
    m_address->setPlaceholderText(u"https://"_s);
    m_address->setAccessibleName(Str(295528, "Address of a list of plug-ins"));
    m_address->setObjectName(u"UploaderCatalog"_s);
    auto* const load = PushButton(Str(295529, "Read the list"));
    auto* const row = new QHBoxLayout;
    row->addWidget(m_address, 1);
    row->addWidget(load);
    Body()->addWidget(Heading(m_address->accessibleName()));
    Body()->addLayout(row);
    for (QListWidget* const list : {m_installed, m_available}) {
        Body()->addWidget(Heading(list->accessibleName()));
        Body()->addWidget(list, 1);
        QListWidget* const other = list == m_installed ? m_available : m_installed;
        connect(list, &QListWidget::itemSelectionChanged, this, [this, list, other] {
            if (!list->selectedItems().isEmpty())
                other->clearSelection();
            UpdateButtons();
        });
    }
    ShowWhenEmpty(*m_installed, Str(295543, "There are no plug-ins that upload yet."));
    ShowWhenEmpty(*m_available, Str(295544, "Read a list of plug-ins to see what can be installed."));
    auto* const close = PushButton(Str(59006, "Close"));
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
    SetButtons({m_info, m_help, nullptr, close, m_install, m_use});
    for (QPushButton* const button : findChildren<QPushButton*>())
        button->setAutoDefault(false);
    connect(load, &QPushButton::clicked, this, &CUploaderManagerDlg::LoadCatalog);
    connect(m_address, &QLineEdit::returnPressed, this, &CUploaderManagerDlg::LoadCatalog);
    connect(m_installed, &QListWidget::itemActivated, this, &CUploaderManagerDlg::UpdateOrUse);
    connect(m_use, &QPushButton::clicked, this, &CUploaderManagerDlg::UpdateOrUse);
    const auto install = [this] {
        if (UploaderPlugInInfo* const entry = GetSelected(); entry && m_install->isEnabled())
            Install(*entry);
    };
    connect(m_available, &QListWidget::itemActivated, this, install);
    connect(m_install, &QPushButton::clicked, this, install);
    const auto open = [this](const QUrl& page) { OpenOrTell(this, page.toString(QUrl::FullyEncoded)); };
    connect(m_info, &QPushButton::clicked, this, [this, open] { open(GetSelected()->info); });
    connect(m_help, &QPushButton::clicked, this, [this, open] { open(GetSelected()->help); });
    UpdateButtons();
    QMetaObject::invokeMethod(
        this,
        [this] {
            ReadInstalledVersions();
            FillLists();
        },
        Qt::QueuedConnection);
}

// ---- the list

void CUploaderManagerDlg::LoadCatalog()
{
    const QString typed = m_address->text().trimmed();
    const QUrl address(typed.contains(u"://") ? typed : u"https://"_s + typed, QUrl::StrictMode);
    const auto tell = [this](const QString& text) {
        MirellMessageBox(this, text, MessageButtons::Ok, MessageIcon::Warning, {.title = windowTitle()});
    };
    if (address.scheme() != u"https" || address.host().isEmpty())
        return tell(Str(295530, "Enter an address that begins with “https://”: others could be changed on their way."));
    const auto bytes = Download(this, Str(21322, "Connecting…"), address, s_mostCatalog);
    if (!bytes)
        return bytes.error().code == ECANCELED ? void() : tell(QString::fromStdString(bytes.error().message));
    auto catalog = ReadUploaderCatalog(*bytes);
    if (!catalog)
        return tell(Str(295531, "There is no list of plug-ins at “%1”.").arg(address.toDisplayString()));
    Settings().SetString(s_addressName, address.toString(QUrl::RemovePassword));
    m_catalog = std::move(*catalog);
    for (UploaderPlugInInfo& entry : m_catalog) // those beside the list want its password, and nobody else gets it
        if (QUrl& from = entry.download; from.userInfo().isEmpty() && from.host() == address.host()
            && from.port(s_usualPort) == address.port(s_usualPort))
            from.setUserInfo(address.userInfo(QUrl::FullyEncoded));
    ReadInstalledVersions();
    FillLists();
}

// Those that the program has are there without a list, too. A helper looks at new ones, so the window doesn't wait.
void CUploaderManagerDlg::ReadInstalledVersions()
{
    std::vector<orv::PlugInModule> modules;
    CMirellMarqueeProgressDialog::Run(this, {.title = windowTitle(), .work = [&modules](MP_Callbacks&) {
                                                 modules = FindInstalled();
                                                 return true;
                                             }});
    for (UploaderPlugInInfo& entry : m_catalog)
        entry.installed = {};
    for (const orv::PlugInModule& module : modules) {
        if (!(module.description.kinds & ORV_SHARING))
            continue;
        const auto known = std::ranges::find_if(
            m_catalog, [&](const auto& each) { return each.name.compare(module.fileName, Qt::CaseInsensitive) == 0; });
        if (known == m_catalog.end())
            m_catalog.push_back({.name = module.fileName,
                .displayName = module.description.name,
                .isAlwaysCurrent = true,
                .installed = module.description.version});
        else
            known->installed = module.description.version;
    }
}

void CUploaderManagerDlg::FillLists()
{
    const QString last = m_browser.GetOptions()->Get<orv::CBrowserOptions>()->defaultUploader;
    m_installed->clear();
    m_available->clear();
    for (size_t i = 0; i < m_catalog.size(); ++i) {
        const UploaderPlugInInfo& entry = m_catalog[i];
        QListWidget* const list = entry.IsShownAsInstalled() ? m_installed
            : entry.IsShownAsAvailable()                     ? m_available
                                                             : nullptr;
        if (!list)
            continue;
        auto* const item = new QListWidgetItem(entry.displayName, list);
        item->setData(Qt::UserRole, int(i));
        if (list == m_installed && entry.name == last)
            list->setCurrentItem(item);
    }
    for (QListWidget* const list : {m_installed, m_available})
        if (!GetSelected() && list->count() > 0)
            list->setCurrentRow(0);
    UpdateButtons();
}

UploaderPlugInInfo* CUploaderManagerDlg::GetSelected() const
{
    for (const QListWidget* const list : {m_installed, m_available})
        if (const auto chosen = list->selectedItems(); !chosen.isEmpty())
            return const_cast<UploaderPlugInInfo*>(&m_catalog[size_t(chosen[0]->data(Qt::UserRole).toInt())]);
    return nullptr;
}

void CUploaderManagerDlg::UpdateButtons()
{
    const UploaderPlugInInfo* const entry = GetSelected();
    const bool isInstalled = entry && entry->IsShownAsInstalled();
    m_use->setEnabled(isInstalled);
    m_use->setText(isInstalled && !entry->IsInstalledAndCurrent() ? Str(295532, "Update and use") : Str(295524, "Use"));
    m_install->setEnabled(entry && !isInstalled && !entry->isInfoOnly);
    m_info->setEnabled(entry && entry->info.scheme() == u"https");
    m_help->setEnabled(entry && entry->help.scheme() == u"https");
}

// ---- what is done with one

bool CUploaderManagerDlg::Install(UploaderPlugInInfo& entry)
{
    const QString question
        = Str(295533, "Install “%1” from “%2”? It will run inside MirellDesk and can read your files.")
              .arg(entry.displayName, entry.download.host());
    if (MirellMessageBox(this, question, MessageButtons::OkCancel, MessageIcon::Warning,
            {.action = Str(295525, "Install"), .title = windowTitle(), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return false;
    const auto tell = [this](const QString& text) {
        MirellMessageBox(this, text, MessageButtons::Ok, MessageIcon::Warning, {.title = windowTitle()});
        return false;
    };
    const auto bytes = Download(this, Str(21400, "Installing %1").arg(entry.displayName), entry.download, s_mostModule);
    if (!bytes)
        return bytes.error().code != ECANCELED && tell(QString::fromStdString(bytes.error().message));
    if (!entry.sha256.isEmpty() && QCryptographicHash::hash(*bytes, QCryptographicHash::Sha256) != entry.sha256)
        return tell(Str(295534, "The file isn't the one that the list names, so it wasn't installed."));
    orv::Result<> placed;
    CMirellMarqueeProgressDialog::Run(this,
        {.title = windowTitle(),
            .text = Str(21400, "Installing %1").arg(entry.displayName),
            .work = [&](MP_Callbacks&) {
                placed = PutIntoPlace(entry, *bytes);
                return true;
            }});
    if (!placed)
        return tell(placed.error().code == ENOEXEC
                ? Str(21407, "The plug-in was downloaded but can't be used. It may need another version of MirellDesk.")
                : Str(21406, "The plug-in can't be installed. Check that you may write to the plug-in folder."));
    ReadInstalledVersions();
    FillLists();
    return true;
}

void CUploaderManagerDlg::UpdateOrUse()
{
    UploaderPlugInInfo* entry = GetSelected();
    if (!entry || !entry->IsShownAsInstalled())
        return;
    const QString name = entry->name;
    if (!entry->IsInstalledAndCurrent()) {
        const bool isLoaded = orv::IsModuleLoaded(orv::PathCombine(orv::PlugInManager::GetUserFolder(), name));
        const QVersionNumber before = entry->installed;
        if (!Install(*entry)) // the new one may still be older than the list says: that's all there is
            return;
        const auto now = std::ranges::find(m_catalog, name, &UploaderPlugInInfo::name);
        if (isLoaded && now != m_catalog.end() && now->installed != before) { // the old one would be used
            MirellMessageBox(this, Str(1054, "The change takes effect when you start MirellDesk again."),
                MessageButtons::Ok, MessageIcon::Information, {.title = windowTitle()});
            return;
        }
    }
    const auto options = m_browser.GetOptions()->Get<orv::CBrowserOptions>();
    options->defaultUploader = name;
    CCmdExtList commands;
    commands.Build(orv::PlugInManager::GetUserFolder());
    accept(); // its progress is in the window's status bar
    if (!commands.InvokeByFileName(name, m_browser, m_entries))
        MirellMessageBox(m_browser.GetFrameWnd(), Str(268101, "The plug-in couldn't finish its work."));
}
