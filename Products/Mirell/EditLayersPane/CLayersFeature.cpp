// The layers pane in Edit, and the commands that need its dialogs.
#include "Common/ZozuDez/Layers/CLayerPalette.h"
#include "Common/ZozuDez/Layers/Combine/CombineCommands.h"
#include "Common/ZozuDez/Layers/Effects/CLayerEffectsDlg.h"
#include "Common/ZozuDez/Layers/LUTOfLayers.h"
#include "Common/ZozuDez/Layers/PixelTargetingCommands.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/Commands.h"
#include "Products/Mirell/EditLayersPane/Commands.h"

#include <QMenu>

using namespace orv;
using namespace Qt::StringLiterals;

namespace Topic {
constexpr int LayerEffects = 102246;
}

namespace {

class CLayersPane final : public CMirellDockingControlBar {
public:
    CLayersPane(CLayerPalette* palette, QWidget* frame)
        : CMirellDockingControlBar(Cmd::LayersPane, frame)
    {
        setWidget(palette);
    }

private:
    void OnFirstShow() override { }
};

class CLayersFeature final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};

    explicit CLayersFeature(IViewerHost& host)
        : CViewerFeature(host)
        , m_session(host.Get<CEditHost>().Session())
        , m_palette(new CLayerPalette(m_session))
    {
        auto* const pane = new CLayersPane(m_palette, &Frame());
        host.AddPane(pane, {{.layouts = ViewerLayout::Edit, .isShown = true, .size = m_palette->sizeHint().width()}});
        connect(m_palette, &CLayerPalette::FilesRequested, this,
            [this] { Frame().Actions().Get(Cmd::AddPicturesAsLayers)->trigger(); });
        connect(m_palette, &CLayerPalette::EffectsRequested, this, &CLayersFeature::ShowEffects);
        connect(m_palette, &CLayerPalette::MenuRequested, this, &CLayersFeature::ShowMenu);

        // The settings of a new adjustment are nowhere else.
        connect(&m_session.History(), &CEditHistory::StepRecorded, this, [this, pane](const IUndoRedoParams& step) {
            if (dynamic_cast<const CUndoRedoParamAddLayer*>(&step) && m_session.GetCommandFacts().isIdle
                && !pane->IsOpen())
                pane->show();
        });

        On(Cmd::GoToLayers, [this, pane] {
            pane->ShowAndActivate();
            m_palette->setFocus(Qt::TabFocusReason);
        });
        Take(Cmd::LayerEffects, LayerCommand::Effects, [this] { ShowEffects(); });
        Take(Cmd::AlignLayers, LayerCommand::AlignOrBlend, [this] { AutoAlignLayers(m_session); });
        Take(Cmd::BlendLayers, LayerCommand::AlignOrBlend, [this] { AutoBlendLayers(&Frame(), m_session); });
        Take(Cmd::FocusStackLayers, LayerCommand::FocusStackOrHDR, [this] { FocusStack(&Frame(), m_session); });
        Take(Cmd::HdrMergeLayers, LayerCommand::FocusStackOrHDR, [this] { HDRMerge(&Frame(), m_session); });
        Take(Cmd::MaskByTargeting, LayerCommand::FillMask,
            [this] { RunPixelTargeting(&Frame(), m_session, TargetingResult::LayerMask); });
        On(Cmd::SaveAsLUT, Staying([this] { SaveLayersAsLUT(&Frame(), m_session); }),
            [this](CmdUI& ui) { ui.enabled = m_session.GetCommandFacts().isIdle; });
        On(Cmd::SelectByTargeting,
            Staying([this] { RunPixelTargeting(&Frame(), m_session, TargetingResult::Selection); }), [this](CmdUI& ui) {
                const LayerCommandFacts facts = m_session.GetCommandFacts();
                ui.enabled = facts.isIdle && facts.document.GetLayerCount() > 0 && !facts.isPlacing;
            });
    }

    ~CLayersFeature() override
    {
        delete m_effects;
        delete m_palette;
    }

    void OnActive(bool isActive) override
    {
        if (!isActive && m_effects)
            m_effects->close();
    }

private:
    // No other picture comes while a dialog asks about this one.
    std::function<void()> Staying(const std::function<void()>& run)
    {
        return [this, run] {
            const auto staying = Listing().Stay();
            run();
        };
    }

    void Take(int id, LayerCommand rule, const std::function<void()>& run)
    {
        On(id, Staying(run),
            [this, rule](CmdUI& ui) { ui.enabled = IsLayerCommandEnabled(rule, m_session.GetCommandFacts()); });
    }

    void ShowEffects()
    {
        if (!m_effects) {
            m_effects = new CLayerEffectsDlg(&Frame(), m_session, [] { ShowHelp(Topic::LayerEffects); });
            m_effects->setAttribute(Qt::WA_DeleteOnClose);
        }
        m_effects->show();
        m_effects->activateWindow();
    }

    void ShowMenu(QPoint onScreen)
    {
        QMenu* const menu = Frame().Actions().MakeMenu(u"Editor.LayerRow"_s, &Frame());
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->popup(onScreen);
    }

    CEditMgr& m_session;
    const QPointer<CLayerPalette> m_palette;
    QPointer<CLayerEffectsDlg> m_effects;
};

} // namespace

void JoinEditLayersPane()
{
    AddViewerFeature<CLayersFeature>();
}
