// The burn basket in the Manage window, the commands of View that fill it, and its page of the options.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Settings/CBurnBasketOptions.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Burn/Burning/CBurnWizard.h"
#include "Products/Mirell/Burn/Commands.h"
#include "Products/Mirell/Burn/Model/CBurnBasket.h"
#include "Products/Mirell/Burn/Pane/CBurnBasketBar.h"
#include "Products/Mirell/Burn/Pane/CBurnFileList.h"
#include "Products/Mirell/Burn/Pane/CBurnFolderTreeCtrl.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QMenu>
#include <QPointer>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

CBurnBasket* Basket()
{
    return Service<CBurnBasket>();
}

// One disc at a time, and its window outlives the one from which it was begun.
QPointer<CBurnWizard> s_burning;

constexpr std::pair<int, DiscSize> s_sizes[] = {{Cmd::DiscSizeCD650, DiscSize::CD650},
    {Cmd::DiscSizeCD700, DiscSize::CD700}, {Cmd::DiscSizeDVD5, DiscSize::DVD5}, {Cmd::DiscSizeDVD9, DiscSize::DVD9},
    {Cmd::DiscSizeBluRay25, DiscSize::BluRay25}, {Cmd::DiscSizeBluRay50, DiscSize::BluRay50}};

class CBurnFeature final : public IManageFeature {
public:
    explicit CBurnFeature(IManageHost& host);
    bool MayClose() override;

private:
    QWidget* MakeContent();
    [[nodiscard]] CDirRefTable GetEntries(IBrowserEntries::Which which) const;
    void TakeCommands();
    void AddSelection(bool emptiesFirst);
    void RemoveChosen();
    void Burn();
    bool Save();
    void Load();
    [[nodiscard]] bool MayReplace(const QString& question, const QString& action);

    IManageHost& m_host;
    CModeFrameWnd& m_frame = *m_host.GetFrameWnd();
    QPointer<CBurnBasketBar> m_bar;
};

CBurnFeature::CBurnFeature(IManageHost& host)
    : m_host(host)
{
    host.AddPane({.id = Cmd::BurnBasketPane,
        .goTo = Cmd::GoToBurnBasket,
        .place = {Qt::BottomDockWidgetArea, 0, PanePlace::Closed},
        .rank = 55, // the map is to have the height that it wants
        .size = {0, 230},
        .content = [this] { return MakeContent(); },
        .focus = FocusPaneId::BurnBasket,
        .source = EntrySource::BurnBasket,
        .entries = [this](auto which) { return GetEntries(which); },
        .target = [this]() -> CommandTarget* { return m_bar ? &m_bar->List() : nullptr; },
        .taskContext = [] { return "BurnBasket"; },
        .helpTopic = Topic::BurnBasket});
    TakeCommands();
}

QWidget* CBurnFeature::MakeContent()
{
    if (!Basket())
        return new QWidget;
    m_bar = new CBurnBasketBar(m_host, *Basket());
    connect(m_bar, &CBurnBasketBar::BurnWanted, this, [this] { Burn(); });
    connect(m_bar, &CBurnBasketBar::MenuWanted, this, [this](QPoint at) {
        QMenu* const menu = m_frame.Actions().MakeMenu(u"OnBurnFolder"_s, &m_frame);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->popup(at);
    });
    // The panes about the selection follow this one, too.
    CBurnFileList& list = m_bar->List();
    connect(&list, &IFileList::SelectionChanged, this, [this] {
        if (m_host.GetActivePane() == FocusPaneId::BurnBasket)
            Q_EMIT m_host.GetFileListController()->SelectionChanged();
    });
    connect(&list, &IFileList::FocusedEntryChanged, this, [this](const DirEntryRefCountPtr& entry) {
        if (m_host.GetActivePane() == FocusPaneId::BurnBasket)
            Q_EMIT m_host.GetFileListController()->FocusedEntryChanged(entry);
    });
    return m_bar;
}

CDirRefTable CBurnFeature::GetEntries(IBrowserEntries::Which which) const
{
    if (!m_bar)
        return {};
    return which == IBrowserEntries::Which::Selected ? CDirRefTable(m_bar->List().GetSelection())
                                                     : m_bar->List().GetEntries();
}

void CBurnFeature::TakeCommands()
{
    const auto hasFiles = [](CmdUI& ui) { ui.enabled = Basket() && !Basket()->IsEmpty(); };
    const auto hasSelection = [this](CmdUI& ui) {
        const DirEntryRefCountPtr meant = m_host.GetFocusedEntry(EntrySource::Selection);
        ui.enabled = (m_host.GetSelectedCount(EntrySource::FileList) > 0 || m_host.GetTargetFolder())
            && !(meant && orv::IsFarFile(meant->GetPath()));
    };
    On(
        Cmd::AddToBurnBasket, [this] { AddSelection(false); }, hasSelection);
    On(
        Cmd::BurnSelection, [this] { AddSelection(true); }, hasSelection);
    On(
        Cmd::Burn, [this] { Burn(); },
        [](CmdUI& ui) { ui.enabled = (Basket() && Basket()->CanBeBurned()) || s_burning; });
    On(
        Cmd::StopBurning, [] { s_burning->reject(); },
        [](CmdUI& ui) { ui.enabled = ui.isShown = s_burning && s_burning->IsBurning(); });
    On(
        Cmd::RemoveFromBurnBasket, [this] { RemoveChosen(); },
        [this](CmdUI& ui) {
            ui.enabled = m_bar
                && (m_bar->IsInFolders()
                        ? m_bar->Folders().GetFolder() != 0
                        : m_host.GetActivePane() == FocusPaneId::BurnBasket && m_bar->List().GetSelectedCount() > 0);
        });
    On(
        Cmd::EmptyBurnBasket,
        [this] {
            if (MayReplace(Str(227880, "Take everything out of the burn basket? The files stay where they are."),
                    Str(227881, "Empty it")))
                Basket()->Empty();
        },
        hasFiles);
    On(Cmd::NewBurnFolder, [this] {
        m_frame.Pane(Cmd::BurnBasketPane)->ShowAndActivate();
        const int folder = Basket()->MakeFolder(m_bar->Folders().GetFolder(), Str(227882, "New folder"));
        m_bar->Folders().EditFolder(folder);
    });
    On(
        Cmd::SaveBurnBasket, [this] { Save(); }, hasFiles);
    On(Cmd::LoadBurnBasket, [this] { Load(); });
    for (const auto& [command, size] : s_sizes)
        On(
            command, [size = size] { Basket()->SetDiscSize(size); },
            [size = size](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = Basket() && Basket()->GetDiscSize() == size;
            });
}

void CBurnFeature::AddSelection(bool emptiesFirst)
{
    CDirRefTable entries = m_host.GetEntries(EntrySource::Selection);
    if (entries.IsEmpty())
        entries.Add(m_host.GetTargetFolder());
    if (emptiesFirst && !Basket()->IsEmpty()
        && !MayReplace(
            Str(227883, "Replace what the burn basket holds? The files stay where they are."), Str(227884, "Replace")))
        return;
    m_frame.Pane(Cmd::BurnBasketPane)->ShowAndActivate();
    if (emptiesFirst)
        Basket()->Empty();
    Basket()->Add(m_bar ? m_bar->Folders().GetFolder() : 0, entries);
}

void CBurnFeature::RemoveChosen()
{
    if (m_bar->IsInFolders())
        Basket()->RemoveFolder(m_bar->Folders().GetFolder());
    else
        m_bar->List().RemoveSelected();
}

bool CBurnFeature::MayReplace(const QString& question, const QString& action)
{
    return Basket()->IsSaved() || Basket()->IsEmpty()
        || MirellMessageBox(&m_frame, question, MessageButtons::OkCancel, MessageIcon::Question,
               {.action = action, .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

void CBurnFeature::Burn()
{
    if (s_burning) {
        s_burning->show();
        s_burning->raise();
        return s_burning->activateWindow();
    }
    if (!CBurnHelper::IsInstalled()) {
        MirellMessageBox(&m_frame, Str(227840, "The program that writes discs is missing."));
        return;
    }
    s_burning = new CBurnWizard(&m_frame, *m_host.GetDataManager(), *m_host.GetOptions(), *Basket());
    s_burning->setAttribute(Qt::WA_DeleteOnClose);
    s_burning->setModal(false);
    s_burning->show();
}

bool CBurnFeature::Save()
{
    const auto options = m_host.GetOptions()->Get<orv::CBurnBasketOptions>();
    const QString path = orv::BrowseForNewFile(&m_frame,
        {.title = Str(227886, "Save the burn basket"),
            .kinds = Str(227885, "Burn baskets") + u" (*.burn)"_s,
            .path = options->burnBasketLoadSaveFolder,
            .name = Str(227887, "Disc") + u".burn"_s,
            .extension = u"burn"_s});
    if (path.isEmpty())
        return false;
    if (const auto saved = orv::ReplaceFile(path, Basket()->ToXml()); !saved) {
        MirellMessageBox(&m_frame,
            Str(227888, "The burn basket can't be saved as “%1”. The system says: %2.")
                .arg(orv::ToDisplayName(path), QString::fromStdString(saved.error().message)));
        return false;
    }
    Basket()->SetSaved();
    options.Lock()->burnBasketLoadSaveFolder = orv::GetParentPath(path);
    return true;
}

void CBurnFeature::Load()
{
    const auto options = m_host.GetOptions()->Get<orv::CBurnBasketOptions>();
    const QString path = orv::BrowseForFile(&m_frame,
        {.title = Str(227889, "Open a burn basket"),
            .kinds = Str(227885, "Burn baskets") + u" (*.burn)"_s,
            .path = options->burnBasketLoadSaveFolder});
    if (path.isEmpty()
        || !MayReplace(
            Str(227883, "Replace what the burn basket holds? The files stay where they are."), Str(227884, "Replace")))
        return;
    const auto text = orv::ReadWholeFile(path);
    if (!text || !Basket()->FromXml(*text)) {
        MirellMessageBox(&m_frame,
            (text ? Str(227890, "“%1” is no burn basket, or it is damaged.")
                  : Str(111002, "The file “%1” can't be read"))
                .arg(orv::ToDisplayName(path)));
        return;
    }
    options.Lock()->burnBasketLoadSaveFolder = orv::GetParentPath(path);
    m_frame.Pane(Cmd::BurnBasketPane)->ShowAndActivate();
}

// The basket lives as long as the program: only the last window asks.
bool CBurnFeature::MayClose()
{
    if (s_burning && s_burning->IsBurning() && s_burning->parentWidget() == &m_frame) {
        s_burning->show();
        s_burning->raise();
        s_burning->reject(); // asks
        return false;
    }
    if (!Basket() || Basket()->IsEmpty() || Basket()->IsSaved())
        return true;
    int windows = 0;
    Application()->GetModeRegistry().ForEachBrowser(
        [&](IBrowser& browser) { windows += dynamic_cast<IManageHost*>(&browser) != nullptr; });
    if (windows > 1)
        return true;
    switch (MirellMessageBox(&m_frame, Str(114, "The burn basket still holds files. Save its list before you close?"),
        MessageButtons::YesNoCancel, MessageIcon::Question,
        {.action = Str(227891, "Save"), .refusal = Str(227892, "Don't save")})) {
    case MessageAnswer::Yes:
        return Save();
    case MessageAnswer::No:
        return true;
    default:
        return false;
    }
}

class CViewerBurnBasket final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CViewerBurnBasket(IViewerHost& host)
        : CViewerFeature(host)
    {
        const auto holds = [this] { return Basket()->Contains(Listing().GetCurrent()); };
        const auto isPossible = [this] { return Basket() && Listing().GetCurrent(); };
        On(
            Cmd::AddPictureToBurnBasket,
            [this] {
                Basket()->Add(0, CDirRefTable({Listing().GetCurrent()}));
                Frame().StatusBar()->ShowNotice(Str(227893, "The picture is in the burn basket."));
            },
            [=](CmdUI& ui) { ui.enabled = isPossible() && !holds(); });
        On(
            Cmd::RemovePictureFromBurnBasket, [this] { Basket()->Remove(CDirRefTable({Listing().GetCurrent()})); },
            [=](CmdUI& ui) { ui.enabled = isPossible() && holds(); });
    }
};

void FillBurnBasketPage(COptionsDlgTemplate& page)
{
    using orv::CBurnBasketOptions;
    page.AddHeading(Str(227908, "Photo discs"));
    page.AddRadios(Str(227900, "Recognised by"), page.Bind(&CBurnBasketOptions::photoDiscIdMode),
        COptionsDlgTemplate::Numbered(
            {Str(227901, "Their label"), Str(227902, "Their serial number"), Str(227903, "Both")}));
    page.AddHeading(Str(227904, "Burning"));
    page.AddCheck(Str(227905, "Show the welcome page before a disc is burned"),
        page.Bind(&CBurnBasketOptions::burnBasketShowWelcomePage));
    page.AddFolder(Str(227906, "Folder for temporary files"), page.Bind(&CBurnBasketOptions::burnBasketTempFolder),
        Str(227907, "Choose the folder for temporary files"));
    page.Bind(&CBurnBasketOptions::viewerWarning); // only for "Reset all"
}

} // namespace

void JoinBurn()
{
    AddOptionsPage(OptionsPage::BurnBasket, FillBurnBasketPage);
    AddService<CBurnBasket>();
    CFileOperation::s_forgetters.push_back([](const CFileOperation::IsHidden& isHidden) {
        orv::UiPort(qApp).Post([isHidden] {
            if (CBurnBasket* const basket = Basket())
                basket->Forget([&](const DirEntryRefCountPtr& entry) { return isHidden(entry->GetPath()); });
        });
    });
    AddManageFeature<CBurnFeature>();
    AddViewerFeature<CViewerBurnBasket>();
}
