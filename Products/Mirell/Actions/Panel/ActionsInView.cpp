// Actions in View and Edit: the pane, the menu and the keys; in Edit also recording.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/Settings/CEditModeOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/CActionRecorder.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Products/Mirell/Actions/CActionCategoryManager.h"
#include "Products/Mirell/Actions/Commands.h"
#include "Products/Mirell/Actions/Panel/ActionDialogs.h"
#include "Products/Mirell/Actions/Panel/CActionKeys.h"
#include "Products/Mirell/Actions/Panel/CActionsCtrl.h"
#include "Products/Mirell/Actions/Panel/CActionsRecordingBar.h"
#include "Products/Mirell/Actions/Panel/JoinParts.h"
#include "Products/Mirell/Actions/Panel/PlayAction.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/Commands.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QAction>
#include <QLabel>
#include <QMenu>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

class CActionsBar final : public CMirellDockingControlBar {
public:
    CActionsBar(QWidget* frame, std::function<CActionsCtrl*()> make)
        : CMirellDockingControlBar(Cmd::ActionsPane, frame)
        , m_make(std::move(make))
    {
    }
    [[nodiscard]] CActionsCtrl* Panel() const { return m_panel; }

private:
    void OnFirstShow() override
    {
        m_panel = m_make();
        setWidget(m_panel);
    }

    const std::function<CActionsCtrl*()> m_make;
    QPointer<CActionsCtrl> m_panel;
};

class CActionsInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View, AppMode::Edit};

    explicit CActionsInView(IViewerHost& host)
        : CViewerFeature(host)
        , m_keys(Frame(),
              [this](const ActionPtr& action) {
                  if (CanPlay())
                      Play(action);
              })
        , m_bar(new CActionsBar(&Frame(), [this] { return MakePanel(); }))
    {
        host.AddPane(m_bar,
            {{.layouts = ViewerLayout::View | ViewerLayout::Edit, .side = Qt::BottomDockWidgetArea, .size = 300}});
        Frame().Actions().Provide(u"Actions"_s, [this](QMenu& menu) {
            FillActionsMenu(menu, &Frame(), CanPlay(), [this](const ActionPtr& action) { Play(action); });
        });
        MakeButton();
        connect(&Listing(), &CViewerListing::CurrentChanged, this, &CActionsInView::OnPictureChanged);
        connect(&Listing(), &CViewerListing::FilesChanged, this, &CActionsInView::OnPictureChanged);
    }
    ~CActionsInView() override { delete m_bar->Panel(); }

    void OnActive(bool /*isActive*/) override { OnPictureChanged(); }

    void OnLayoutChanged() override // each sub-mode has its own commands and pictures
    {
        m_keys.Update();
        if (IsInEdit())
            FollowEdit();
    }
    void OfferKeys(CORVKeyboardCustomize& page) override { m_keys.OfferIn(page); }

    void SetRecording(bool isRecording)
    {
        m_isRecording = isRecording;
        if (m_bar->Panel())
            m_bar->Panel()->SetRecording(isRecording);
    }
    void Show(const ActionPtr& action)
    {
        if (m_bar->Panel())
            m_bar->Panel()->ShowAction(action);
    }
    [[nodiscard]] QString GetShownCategory() const
    {
        return m_bar->Panel() ? m_bar->Panel()->GetShownCategory() : CActionCategoryManager::GetDefaultCategory();
    }
    [[nodiscard]] CActionScriptManager* Manager() const { return Service<CActionScriptManager>(); }

private:
    [[nodiscard]] bool IsInEdit() const { return m_host.GetSubMode() == AppMode::Edit; }

    // In the tool bar of Edit. Its key opens the same menu.
    void MakeButton()
    {
        auto* const menu = new QMenu(&Frame());
        connect(menu, &QMenu::aboutToShow, this, [this, menu] {
            FillActionsMenu(*menu, &Frame(), CanPlay(), [this](const ActionPtr& action) { Play(action); });
        });
        Frame().Actions().Get(Cmd::RunAction)->setMenu(menu);
        On(
            Cmd::RunAction, [menu] { menu->popup(QCursor::pos()); }, [this](CmdUI& ui) { ui.enabled = CanPlay(); });
    }

    // Edit exists once it was entered.
    void FollowEdit()
    {
        if (std::exchange(m_followsEdit, true))
            return;
        CEditHost& edit = m_host.Get<CEditHost>();
        connect(&edit, &CEditHost::DocumentReplaced, this, &CActionsInView::OnPictureChanged);
        connect(&edit.Session().History(), &CEditHistory::Changed, this, &CActionsInView::OnPictureChanged);
        const auto update = [this] {
            if (m_bar->Panel())
                m_bar->Panel()->UpdateButtons();
        };
        connect(edit.Session().Document().get(), &CEMMultiLayerManager::Changed, this, update);
        connect(&edit.Session().Worker(), &CPreviewWorker::BusyChanged, this, update);
    }

    void OnPictureChanged()
    {
        if (m_bar->Panel())
            m_bar->Panel()->OnPictureChanged();
    }

    CActionsCtrl* MakePanel()
    {
        ActionsHost window;
        window.findPicture = [this] { return FindPicture(); };
        window.play = [this](const ActionPtr& action) { Play(action); };
        window.canPlay = [this] { return CanPlay(); };
        window.colours = std::make_shared<CMultiMonitorColorManager>(
            m_host.GetOptions()->Get<CColorMgtOptions>(), CMultiMonitorColorManager::Kind::Preview);
        auto* const panel = new CActionsCtrl(*Manager(), std::move(window));
        panel->SetRecording(m_isRecording);
        return panel;
    }

    ActionsHost::Load FindPicture()
    {
        if (!IsInEdit()) {
            const DirEntryRefCountPtr entry = Listing().GetCurrentFile();
            return entry
                ? [entry](QSize box, const Progress& progress) { return LoadActionSource(entry, box, progress); }
                : ActionsHost::Load();
        }
        CEditHost& edit = m_host.Get<CEditHost>();
        if (!edit.HasDocument())
            return {};
        return [state = EditState::Of(edit.Session().History().GetPicture()), entry = edit.GetFile(),
                   profile = edit.Source().profile](
                   QSize box, const Progress&) { return MakeActionSource(state, entry, profile, box); };
    }

    [[nodiscard]] bool CanPlay() const
    {
        if (m_isRecording)
            return false;
        if (IsInEdit()) { // like a filter, it would only change one of several layers
            CEditHost& edit = m_host.Get<CEditHost>();
            return edit.IsIdle() && edit.Session().Document()->GetSelectedLayerCount() == 1;
        }
        const DirEntryRefCountPtr entry = Listing().GetCurrentFile();
        return entry && IsEditable(*entry);
    }

    void Play(const ActionPtr& action)
    {
        if (IsInEdit())
            return PlayInEdit(m_host.Get<CEditHost>(), action);
        const DirEntryRefCountPtr entry = Listing().GetCurrentFile();
        QStringList written = PlayOnFiles(m_host, CDirRefTable({entry}), action);
        if (written.removeAll(entry->GetPath()); !written.isEmpty())
            Listing().OpenFiles(written, CViewerListing::Placement::AfterCurrent);
    }

    CActionKeys m_keys;
    CActionsBar* const m_bar;
    bool m_followsEdit = false, m_isRecording = false;
};

class CRecordingFeature final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};

    explicit CRecordingFeature(IViewerHost& host)
        : CViewerFeature(host)
        , m_edit(host.Get<CEditHost>())
        , m_actions(host.Get<CActionsInView>())
        , m_recorder(m_edit.Session())
        , m_bar(new CActionsRecordingBar(m_recorder, Frame()))
    {
        host.AddPane(m_bar, {{.layouts = ViewerLayout::Edit | ViewerLayout::Filter}});
        On(
            Cmd::RecordAction, [this] { Start(); },
            [this](CmdUI& ui) { ui.enabled = m_edit.IsIdle() && !m_recorder.IsRecording(); });
        On(
            Cmd::StopRecording, [this] { m_edit.Session().Worker().WhenIdle([this] { (void)Stop(); }); },
            [this](CmdUI& ui) { ui.enabled = m_recorder.IsRecording(); });
        connect(&m_recorder, &CActionRecorder::StepsChanged, this, &CRecordingFeature::TellMissing);
        connect(&m_edit.Session().Filters(), &CFilterSession::FilterOpened, this, &CRecordingFeature::WarnOfFilter,
            Qt::QueuedConnection);
        connect(m_bar, &CActionsRecordingBar::StopClicked, this, [this] { (void)Stop(); });
        host.AddStatusControl(m_sign, ViewerLayout::Edit | ViewerLayout::Filter);
        m_dots.setInterval(1000);
        connect(&m_dots, &QTimer::timeout, this, [this] { ShowSign((m_dotCount + 1) % 4); });
        m_edit.mayLeave = [this](LeaveReason reason) {
            if (reason != LeaveReason::EndOfProgram)
                return reason == LeaveReason::FileGone ? !m_recorder.IsRecording() : Stop();
            KeepForNextTime();
            return true;
        };
        connect(&m_edit, &CEditHost::DocumentReplaced, this, [this] {
            if (m_recorder.IsRecording())
                End();
        });
    }
    ~CRecordingFeature() override
    {
        m_edit.mayLeave = {};
        m_bar->DropContent();
    }

    void OnActive(bool isActive) override
    {
        if (!isActive && m_recorder.IsRecording())
            End();
        else if (isActive)
            m_bar->hide(); // the layout remembers it from a recording that the end of the program broke off
    }

    // When Edit is left: asks what is to become of the recording. False: the person goes on with it.
    [[nodiscard]] bool Stop()
    {
        if (!m_recorder.IsRecording())
            return true;
        m_edit.Session().Tools().CommitPending();
        const ActionSteps steps = m_recorder.GetSteps();
        if (steps.empty()) {
            End();
            return true;
        }
        CActionScriptManager& manager = *m_actions.Manager();
        const auto staying = Listing().Stay();
        NamedAction named{{}, m_actions.GetShownCategory()};
        for (;;) {
            switch (AskForRecordedAction(&Frame(), manager, named.category, named)) {
            case AfterRecording::GoOn:
                return false;
            case AfterRecording::Discard:
                End();
                return true;
            case AfterRecording::Save:
                if (const ActionPtr saved = SaveRecordedAction(&Frame(), manager, named, steps)) {
                    End();
                    m_actions.Show(saved);
                    return true;
                }
            }
        }
    }

private:
    void Start()
    {
        m_told = 0;
        m_recorder.Start();
        m_actions.SetRecording(true);
        m_bar->show();
        ShowSign(0);
        m_dots.start();
        ShowScreenMessage(m_host.SubMode().Canvas(),
            Str(25662, "Recording an action. Everything you do now is recorded until you stop."),
            std::chrono::seconds(5));
        Frame().Actions().ScheduleUpdate();
    }

    // Moving dots, so that nobody forgets it.
    void ShowSign(int dots)
    {
        m_dotCount = dots;
        const QString text = Str(25680, "Recording an action");
        m_sign->setMinimumWidth(m_sign->fontMetrics().horizontalAdvance(text + u"..."_s));
        m_sign->setText(text + QString(dots, u'.'));
    }

    // Nobody can be asked any more.
    void KeepForNextTime()
    {
        CActionScriptManager* const manager = m_actions.Manager();
        if (!manager || !m_recorder.IsRecording() || m_recorder.GetSteps().empty())
            return;
        QString name = Str(155043, "Unsaved recording");
        for (int number = 2; manager->FindByName(name); ++number)
            name = Str(155043, "Unsaved recording") + u" %1"_s.arg(number);
        if (!manager->Add(name, m_recorder.GetSteps())) // its drive may be away
            NoteCutOffWork({Str(25680, "Recording an action")});
        End();
    }

    void End()
    {
        m_dots.stop();
        m_sign->clear();
        m_sign->setMinimumWidth(0);
        m_recorder.Stop();
        m_actions.SetRecording(false);
        m_bar->ShowSteps();
        m_bar->hide();
        Frame().Actions().ScheduleUpdate();
    }

    // Before somebody works for minutes on what the action won't have.
    void WarnOfFilter()
    {
        const auto options = m_host.GetOptions()->Get<CEditModeOptions>();
        if (!m_recorder.IsRecording() || m_edit.Session().Filters().GetKind() != u"LIQUIFY"
            || options->dontShowLiquifyActionWarning)
            return;
        const auto staying = Listing().Stay();
        MessageAnswer remembered = MessageAnswer::None;
        MirellMessageBox(&Frame(), Str(29828, "The Liquify tool can't be recorded"), MessageButtons::Ok,
            MessageIcon::Warning,
            {.checkText = Str(29829, "Don't show this message again"), .remembered = &remembered});
        if (remembered != MessageAnswer::None)
            options->dontShowLiquifyActionWarning = true;
    }

    void TellMissing()
    {
        const QStringList& missing = m_recorder.GetMissing();
        if (missing.size() > m_told)
            Frame().StatusBar()->ShowNotice(Str(155039, "“%1” can't be recorded.").arg(missing.last()));
        m_told = missing.size();
    }

    CEditHost& m_edit;
    CActionsInView& m_actions;
    CActionRecorder m_recorder;
    CActionsRecordingBar* const m_bar;
    QLabel* const m_sign = new QLabel; // in the status bar
    QTimer m_dots;
    int m_dotCount = 0;
    qsizetype m_told = 0;
};

} // namespace

void JoinActionsInView()
{
    AddViewerFeature<CActionsInView>();
    AddViewerFeature<CRecordingFeature>();
}
