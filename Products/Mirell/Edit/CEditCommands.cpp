#include "Products/Mirell/Edit/CEditCommands.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/CPictureMimeData.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/Commands/CEditClipboard.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/FinishEditing.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditModePage.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/CEditMode.h"
#include "Products/Mirell/Edit/Commands.h"
#include "Products/Mirell/Edit/CUndoHistoryControlBar.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

using namespace orv;
using namespace Qt::StringLiterals;

CEditCommands::CEditCommands(IViewerHost& host)
    : CViewerFeature(host)
    , m_edit(host.Get<CEditHost>())
    , m_session(m_edit.Session())
{
    TakeHistoryCommands();
    TakeClipboardCommands();
    TakeSelectionCommands();
    auto* const pane = new CUndoHistoryControlBar(m_session, Frame());
    host.AddPane(pane, {{.layouts = ViewerLayout::Edit, .size = 300}});
    connect(&m_edit, &CEditHost::DocumentReplaced, pane, &CUndoHistoryControlBar::NoteSteps);
    const CViewTabManager* const canvas = host.Get<CEditMode>().Page().Canvas();
    connect(&canvas->View(), &CLayerView::OverviewChanged, this, [pane, canvas] {
        if (canvas->GetCurrentTab() == ViewTab::Current)
            pane->SetThumbnail(canvas->View().GetOverview());
    });
}

CommandTarget::Update CEditCommands::When(std::function<bool()> holds) const
{
    return [this, holds](CmdUI& ui) { ui.enabled = m_edit.IsIdle() && !m_session.Tools().HoldsDocument() && holds(); };
}

void CEditCommands::TakeHistoryCommands()
{
    CEditHistory& history = m_session.History();
    const auto name = [](CmdUI& ui, const QString& pattern, QString step) {
        if (ui.enabled && !step.isEmpty())
            ui.text = pattern.arg(step.replace(u"&&"_s, u"&"_s).replace(u'&', u"&&"_s));
    };
    On(
        Cmd::UndoStep, [&history] { history.Undo(); },
        [&history, name](CmdUI& ui) {
            ui.enabled = history.CanUndo();
            name(ui, Str(129002, "&Undo: %1"), history.GetUndoRedoManager().GetUndoName());
        });
    On(
        Cmd::RedoStep, [&history] { history.Redo(); },
        [&history, name](CmdUI& ui) {
            ui.enabled = history.CanRedo();
            name(ui, Str(129003, "&Redo: %1"), history.GetUndoRedoManager().GetRedoName());
        });
    On(
        Cmd::RevertAll, [&history] { history.Revert(); }, When([&history] { return history.CanUndo(); }));
}

void CEditCommands::WithPixels(std::function<void()> run)
{
    const CEMMultiLayerManager& document = *m_session.Document();
    if (document.GetEditTarget() == EditTarget::Mask || !document.IsTextLayerAt(document.GetSelectedLayerIndex()))
        return run();
    if (m_edit.ConfirmRasterizeText() && m_session.Layers().RasterizeTextLayers())
        m_session.Worker().WhenIdle(std::move(run));
}

void CEditCommands::TakeClipboardCommands()
{
    CEditClipboard& clipboard = m_session.Clipboard();
    const auto hasSelection = [this] { return m_session.Selection().HasSelection(); };
    const auto offered = [] { return QGuiApplication::clipboard()->mimeData(); };
    const auto asSeen = [this](std::function<void()> copy) { // also with what a tool has pending
        SettleEditing(m_session, [copy = std::move(copy)](bool isSettled) {
            if (isSettled)
                copy();
        });
    };
    On(
        Cmd::CutFromLayer,
        [=, this, &clipboard] { WithPixels([=, &clipboard] { asSeen([&clipboard] { clipboard.Cut(); }); }); },
        When(hasSelection));
    On(
        Cmd::CopyFromLayer, [=, &clipboard] { asSeen([&clipboard] { clipboard.CopyToClipboard(); }); }, When());
    // Whether there is something to paste is asked of another program, so only when it is wanted.
    On(
        Cmd::PasteAsLayer,
        [this, &clipboard, offered] {
            if (CEditClipboard::CanPaste(offered()))
                clipboard.Paste();
            else
                m_edit.ShowScreenMessage(Str(129004, "There is nothing to paste"), 2);
        },
        When());
    On(
        Cmd::PasteAsMask,
        [this, &clipboard, offered] {
            if (offered() && HasPicture(*offered()))
                clipboard.PasteAsMask();
            else
                m_edit.ShowScreenMessage(Str(129005, "There is no picture to paste"), 2);
        },
        When([this] { return m_session.Document()->GetSelectedLayerCount() == 1; }));
    On(
        Cmd::DeleteFromLayer, [this] { WithPixels([this] { m_session.Selection().DeleteSelected(); }); },
        When(hasSelection));
}

void CEditCommands::TakeSelectionCommands()
{
    CEditSelection& selection = m_session.Selection();
    const auto hasSelection = [&selection] { return selection.HasSelection(); };
    On(
        Cmd::SelectWholePicture, [&selection] { selection.SelectAll(); }, When());
    On(
        Cmd::DeselectPicture, [&selection] { selection.Deselect(); }, When(hasSelection));
    On(
        Cmd::InvertPictureSelection, [&selection] { selection.InvertSelection(); }, When(hasSelection));
    for (const auto& [id, how] :
        {std::pair{Cmd::AddMaskToSelection, MaskCombine::Add}, {Cmd::SubtractMaskFromSelection, MaskCombine::Subtract},
            {Cmd::IntersectMaskWithSelection, MaskCombine::Intersect}})
        On(
            id,
            [this, &selection, how = how] {
                selection.CombineMaskWithSelection(m_session.Document()->GetSelectedLayerIndex(), how);
            },
            When([this] {
                return IsLayerCommandEnabled(LayerCommand::CombineMaskWithSelection, m_session.GetCommandFacts());
            }));
}
