// CMirellActionStepState: the document on which the steps of one run work, with the commands that a hand has in Edit.
//
// It belongs to the thread of the run. There is no history: a run is taken back as a whole.
#pragma once

#include "Common/ZozuDez/Actions/CEditAction.h"
#include "Common/ZozuDez/Actions/RunOnDocument.h"
#include "Common/ZozuDez/Session/CDocumentWork.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/Commands/CEditGeometry.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/Filtering/FilterRun.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Undo/CUndoRedoCacheManager.h"

namespace orv {

class CMirellActionStepState final : private IHostAppCB {
public:
    CMirellActionStepState(EditState state, const ScriptRun& how);

    // Steps report within their share of the run.
    void BeginStep(const CActionScriptStep& step, int index, int count);
    [[nodiscard]] const Progress& GetProgress() const { return m_progress; }
    [[nodiscard]] bool IsStopped() const { return m_isStopped; }
    // Answers false, so a step can end with it.
    bool Fail(const QString& reason);
    [[nodiscard]] const QString& GetFailure() const { return m_failure; }

    // Selects what the step works on, by the rules of the run. False, with the reason, when it isn't there.
    [[nodiscard]] bool SelectTarget(const ActionLayers& layers, EditTarget target = EditTarget::Image);
    [[nodiscard]] bool SelectTargets(const ActionLayers& layers); // several, or all
    [[nodiscard]] int GetTargetIndex() const { return Document().GetSelectedLayerIndex(); }
    // A recorded index in this document. Layers that the script adds lie above what was there.
    [[nodiscard]] int MapIndex(int recorded, bool addsLayer = false) const;
    void ResetBaseLayer() { m_baseLayer = -1; } // the stack starts over

    [[nodiscard]] CEMMultiLayerManager& Document() const { return m_picture.Document(); }
    [[nodiscard]] const std::shared_ptr<CEMMultiLayerManager>& GetLayerManager() const
    {
        return m_picture.GetLayerManager();
    }
    [[nodiscard]] EditState GetState() const { return m_picture.GetState(); }
    [[nodiscard]] CEditLayers& Layers() { return m_layers; }
    [[nodiscard]] CEditMasks& Masks() { return m_masks; }
    [[nodiscard]] CEditSelection& Selection() { return m_selection; }
    [[nodiscard]] CEditGeometry& Geometry() { return m_canvas; }
    [[nodiscard]] CEditHistory& History() { return m_history; }
    // For what no command does. `change` works on a copy, which counts when it answers true.
    [[nodiscard]] bool Change(const std::function<bool(EditState&)>& change);

    // Of the document at hand, relative to the real one: lengths in pixels are multiplied with it.
    [[nodiscard]] double GetScale() const { return m_scale; }
    [[nodiscard]] FilterRenderInfo GetRenderInfo() const;
    [[nodiscard]] bool KnowsMetadata() const { return bool(m_how.formatMetadata); }
    [[nodiscard]] QString FormatMetadata(const QString& text) const;

    [[nodiscard]] bool CommitChanges();
    [[nodiscard]] bool CropLargeImages();

    [[nodiscard]] EditState TakeResult();

private:
    void BeginProgress(const QString& text, std::function<void()> cancel) override;
    void StepProgress(int done, int total) override;
    void ShowError(const QString& text) override;
    [[nodiscard]] QString FormatMetadataText(const QString& text) const override { return FormatMetadata(text); }

    const ScriptRun& m_how;
    CUndoRedoCacheManager m_cache{QString()};
    CEditedPicture m_picture{QString()};
    CPreviewWorker m_worker{*this, *this, CPreviewWorker::Mode::Inline};
    CEditHistory m_history{m_picture, m_cache, m_worker, *this};
    CDocumentWork m_work{m_history, m_worker, m_cache};
    CEditLayers m_layers{m_picture, m_history, m_work, *this};
    CEditMasks m_masks{m_picture, m_history};
    CEditSelection m_selection{m_picture, m_history};
    CEditGeometry m_canvas{m_work};

    QTransform m_geometry;
    double m_scale = 1;
    int m_baseLayer = -1;
    EditTarget m_editTarget = EditTarget::Image; // of the person
    Progress m_progress;
    std::function<void()> m_cancelWork;
    bool m_isStopped = false;
    QString m_failure;
};

} // namespace orv
