// CSelectionBasket: masks that are kept for a while, the newest on top, to be put back as the selection or as a layer's
// mask: alone, added, subtracted or intersected.
#pragma once

#include "Common/ZozuDez/Session/Commands/CEditSelection.h"

#include <QWidget>

class QListWidget;
class QStackedLayout;
class QToolButton;

namespace orv {

class CEditMgr;

class CSelectionBasket final : public QWidget {
public:
    explicit CSelectionBasket(CEditMgr& session, QWidget* parent = nullptr); // the session outlives it

    // It gets a name that no other has, and is selected. Nobody writes into the mask afterwards.
    void AddEntry(const CDIBAndCachedVersions& mask, const QString& name = {});
    void StoreSelection();
    void StoreLayerMask();

    // With the selected entry. Without `how` it replaces what is there.
    void ApplyToSelection(std::optional<MaskCombine> how = {});
    void ApplyToLayerMask(std::optional<MaskCombine> how = {});
    void DuplicateSelected();
    void RemoveSelected();
    [[nodiscard]] QString GetSelectedName() const;

    [[nodiscard]] QSize sizeHint() const override { return {275, 300}; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    [[nodiscard]] CDIBPtr GetSelectedMask() const;
    [[nodiscard]] CDIBAndCachedVersions GetLayerMask() const;
    [[nodiscard]] bool MayApply() const;
    [[nodiscard]] QString MakeUniqueName(QString name) const;
    void ShowMenu(QPoint position);
    void UpdateButtons();

    CEditMgr& m_session;
    QListWidget* m_pList;
    QStackedLayout* m_pStack;
    std::vector<CDIBAndCachedVersions> m_masks; // by row
    std::vector<std::pair<QToolButton*, std::function<bool()>>> m_buttons;
};

} // namespace orv
