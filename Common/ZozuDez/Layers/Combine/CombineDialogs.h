// The questions before layers are combined.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ZozuDez/Layers/Combine/LayerFusion.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"

class QComboBox;
class QRadioButton;

namespace orv {

class CHDRLook;

// By focus, or as HDR.
class AutoBlendDlg : public CMirellDialog {
public:
    explicit AutoBlendDlg(QWidget* owner);
    [[nodiscard]] LayerBlending GetResult() const;

private:
    QRadioButton* m_byFocus;
};

// Which layers, whether they are aligned first, and whether they stay. A choice of fewer than two is refused.
class CStackDialog : public CMirellDialog {
public:
    [[nodiscard]] bool TakesAllLayers() const;
    [[nodiscard]] bool Aligns() const;
    [[nodiscard]] bool KeepsSources() const;

protected:
    CStackDialog(QWidget* owner, const DocumentState& document, const QString& title, const QString& action,
        const QString& tooFew);

    [[nodiscard]] const LayerFusion::Images& GetChosenImages() const { return m_images[TakesAllLayers() ? 0 : 1]; }
    virtual void OnChoiceChanged() { }

    CFormPage* const m_form;

private:
    std::array<LayerFusion::Images, 2> m_images; // all that can take part, and the selected of them; the topmost first
    QComboBox* m_layers;
    QCheckBox *m_aligns, *m_keeps;
};

class FocusStackDlg : public CStackDialog {
public:
    FocusStackDlg(QWidget* owner, const DocumentState& document);
};

// With a tone style, and a small picture of the result.
class HDREditDialog : public CStackDialog {
public:
    HDREditDialog(QWidget* owner, const DocumentState& document, LayerFusion fusion);

    [[nodiscard]] std::optional<LayerFusion::ToneStyle> GetStyle() const;

private:
    void OnChoiceChanged() override;

    CHDRLook* m_look;
};

} // namespace orv
