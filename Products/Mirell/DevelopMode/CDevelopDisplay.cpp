#include "Products/Mirell/DevelopMode/CDevelopDisplay.h"

#include "Common/Settings/CEditModeOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ZozuDez/Develop/CDevelopPage.h"
#include "Common/ZozuDez/Develop/DevelopScope.h"
#include "Common/ZozuDez/Develop/Panes/DevelopPanes.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/DevelopMode/CDevelopMode.h"
#include "Products/Mirell/DevelopMode/CDevelopSaving.h"
#include "Products/Mirell/DevelopMode/Commands.h"
#include "Products/Mirell/PictureView/CHistogramBar.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/SubModes/Commands.h"

#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int PanelWidth = 348, PaneWidth = 260;

class CDevelopBar final : public CMirellDockingControlBar {
public:
    CDevelopBar(int command, QWidget* frame, std::function<QWidget*()> make)
        : CMirellDockingControlBar(command, frame)
        , m_make(std::move(make))
    {
    }

private:
    void OnFirstShow() override { setWidget(m_make()); }

    std::function<QWidget*()> m_make;
};

} // namespace

CDevelopDisplay::CDevelopDisplay(IViewerHost& host)
    : CCanvasFeature(host, host.Get<CDevelopMode>().Views())
    , m_mode(host.Get<CDevelopMode>())
    , m_session(m_mode.Session())
    , m_pPage(new CDevelopPage(m_mode.Preview()))
    , m_contents{m_pPage}
{
    AddPanes();
    AddButtons();
    TakeHistoryCommands();
    TakeSettingsCommands();
    m_mode.Preview().View().LeadTabTo(m_pPage);

    connect(m_pPage, &CDevelopPage::CancelClicked, this, [this] { m_host.EndSubMode(); });
    connect(m_pPage, &CDevelopPage::SaveClicked, this, [this] {
        if (m_host.Get<CDevelopSaving>().Save())
            m_host.EndSubMode();
    });
    connect(&m_session, &CDevelopSession::Opened, this, [this] { m_shownSpace.reset(); });
    connect(&m_mode.Preview(), &CDevelopPreview::Rendered, this, &CDevelopDisplay::ShowColours);
    connect(&m_session, &CDevelopSession::Settled, this, &CDevelopDisplay::ShowStatus);
    connect(&m_session.Snapshots(), &CSnapshotController::Changed, this, &CDevelopDisplay::ShowStatus);
    connect(&m_mode, &CDevelopMode::StatusWanted, this, &CDevelopDisplay::ShowStatus);
}

CDevelopDisplay::~CDevelopDisplay()
{
    m_mode.Preview().EndTool();
    for (QWidget* content : m_contents)
        delete content;
}

void CDevelopDisplay::AddPane(int command, const ViewerPanePlace& place, std::function<QWidget*()> make)
{
    m_host.AddPane(
        new CDevelopBar(command, &Frame(), [this, make] { return m_contents.emplace_back(make()).get(); }), {place});
}

void CDevelopDisplay::AddPanes()
{
    constexpr ViewerLayout Here = ViewerLayout::Develop;
    AddPane(Cmd::DevelopPane, {.layouts = Here, .side = Qt::LeftDockWidgetArea, .isShown = true, .size = PanelWidth},
        [this] { return m_pPage; });

    auto* const histogram = new CHistogramBar(*m_host.GetOptions(), &Frame(), Cmd::DevelopHistogramPane);
    m_host.AddPane(histogram, {{.layouts = Here, .isShown = true, .size = PaneWidth}});
    const auto count = [this, histogram] { histogram->ShowPicture(m_mode.Preview().GetPixels()); };
    connect(histogram, &CHistogramBar::Shown, this, count);
    connect(&m_mode.Preview(), &CDevelopPreview::Rendered, this, count);

    AddPane(Cmd::DevelopPresetsPane,
        {.layouts = Here, .isShown = true, .size = PaneWidth, .below = Cmd::DevelopHistogramPane},
        [this] { return MakePresetsList(m_mode.Preview()); });
    AddPane(Cmd::SnapshotsPane, {.layouts = Here, .isShown = true, .size = PaneWidth, .below = Cmd::DevelopPresetsPane},
        [this] { return MakeSnapshotList(m_session); });
    AddPane(Cmd::DevelopHistoryPane, {.layouts = Here, .size = PaneWidth, .below = Cmd::SnapshotsPane},
        [this] { return MakeStepList(m_session); });
}

void CDevelopDisplay::AddButtons()
{
    using enum CViewTabManager::BarPlace;
    const auto add = [this](int command, CViewTabManager::BarPlace place) {
        auto* button = new QToolButton;
        button->setDefaultAction(Frame().Actions().Get(command));
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::TabFocus);
        m_canvas.AddToBottomBar(button, place);
        return button;
    };
    m_undoButtons = {add(Cmd::UndoStep, Left), add(Cmd::RedoStep, Left)};
    auto* const buttons = new CMirellToolBar(
        Str(21865, "Develop"), Frame().Actions(), {Cmd::PreviousPicture, Cmd::NextPicture}, &m_canvas);
    buttons->setObjectName(u"ToolBar-Develop"_s);
    buttons->RestoreButtons(m_host.GetSectionKey(), buttons->objectName());
    m_canvas.AddToBottomBar(buttons, Middle);
    On(Cmd::CustomizeView, [this, buttons] { m_host.Customize(*buttons); });
    for (const int command : {Cmd::FitWindow, Cmd::ExposureWarning, Cmd::ViewFullScreen})
        add(command, Right);
}

void CDevelopDisplay::TakeHistoryCommands()
{
    const auto name = [this](CmdUI& ui, const QString& pattern, int step) {
        if (ui.enabled)
            ui.text = pattern.arg(QString(m_session.GetSteps()[step].name).replace(u'&', u"&&"_s));
    };
    const auto tell = [this](QString pattern, int step) {
        if (const auto& steps = m_session.GetSteps(); step < int(steps.size()))
            m_mode.Preview().ShowMessage(pattern.remove(u'&').arg(steps[size_t(step)].name));
    };
    On(
        Cmd::UndoStep,
        [=, this] {
            m_session.Undo();
            tell(Str(129002, "&Undo: %1"), m_session.GetPosition() + 1);
        },
        [=, this](CmdUI& ui) {
            ui.enabled = m_session.CanUndo();
            name(ui, Str(129002, "&Undo: %1"), m_session.GetPosition());
        });
    On(
        Cmd::RedoStep,
        [=, this] {
            m_session.Redo();
            tell(Str(129003, "&Redo: %1"), m_session.GetPosition());
        },
        [=, this](CmdUI& ui) {
            ui.enabled = m_session.CanRedo();
            name(ui, Str(129003, "&Redo: %1"), m_session.GetPosition() + 1);
        });
    On(
        Cmd::RevertAll, [this] { m_session.GoToStep(0); }, [this](CmdUI& ui) { ui.enabled = m_session.CanUndo(); });
}

void CDevelopDisplay::TakeSettingsCommands()
{
    const auto on = [this](
                        int command, std::function<void()> run, bool (*isPossible)() = [] { return true; }) {
        On(
            command, [this, run = std::move(run)] { m_mode.WhenOpen(run); },
            [this, isPossible](CmdUI& ui) { ui.enabled = m_mode.IsOpenSoon() && isPossible(); });
    };
    on(Cmd::CopyOpenSettings, [this] { CopyScope(m_mode.Preview(), {}, &Frame()); });
    on(
        Cmd::PasteOpenSettings, [this] { PasteScope(m_mode.Preview(), {}); }, HasCopiedDevelopSettings);
    on(
        Cmd::UseLastSettings, [this] { ApplyLastUsedSettings(m_mode.Preview(), {}); },
        [] { return !GetLastUsedSettings().isEmpty(); });
    on(Cmd::ResetOpenSettings, [this] { ResetScope(m_session, {}); });
    on(Cmd::NewSnapshot, [this] { AskForSnapshot(m_session, &Frame()); });
    on(Cmd::NewDevelopPreset, [this] { SaveDevelopPreset(m_mode.Preview(), {}, &Frame()); });
    on(Cmd::ViewFullScreen, [this] { m_mode.Preview().ShowFullScreen(); });
    On(Cmd::TuneTab, Cmd::RepairTab, [this](int id) { m_pPage->SelectTab(DevelopTab(id - Cmd::TuneTab)); });
    On(Cmd::OpenGroup1, Cmd::OpenGroup7, [this](int id) { m_pPage->OpenGroup(id - Cmd::OpenGroup1); });
    On(Cmd::SwitchGroup1, Cmd::SwitchGroup7, [this](int id) { m_pPage->SwitchGroup(id - Cmd::SwitchGroup1); });
    On(Cmd::CropGrid, [this] {
        if (QAbstractButton* const grid = m_pPage->FindButton(u"CropGrid"_s))
            grid->click();
    });
    OnHeld(Cmd::CropResultWhileHeld, [this](bool isHeld) {
        if (QAbstractButton* const result = m_pPage->FindButton(u"CropResult"_s)) {
            result->setDown(isHeld);
            isHeld ? result->pressed() : result->released();
        }
    });
    On(Cmd::OpenInEdit, [this] { m_host.SwitchTo(AppMode::Edit); });
}

void CDevelopDisplay::OnOptionsUpdated(uint64_t changes)
{
    CCanvasFeature::OnOptionsUpdated(changes);
    for (QWidget* button : m_undoButtons)
        button->setVisible(m_host.GetOptions()->Get<CDevelopModeOptions>()->enableUndoRedoButtons);
}

void CDevelopDisplay::ShowColours()
{
    const CDevelopColorProfileParams& space = m_session.GetParams().ColorProfile;
    if (const QString name = space.Active ? space.ProfileName : QString(); std::exchange(m_shownSpace, name) != name)
        m_view.SetColorProfile(m_mode.GetColourProfile());
}

void CDevelopDisplay::ShowStatus()
{
    if (!Listing().GetCurrent() || m_host.GetSubMode() != AppMode::Develop)
        return;
    QStringList facts = GetFileFacts();
    if (m_session.IsOpen()) {
        const QSize size = m_session.GetMapper().GetOutputSize();
        facts << (m_session.IsRaw() ? Str(150216, "%1 × %2, RAW") : u"%1 × %2"_s).arg(size.width()).arg(size.height())
              << GetViewFacts(m_session.IsModified());
    }
    ShowFacts(facts);
}
