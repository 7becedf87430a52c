// CEditedPicture: the document and the selection of a session. Commands change them through CEditHistory.
#pragma once

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ZozuDez/Undo/EditState.h"

namespace orv {

class CEditedPicture final
    : public QObject
    , public IUndoRedoStateCB {
    Q_OBJECT

public:
    explicit CEditedPicture(const QString& workFolder)
        : m_pDocument(std::make_shared<CEMMultiLayerManager>(workFolder))
    {
    }

    [[nodiscard]] const std::shared_ptr<CEMMultiLayerManager>& GetLayerManager() const override { return m_pDocument; }
    [[nodiscard]] CEMMultiLayerManager& Document() const { return *m_pDocument; }
    [[nodiscard]] EditState GetState() const { return EditState::Of(*this); }

    [[nodiscard]] const SelectionPtr& GetSelection() const override { return m_pSelection; }
    void RestoreSelection(SelectionPtr selection) override
    {
        if (std::exchange(m_pSelection, selection) != selection)
            Q_EMIT SelectionChanged();
    }

Q_SIGNALS:
    void SelectionChanged();

private:
    const std::shared_ptr<CEMMultiLayerManager> m_pDocument;
    SelectionPtr m_pSelection;
};

} // namespace orv
