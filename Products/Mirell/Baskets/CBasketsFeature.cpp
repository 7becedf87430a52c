// CBasketsFeature: the baskets in the Manage window, and in View the commands that put the picture into one.
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Baskets/CImageBasket.h"
#include "Products/Mirell/Baskets/CImageBasketBar.h"
#include "Products/Mirell/Baskets/CImageBasketGroup.h"
#include "Products/Mirell/Baskets/Commands.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QMenu>
#include <QPointer>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int s_longestTitle = 50;

CImageBasketGroup* Baskets()
{
    return Service<CImageBasketGroup>();
}

void TellAdded(CModeFrameWnd& frame, int before)
{
    const int added = Baskets()->GetItems(Baskets()->GetActive()).GetCount() - before;
    const QString& title = Baskets()->GetTitle(Baskets()->GetActive());
    frame.StatusBar()->ShowNotice(added == 0 ? Str(221031, "Nothing was added to “%1”.").arg(title)
            : added == 1                     ? Str(221032, "One picture was added to “%1”.").arg(title)
                         : Str(221033, "%1 pictures were added to “%2”.").arg(added).arg(title));
}

class CBasketsFeature : public IManageFeature {
public:
    explicit CBasketsFeature(IManageHost& host);

private:
    QWidget* MakeContent();
    [[nodiscard]] CDirRefTable GetEntries(IBrowserEntries::Which which) const;
    void TakeBasketCommands();
    void AddSelection();
    void AskForTitle();
    void AskAndDelete();
    void AskAndEmpty();

    IManageHost& m_host;
    CModeFrameWnd& m_frame = *m_host.GetFrameWnd();
    QPointer<CImageBasketBar> m_bar;
};

CBasketsFeature::CBasketsFeature(IManageHost& host)
    : m_host(host)
{
    host.AddPane({.id = Cmd::BasketsPane,
        .goTo = Cmd::GoToBaskets,
        .place = {Qt::BottomDockWidgetArea, 0, PanePlace::Closed},
        .rank = 60,
        .size = {0, 190},
        .content = [this] { return MakeContent(); },
        .focus = FocusPaneId::ImageBasket,
        .source = EntrySource::ImageBasket,
        .entries = [this](auto which) { return GetEntries(which); },
        .target = [this]() -> CommandTarget* { return m_bar ? &m_bar->Basket() : nullptr; },
        .taskContext = [] { return "Basket"; },
        .helpTopic = Topic::Baskets});
    TakeBasketCommands();
}

QWidget* CBasketsFeature::MakeContent()
{
    CImageBasketGroup* const baskets = Baskets();
    if (!baskets)
        return new QWidget;
    m_bar = new CImageBasketBar(m_host, *baskets);
    const auto run = [this](int command) { return [this, command] { m_frame.OnCmdMsg(command, nullptr); }; };
    connect(m_bar, &CImageBasketBar::NewBasketWanted, this, run(Cmd::NewBasket));
    connect(m_bar, &CImageBasketBar::RenameWanted, this, run(Cmd::RenameBasket));
    connect(m_bar, &CImageBasketBar::MenuWanted, this, [this](QPoint at) {
        QMenu* const menu = m_frame.Actions().MakeMenu(u"OnBasket"_s, &m_frame);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->popup(at);
    });
    // The panes about the selection follow this one, too.
    CImageBasket& basket = m_bar->Basket();
    connect(&basket, &IFileList::SelectionChanged, this, [this] {
        if (m_host.GetActivePane() == FocusPaneId::ImageBasket)
            Q_EMIT m_host.GetFileListController()->SelectionChanged();
    });
    connect(&basket, &IFileList::FocusedEntryChanged, this, [this](const DirEntryRefCountPtr& entry) {
        if (m_host.GetActivePane() == FocusPaneId::ImageBasket)
            Q_EMIT m_host.GetFileListController()->FocusedEntryChanged(entry);
    });
    connect(m_host.GetFileListController(), &IFileList::PicturesChanged, &basket,
        [&basket](const CDirRefTable& entries) { basket.RedrawEntries(entries, IFileList::Picture::Changed); });
    return m_bar;
}

CDirRefTable CBasketsFeature::GetEntries(IBrowserEntries::Which which) const
{
    if (which == IBrowserEntries::Which::Selected)
        return m_bar ? m_bar->Basket().GetSelection() : CDirRefTable();
    const CImageBasketGroup* const baskets = Baskets();
    return baskets && baskets->GetActive() >= 0 ? baskets->GetItems(baskets->GetActive()) : CDirRefTable();
}

void CBasketsFeature::TakeBasketCommands()
{
    const auto isReady = [] { return Baskets() && Baskets()->GetActive() >= 0; };
    const auto onBasket = [this, isReady](int command, void (CBasketsFeature::*run)(), auto isPossible) {
        On(
            command, [this, run] { (this->*run)(); },
            [isReady, isPossible](CmdUI& ui) { ui.enabled = isReady() && isPossible(); });
    };
    onBasket(Cmd::AddToBasket, &CBasketsFeature::AddSelection,
        [this] { return m_host.GetSelectedCount(EntrySource::FileList) > 0; });
    onBasket(Cmd::RenameBasket, &CBasketsFeature::AskForTitle, [] { return true; });
    onBasket(Cmd::DeleteBasket, &CBasketsFeature::AskAndDelete, [] { return true; });
    onBasket(Cmd::EmptyBasket, &CBasketsFeature::AskAndEmpty,
        [] { return !Baskets()->GetItems(Baskets()->GetActive()).IsEmpty(); });
    On(
        Cmd::NewBasket,
        [this] {
            Baskets()->NewBasket();
            m_frame.Pane(Cmd::BasketsPane)->ShowAndActivate();
        },
        [isReady](CmdUI& ui) { ui.enabled = isReady() && Baskets()->CanAddBasket(); });
    On(
        Cmd::RemoveFromBasket, [this] { m_bar->Basket().RemoveSelected(); },
        [this](CmdUI& ui) {
            ui.enabled
                = m_host.GetActivePane() == FocusPaneId::ImageBasket && m_bar && m_bar->Basket().GetSelectedCount() > 0;
        });
}

// The keyboard stays where it is: one goes on choosing.
void CBasketsFeature::AddSelection()
{
    const CDirRefTable chosen = m_host.GetEntries(EntrySource::FileList);
    const int before = Baskets()->GetItems(Baskets()->GetActive()).GetCount();
    CMirellDockingControlBar* const pane = m_frame.Pane(Cmd::BasketsPane);
    if (!pane->IsOpen()) {
        pane->show();
        pane->raise();
    }
    Baskets()->Add(chosen);
    if (m_bar)
        m_bar->Basket().SelectEntries(chosen);
    TellAdded(m_frame, before);
}

void CBasketsFeature::AskForTitle()
{
    const int basket = Baskets()->GetActive();
    if (const auto title = AskForName(&m_frame,
            {.title = Str(221034, "Rename the basket"),
                .label = Str(221035, "Name"),
                .action = Str(221036, "Rename"),
                .name = Baskets()->GetTitle(basket),
                .maxChars = s_longestTitle}))
        Baskets()->Rename(basket, *title);
}

void CBasketsFeature::AskAndDelete()
{
    const int basket = Baskets()->GetActive();
    if (MirellMessageBox(&m_frame, Str(32561, "Delete the basket “%1”? The files").arg(Baskets()->GetTitle(basket)),
            MessageButtons::OkCancel, MessageIcon::Question,
            {.action = Str(221023, "Delete"),
                .title = Str(1011, "Picture basket"),
                .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok)
        Baskets()->Delete(basket);
}

void CBasketsFeature::AskAndEmpty()
{
    const int basket = Baskets()->GetActive();
    if (MirellMessageBox(&m_frame, Str(755, "Remove all files from the basket? The files"), MessageButtons::OkCancel,
            MessageIcon::Question,
            {.action = Str(121110, "Remove"),
                .title = Str(1011, "Picture basket"),
                .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok)
        Baskets()->SetItems(basket, {});
}

class CViewerBaskets final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CViewerBaskets(IViewerHost& host)
        : CViewerFeature(host)
    {
        const auto holds = [this] { return Baskets()->Contains(Listing().GetCurrent()); };
        const auto isPossible = [this] { return Baskets() && Baskets()->GetActive() >= 0 && Listing().GetCurrent(); };
        On(
            Cmd::AddPictureToBasket,
            [this] {
                const int before = Baskets()->GetItems(Baskets()->GetActive()).GetCount();
                Baskets()->Add(CDirRefTable({Listing().GetCurrent()}));
                TellAdded(Frame(), before);
            },
            [=](CmdUI& ui) { ui.enabled = isPossible() && !holds(); });
        On(
            Cmd::RemovePictureFromBasket, [this] { Baskets()->Remove(CDirRefTable({Listing().GetCurrent()})); },
            [=](CmdUI& ui) { ui.enabled = isPossible() && holds(); });
    }
};

} // namespace

void JoinBaskets()
{
    AddService<CImageBasketGroup>();
    AddManageFeature<CBasketsFeature>();
    AddViewerFeature<CViewerBaskets>();
}
