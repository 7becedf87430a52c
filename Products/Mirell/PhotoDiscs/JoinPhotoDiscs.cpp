// Photo discs in the Manage window: they are added, read again, and take their own catalogs along.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/Platform/FileName.h"
#include "Common/Settings/CBurnBasketOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/PhotoDiscs/Commands.h"
#include "Products/Mirell/PhotoDiscs/CPhotoDiscDlg.h"
#include "Products/Mirell/Places/CFolderTree.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/Shell/Switches.h"

#include <QCheckBox>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;
using Purpose = CPhotoDiscDlg::Purpose;

namespace {

void ApplyIdMode(orv::COptions& options)
{
    const int mode = options.Get<orv::CBurnBasketOptions>()->photoDiscIdMode;
    CDiscFiles::Get().SetIdMode(static_cast<CDiscFiles::IdMode>(std::clamp(mode, 0, 2)));
}

// Whatever button closes it, the disc is added afterwards.
void WarnOfSessions(IManageHost& host)
{
    orv::COptions& options = *host.GetOptions();
    if (!options.Get<orv::CBurnBasketOptions>()->showMultiSessionWarning)
        return;
    CMirellDialog dialog(host.GetFrameWnd(), Str(47612, "Photo discs"), 480);
    QLabel* const fact = Heading(Str(227726, "A disc that gets more files later isn't recognised by its number."));
    fact->setWordWrap(true);
    QLabel* const help
        = Note(Str(227727, "Each session gives it another one. Update the disc afterwards, or have discs"));
    help->setWordWrap(true);
    auto* const never = new QCheckBox(Str(227728, "Don't tell me again"));
    for (QWidget* const part : std::initializer_list<QWidget*>{fact, help, never})
        dialog.Body()->addWidget(part);
    QPushButton* const settings = PushButton(Str(227729, "Options…"));
    QPushButton* const go = PushButton(Str(227730, "Continue"), ButtonKind::Default);
    QObject::connect(settings, &QPushButton::clicked, &dialog, [&] { ShowOptions(host, OptionsPage::BurnBasket); });
    QObject::connect(go, &QPushButton::clicked, &dialog, &QDialog::accept);
    dialog.SetButtons({settings, nullptr, go});
    dialog.exec();
    options.Get<orv::CBurnBasketOptions>().Lock()->showMultiSessionWarning = !never->isChecked();
}

class CPhotoDiscsFeature final : public IManageFeature {
public:
    explicit CPhotoDiscsFeature(IManageHost& host)
        : m_host(host)
    {
        const auto isFree = [this](CmdUI& ui) { ui.enabled = !m_progress && m_host.GetDataManager()->IsConnected(); };
        On(
            Cmd::NewPhotoDisc, [this] { Add(Purpose::Add); }, isFree);
        On(
            Cmd::ImportPhotoDisc, [this] { Add(Purpose::TakeOver); }, isFree);
        On(
            Cmd::UpdatePhotoDisc, [this] { Ask(Purpose::Update, GetChosenDisc(), {}); },
            [this, isFree](CmdUI& ui) {
                isFree(ui);
                ui.isShown = !GetChosenDisc().isEmpty();
            });
    }
    ~CPhotoDiscsFeature() override
    {
        m_port.Close();
        m_threads.QuitAll(true);
        delete m_progress;
    }

private:
    [[nodiscard]] QString GetChosenDisc() const
    {
        const DirEntryRefCountPtr folder = m_host.GetTargetFolder();
        const QString name = folder ? CDiscFiles::GetDiscName(folder->GetPath()) : QString();
        return CDiscFiles::Get().Find(name) ? name : QString();
    }

    void Add(Purpose purpose)
    {
        const DirEntryRefCountPtr shown = m_host.GetSingleFolder();
        WarnOfSessions(m_host);
        Ask(purpose, {}, shown ? shown->GetPath() : QString());
    }

    void Ask(Purpose purpose, const QString& name, const QString& path)
    {
        CPhotoDiscDlg dialog(m_host.GetFrameWnd(), purpose, name, path);
        if (dialog.exec() == QDialog::Accepted && !m_progress)
            Start(dialog.GetChoice());
    }

    void Start(const CPhotoDiscDlg::Choice& choice)
    {
        const QString text = Str(227731, "Reading the disc “%1”").arg(orv::ToDisplayName(choice.name));
        m_progress
            = new CMirellStatusBarAnimation(m_host.GetFrameWnd()->StatusBar(), [this] { m_threads.QuitAll(false); });
        m_progress->SetProgress(text);
        m_progress->AskBeforeClosing(text);
        m_threads.Start(
            u"Photo disc"_s, [this, port = m_port, data = m_host.GetDataManager(), choice, text](auto& quit) {
                DiscReport report{.failure = Str(227701, "The catalog didn't take the change. Try again later.")};
                const DiscProgress progress = [&](int done, int total) {
                    port.Post([this, text, done, total] {
                        if (m_progress)
                            m_progress->SetProgress(text, done, total);
                    });
                };
                if (StorePhotoDisc(*data, choice.name, choice.disc.volume))
                    report = choice.takesCatalog
                        ? ImportPhotoDisc(*data, choice.name, choice.disc.catalogs, progress, quit.GetStopToken())
                        : ScanPhotoDisc(*data, choice.name, progress, quit.GetStopToken());
                port.Post([this, report, name = choice.name] { Finish(name, report); });
            });
    }

    void Finish(const QString& name, const DiscReport& report)
    {
        if (m_progress)
            std::exchange(m_progress, nullptr)->End();
        CDataManager& data = *m_host.GetDataManager();
        const DirEntryRefCountPtr disc = data.GetEntryForPath(CDiscFiles::GetPath(name));
        CFolderTree::RefreshEverywhere(CDirRefTable({data.GetSpecialEntry(EntryKind::OfflineContainer), disc}));
        m_host.NotifyCategoriesRefresh();
        m_host.NotifyCollectionsRefresh();
        if (m_host.GetSingleFolder() == disc)
            m_host.Refresh();
        else if (!report.wasCancelled)
            m_host.OnFoldersSelected(CDirRefTable({disc}));
        const QString shown = orv::ToDisplayName(name);
        if (!report.failure.isEmpty())
            MirellMessageBox(m_host.GetFrameWnd(), report.failure);
        else
            m_host.GetFrameWnd()->StatusBar()->ShowNotice(report.wasCancelled
                    ? Str(227732, "“%1” was read in part. Update it to go on.").arg(shown)
                    : Str(227733, "“%1” is in the catalog, with %2 files.")
                          .arg(shown, QLocale().toString(report.files)));
    }

    IManageHost& m_host;
    QPointer<CMirellStatusBarAnimation> m_progress;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};

struct CPhotoDiscIdentity { // by what discs are recognised, from the start on
    explicit CPhotoDiscIdentity(IApplication& application)
    {
        ApplyIdMode(*application.GetOptions());
        threads.Start(u"Discs of interrupted imports"_s,
            [&data = application.GetDataManager()](auto&) { RemoveInterruptedImports(data); });
    }
    orv::CThreadStore threads;
};

// The desktop has found a disc: "--createphotodisc /media/anna/Rome". One that the catalog knows is shown.
CModeFrameWnd* TakeInsertedDisc(const CDirRefTable& entries, const QString& value)
{
    IApplication& application = *Application();
    IManageHost* host = application.GetModeRegistry().FindManageWindowForCommand();
    if (!host)
        host = application.OpenManageWindow();
    const QString path = entries.IsEmpty() ? value : entries[0]->GetPath();
    const auto volume = host && !path.isEmpty() ? orv::FindVolume(path) : std::nullopt;
    if (!volume)
        return nullptr;
    CDataManager& data = *host->GetDataManager();
    const auto known = CDiscFiles::Get().Find(*volume);
    host->OnFoldersSelected(
        CDirRefTable({data.GetEntryForPath(known ? CDiscFiles::GetPath(known->NAME) : volume->mountPoint)}));
    if (!known) // when the window is there
        application.Port().Post([frame = QPointer(host->GetFrameWnd())] {
            if (frame)
                frame->OnCmdMsg(Cmd::NewPhotoDisc, nullptr);
        });
    return host->GetFrameWnd();
}

} // namespace

void JoinPhotoDiscs()
{
    AddSwitch("createphotodisc", TakeInsertedDisc);
    AddManageFeature<CPhotoDiscsFeature>();
    AddService<CPhotoDiscIdentity>();
    OnOptionsSaved([](const OptionsChange& change) {
        if (change.Has(&orv::CBurnBasketOptions::photoDiscIdMode))
            ApplyIdMode(*Application()->GetOptions());
    });
}
