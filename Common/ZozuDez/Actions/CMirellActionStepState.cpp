#include "Common/ZozuDez/Actions/CMirellActionStepState.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/CActionScriptStep.h"

namespace orv {

CMirellActionStepState::CMirellActionStepState(EditState state, const ScriptRun& how)
    : m_how(how)
{
    const QSize size = state.document.GetCanvasSize();
    if (!how.render.fullSize.isEmpty() && !size.isEmpty())
        m_scale = double(size.width()) / how.render.fullSize.width();
    std::move(state).PutInto(m_picture);
    if (Document().GetSelectedLayerIndex() < 0 || how.isRelative)
        Document().SelectTopLayer();
    m_editTarget = Document().GetEditTarget();
    QObject::connect(&m_history, &CEditHistory::GeometryChanged, &m_picture,
        [this](const QTransform& points) { m_geometry *= points; });
}

void CMirellActionStepState::BeginStep(const CActionScriptStep& step, int index, int count)
{
    m_history.ResetUndoStack(); // nobody goes back
    if (m_how.isRelative && m_baseLayer < 0 && step.GetLayers().adds != ActionLayers::None)
        m_baseLayer = std::max(Document().GetLayerCount() - 1, 0);
    m_progress = [this, index, count](int done, int total) {
        constexpr int Whole = 1000;
        const double share = total > 0 ? double(done) / total : 0;
        if (m_how.progress && !m_how.progress(int((index + share) * Whole), count * Whole))
            m_isStopped = true;
        return !m_isStopped;
    };
    (void)m_progress(0, 1);
}

void CMirellActionStepState::StepProgress(int done, int total)
{
    if (!m_progress(done, total) && m_cancelWork)
        m_cancelWork();
}

void CMirellActionStepState::BeginProgress(const QString& /*text*/, std::function<void()> cancel)
{
    m_cancelWork = std::move(cancel);
}

void CMirellActionStepState::ShowError(const QString& text)
{
    Fail(text);
}

bool CMirellActionStepState::Fail(const QString& reason)
{
    if (m_failure.isEmpty())
        m_failure = reason;
    return false;
}

int CMirellActionStepState::MapIndex(int recorded, bool addsLayer) const
{
    return m_baseLayer >= 0 && (recorded != 0 || addsLayer) ? recorded + m_baseLayer : recorded;
}

bool CMirellActionStepState::SelectTarget(const ActionLayers& layers, EditTarget target)
{
    if (m_how.targeting == LayerTargeting::Selected) { // a step that adds a mask leaves that selected
        const auto layer = Document().GetLayer(GetTargetIndex());
        const EditTarget wanted = layer && layer->HasMask() ? m_editTarget : EditTarget::Image;
        return Document().GetEditTarget() == wanted || Document().SelectLayerByIndex(GetTargetIndex(), wanted);
    }
    const int index = m_how.targeting == LayerTargeting::SelectedLayer
        ? GetTargetIndex()
        : MapIndex(layers.GetFirst(), layers.adds != ActionLayers::None);
    return Document().SelectLayerByIndex(index, target)
        || Fail(Str(156000, "The picture has no layer %1.").arg(index + 1));
}

bool CMirellActionStepState::SelectTargets(const ActionLayers& layers)
{
    if (layers.indices.empty()) {
        Document().SelectAllLayers();
        return true;
    }
    std::vector<int> indices;
    for (const int recorded : layers.indices) {
        indices.push_back(MapIndex(recorded, layers.adds != ActionLayers::None));
        if (!Document().GetLayer(indices.back()))
            return Fail(Str(156000, "The picture has no layer %1.").arg(indices.back() + 1));
    }
    Document().SelectLayers(indices);
    return true;
}

bool CMirellActionStepState::Change(const std::function<bool(EditState&)>& change)
{
    EditState state = GetState();
    if (!change(state))
        return false;
    m_geometry *= state.geometry;
    state.document.guidelines = MapGuidelines(std::move(state.document.guidelines), state.geometry);
    std::move(state).PutInto(m_picture);
    return true;
}

FilterRenderInfo CMirellActionStepState::GetRenderInfo() const
{
    const QSize size = Document().GetCanvasSize();
    return {.isPreview = m_how.render.isPreview,
        .fullSize = m_scale == 1 ? size : (QSizeF(size) / m_scale).toSize().expandedTo({1, 1}),
        .renderSize = size,
        .region = QRect({}, size),
        .progress = m_progress};
}

QString CMirellActionStepState::FormatMetadata(const QString& text) const
{
    const QString filled = m_how.formatMetadata ? m_how.formatMetadata(text) : text;
    return filled.isNull() ? QStringLiteral("") : filled; // null would show the names of the fields
}

bool CMirellActionStepState::CommitChanges()
{
    if (!m_how.commit)
        return true;
    const QString failure = m_how.commit(GetState());
    return failure.isEmpty() || Fail(failure);
}

bool CMirellActionStepState::CropLargeImages()
{
    return Document().BakeLayerTransforms();
}

EditState CMirellActionStepState::TakeResult()
{
    m_history.ResetUndoStack();
    EditState result = GetState();
    result.geometry = m_geometry;
    return result;
}

} // namespace orv
