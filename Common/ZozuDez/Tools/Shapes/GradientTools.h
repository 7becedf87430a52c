// The two uses of a gradient: in colour on a layer, and as the mask of a filter or an adjustment.
#pragma once

#include "Common/ZozuDez/Tools/Shapes/CGradientTool.h"
#include "Common/ZozuDez/Tools/Shapes/CToolPreview.h"

namespace orv {

// From the foreground to the background colour. It can be changed until it is applied.
class CGradientTool2 final : public CGradientTool {
    Q_OBJECT

public:
    explicit CGradientTool2(CEditMgr& session);

    [[nodiscard]] bool HasPendingChange() const override { return GetHandles().has_value(); }
    void Commit() override;
    void Cancel() override;
    bool UndoOwnStep() override;
    [[nodiscard]] bool TakesKey(const QKeyEvent& event) const override;
    bool OnKeyDown(const QKeyEvent& event) override;
    [[nodiscard]] QWidget* CreateOptionBar() override;

Q_SIGNALS:
    void PendingChanged();

private:
    [[nodiscard]] bool MayBegin() const override { return MayDraw(); }
    void OnGradientMoved() override;
    void OnOptionChanged() override;
    [[nodiscard]] std::shared_ptr<CGradientInstructions> MakeColouredGradient() const;

    CToolPreview m_preview{*this};
    bool m_wasRadial;
};

// Shows and changes the gradient of the target of the session's Brushes(); each drag is a step.
// A radial one's feathering is the option RealFeatheringRadius, its squareness CornerRoundness.
class CMaskGradientTool final : public CGradientTool {
public:
    CMaskGradientTool(CEditMgr& session, bool isRadial);

    [[nodiscard]] bool HasPendingChange() const override { return m_isShowing && !m_isDrafting; }
    void Commit() override { OnGradientPlaced(); }
    void Cancel() override;

private:
    void OnGradientMoved() override;
    void OnGradientPlaced() override;
    void OnOptionChanged() override;
    void FollowMask();
    [[nodiscard]] CDIBPtr MakeMask(QSize size) const;

    bool m_isReversed = false;
    bool m_isShowing = false, m_isFollowing = false, m_isDrafting = false;
    QTimer m_showing, m_settling;
};

} // namespace orv
