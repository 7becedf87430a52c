// CDrawingTool: the base of the tools that draw on the selected layer or its mask, with their options.
//
// A tool of the strip remembers them. One that a page has asked for gets them from that page:
//
//     auto* brush = static_cast<CDrawingTool*>(session.Tools().CreateTool(ToolFamily::Drawing, PageBrushTool));
//     brush->ChangeOptions([](DrawingOptions& options) { options.BrushKind = BrushKind::Dodge; });
#pragma once

#include "Common/Base/Values.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/ZozuDez/Tools/Drawing/DrawingOptions.h"
#include "Common/ZozuDez/View/CEditViewTool.h"

#include <QTimer>

#include <functional>

namespace orv {

// Kinds of the family Drawing that aren't in the strip.
enum PageToolKind : int { PageBrushTool = 211, LinearMaskTool = 225, RadialMaskTool = 228 };

class CDrawingTool : public CEditViewTool {
    Q_OBJECT

public:
    ~CDrawingTool() override;

    [[nodiscard]] CEditMgr& Session() const { return m_session; }
    [[nodiscard]] EditToolId GetId() const { return m_id; }

    [[nodiscard]] const DrawingOptions& GetDrawingOptions() const { return m_options; }
    void ChangeOptions(const std::function<void(DrawingOptions&)>& change);
    [[nodiscard]] int GetMaxNibWidth() const { return m_maxNibWidth; }
    void SetNibWidth(int pixels);

    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse&) const override { return Qt::CrossCursor; }
    // Escape takes back what is being drawn.
    [[nodiscard]] bool TakesKey(const QKeyEvent& event) const override;
    bool OnKeyDown(const QKeyEvent& event) override;
    [[nodiscard]] virtual bool IsDrawing() const { return false; }
    void ReportNoMemory() const;
    [[nodiscard]] CDIBPtr GetSelectionMask() const; // empty: everywhere

Q_SIGNALS:
    void OptionsChanged();

protected:
    CDrawingTool(CEditMgr& session, EditToolId id, const DrawingOptions& defaults = {});

    virtual void OnOptionChanged() { }
    bool StepNib(const ToolMouse& mouse, int delta); // for the wheel: the width, with Shift the feathering
    [[nodiscard]] bool MayDraw() const;              // if not, the person is told, or asked

    // Greys in a grey document.
    [[nodiscard]] ColorRef GetForegroundColor() const;
    [[nodiscard]] ColorRef GetBackgroundColor() const;
    [[nodiscard]] QSize GetImageSize() const;

private:
    void FollowPictureSize();
    void SaveOptions();

    CEditMgr& m_session;
    const EditToolId m_id;
    DrawingOptions m_options;
    int m_maxNibWidth = 100;
    int m_wheel = 0; // what is left of the last turn
    QTimer m_saving;
};

} // namespace orv
