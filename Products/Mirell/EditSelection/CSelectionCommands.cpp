#include "Products/Mirell/EditSelection/CSelectionCommands.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"
#include "Common/ZozuDez/Tools/Repair/SmartFill.h"
#include "Common/ZozuDez/Tools/Selection/CSelectionBasket.h"
#include "Common/ZozuDez/Tools/Selection/SavedSelections.h"
#include "Common/ZozuDez/Tools/Selection/SelectionDialogs.h"
#include "Common/ZozuDez/View/CEditModePage.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/CEditMode.h"
#include "Products/Mirell/EditSelection/Commands.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int ChannelPreviewSide = 600;

class CSelectionBasketPane final : public CMirellDockingControlBar {
public:
    CSelectionBasketPane(CEditMgr& session, QWidget* frame)
        : CMirellDockingControlBar(Cmd::SelectionBasketPane, frame)
        , m_session(session)
    {
    }

private:
    void OnFirstShow() override { setWidget(new CSelectionBasket(m_session, this)); }

    CEditMgr& m_session;
};

} // namespace

void JoinEditSelection()
{
    AddViewerFeature<CSelectionCommands>();
}

CSelectionCommands::CSelectionCommands(IViewerHost& host)
    : CViewerFeature(host)
    , m_edit(host.Get<CEditHost>())
    , m_session(m_edit.Session())
    , m_view(host.Get<CEditMode>().Page().Canvas()->View())
    , m_pBasketPane(new CSelectionBasketPane(m_session, &Frame()))
{
    host.AddPane(m_pBasketPane, {{.layouts = ViewerLayout::Edit, .size = 300}});
    const Update always = When([] { return true; });
    const Update hasSelection = When([this] { return m_session.Selection().HasSelection(); });
    On(
        Cmd::SaveNamedSelection, [this] { WithSavedNames([this](const QStringList& names) { Save(names); }); },
        hasSelection);
    On(
        Cmd::LoadNamedSelection, [this] { WithSavedNames([this](const QStringList& names) { Load(names); }); }, always);
    On(
        Cmd::ManageNamedSelections, [this] { WithSavedNames([this](const QStringList& names) { Manage(names); }); },
        always);
    On(
        Cmd::SelectionIntoBasket, [this] { ShowBasket().StoreSelection(); }, hasSelection);
    On(
        Cmd::MaskIntoBasket, [this] { ShowBasket().StoreLayerMask(); }, When([this] {
            return IsLayerCommandEnabled(LayerCommand::CombineMaskWithSelection, m_session.GetCommandFacts());
        }));
    On(
        Cmd::SelectByChannel, [this] { SelectByChannel(); },
        When([this] { return !m_session.Document()->IsGrayscaleDocument() && m_view.GetCurrentPixelLayerImage(); }));
    On(
        Cmd::SmartFillSelection, [this] { SmartFill(m_session, m_session.Selection().GetSelection()->GetMask()); },
        When([this] {
            return m_session.Selection().HasSelection() && m_view.GetCurrentPixelLayerImage()
                && m_session.Document()->GetEditTarget() != EditTarget::Mask;
        }));
    for (const auto& [id, kind] :
        {std::pair(Cmd::SelectionDisplay, MaskOverlayKind::Selection), {Cmd::MaskDisplay, MaskOverlayKind::LayerMask}})
        On(
            id, [this, kind] { ChooseOverlay(kind); }, [this](CmdUI& ui) { ui.enabled = m_edit.HasDocument(); });
    ApplyOverlayOptions();
}

CSelectionCommands::~CSelectionCommands()
{
    if (m_pBasketPane)
        delete m_pBasketPane->Content();
}

CommandTarget::Update CSelectionCommands::When(std::function<bool()> holds) const
{
    return [this, holds](CmdUI& ui) {
        const LayerCommandFacts facts = m_session.GetCommandFacts();
        ui.enabled = m_edit.IsIdle() && !facts.isPlacing && holds();
    };
}

CSelectionBasket& CSelectionCommands::ShowBasket()
{
    m_pBasketPane->EnsureContent();
    m_pBasketPane->ShowAndActivate();
    m_view.setFocus();
    return static_cast<CSelectionBasket&>(*m_pBasketPane->Content());
}

void CSelectionCommands::Run(
    const QString& text, std::function<Result<>(CPreviewWorker::Job&)> work, std::function<void()> then)
{
    const auto result = std::make_shared<Result<>>();
    const auto run = [work = std::move(work), result](CPreviewWorker::Job& job) -> std::function<void()> {
        *result = work(job);
        return [] {};
    };
    m_session.Worker().Run(
        text, run, [self = QPointer(this), result, then = std::move(then)](CPreviewWorker::Outcome outcome) {
            if (!self || outcome != CPreviewWorker::Outcome::Done)
                return;
            if (!*result)
                self->m_edit.ShowError(QString::fromStdString(result->error().message));
            else if (then)
                then();
        });
}

// ---- Saved selections

void CSelectionCommands::WithSavedNames(std::function<void(const QStringList&)> use)
{
    const auto names = std::make_shared<QStringList>();
    const auto list = [names, size = m_session.Document()->GetCanvasSize()](CPreviewWorker::Job&) {
        *names = ListSavedSelections(size);
        return Result<>();
    };
    Run(Str(26428, "Saved selections"), list, [this, names, use = std::move(use)] {
        // Not while the worker is still handing over: these ask, and then need it again.
        QMetaObject::invokeMethod(
            this,
            [=, this] {
                const auto staying = Listing().Stay();
                if (m_edit.IsIdle())
                    use(*names);
            },
            Qt::QueuedConnection);
    });
}

void CSelectionCommands::Save(const QStringList& taken)
{
    const SelectionPtr selection = m_session.Selection().GetSelection();
    NameQuestion question{Str(142115, "Save selection"), Str(142116, "Name"), Str(142117, "Save"), {}, u"/"_s, taken};
    question.maxChars = 60;
    const std::optional<QString> name = selection ? AskForName(&Frame(), question) : std::nullopt;
    if (!name)
        return;
    if (taken.contains(*name)
        && MirellMessageBox(&Frame(), Str(26143, "A selection with this name is already saved."),
               MessageButtons::OkCancel, MessageIcon::Question,
               {.action = Str(142118, "Replace"),
                   .title = Str(26142, "Replace selection"),
                   .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
        return;
    Run(question.title, [=](CPreviewWorker::Job&) { return SaveSelection(*name, selection->GetMask()); });
}

void CSelectionCommands::Load(const QStringList& names)
{
    CLoadSelectionDlg dialog(&Frame(), names);
    if (dialog.exec() != QDialog::Accepted)
        return;
    const auto mask = std::make_shared<CDIBPtr>();
    const auto load = [mask, name = dialog.GetName(), size = m_session.Document()->GetCanvasSize()](
                          CPreviewWorker::Job&) -> Result<> {
        const Result<CDIBPtr> loaded = LoadSavedSelection(size, name);
        if (!loaded)
            return tl::unexpected(loaded.error());
        *mask = *loaded;
        return {};
    };
    Run(dialog.windowTitle(), load, [this, mask] { m_session.Selection().SetSelectionMask(*mask); });
}

void CSelectionCommands::Manage(const QStringList& names)
{
    CManageSelectionsDlg dialog(&Frame(), names);
    if (dialog.exec() != QDialog::Accepted)
        return;
    Run(dialog.windowTitle(),
        [removed = dialog.GetRemoved(), size = m_session.Document()->GetCanvasSize()](CPreviewWorker::Job&) {
            std::string faults;
            for (const QString& name : removed)
                if (const Result<> done = DeleteSavedSelection(size, name); !done)
                    faults += (faults.empty() ? "" : "\n") + done.error().message;
            return faults.empty() ? Result<>() : Failure(faults);
        });
}

// ---- Channels

void CSelectionCommands::SelectByChannel()
{
    const auto staying = Listing().Stay();
    if (!m_session.History().PrepareStep())
        return;
    const CDIBPtr image = m_view.GetCurrentPixelLayerImage();
    const int side = qRound(ChannelPreviewSide * Frame().devicePixelRatioF());
    CChannelSelectionDlg dialog(&Frame(), CDIBAndCachedVersions(image).GetThumbnail(side));
    if (dialog.exec() != QDialog::Accepted)
        return;
    const auto mask = std::make_shared<CDIBPtr>();
    const auto make = [=, channel = dialog.GetChannel()](CPreviewWorker::Job& job) {
        *mask = MakeChannelMask(image, channel, job.GetProgress());
        return *mask ? std::function<void()>([] {}) : nullptr;
    };
    m_session.Worker().Run(dialog.windowTitle(), make,
        [self = QPointer(this), mask, target = dialog.GetTarget()](CPreviewWorker::Outcome outcome) {
            if (!self || outcome != CPreviewWorker::Outcome::Done)
                return;
            CEditMgr& session = self->m_session;
            if (target == CChannelSelectionDlg::Target::Selection)
                session.Selection().SetSelectionMask(*mask);
            else if (target == CChannelSelectionDlg::Target::LayerMask)
                session.Masks().MaskFromImage(session.Document()->GetSelectedLayerIndex(), *mask);
            else
                self->ShowBasket().AddEntry(CDIBAndCachedVersions(*mask));
        });
}

// ---- How they are shown

void CSelectionCommands::ApplyOverlayOptions()
{
    const auto options = m_host.GetOptions()->Get<CDisplayOptions>();
    const auto apply = [this](MaskOverlayKind kind, int type, ColorRef colour, int percent) {
        MaskOverlayStyle style{type == 1 || type == 2 ? OverlayMode(type) : OverlayMode::Outline, ToQColor(colour)};
        style.colour.setAlphaF(float(std::clamp(percent, 0, 100)) / 100);
        m_view.SetOverlayStyle(kind, style);
    };
    apply(MaskOverlayKind::Selection, options->selectionOverlayType, options->selectionOverlayColor,
        options->selectionOverlayAlpha);
    apply(MaskOverlayKind::LayerMask, options->maskOverlayType, options->maskOverlayColor, options->maskOverlayAlpha);
}

void CSelectionCommands::ChooseOverlay(MaskOverlayKind kind)
{
    if (CSelectionPopupDlg(&Frame(), m_view, kind).exec() != QDialog::Accepted)
        return;
    const MaskOverlayStyle& style = m_view.GetOverlayStyle(kind);
    const auto options = m_host.GetOptions()->Get<CDisplayOptions>();
    const bool isSelection = kind == MaskOverlayKind::Selection;
    (isSelection ? options->selectionOverlayType : options->maskOverlayType) = int(style.mode);
    (isSelection ? options->selectionOverlayColor : options->maskOverlayColor) = ToColorRef(style.colour);
    (isSelection ? options->selectionOverlayAlpha : options->maskOverlayAlpha) = qRound(style.colour.alphaF() * 100);
}
