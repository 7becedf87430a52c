// CAdvancedColorPickerDialog: asks for one colour: from swatches, by its values, from the screen, or one of sixteen
// that the person keeps. Those and the last page are remembered. Ctrl+C copies the colour as text.
//
//     if (const auto color = CAdvancedColorPickerDialog::Pick(this, m_color)) …
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Color/CAdvancedColorPickerCtrl.h"

class QTabWidget;

class CAdvancedColorPickerDialog : public CMirellDialog {
    Q_OBJECT

public:
    CAdvancedColorPickerDialog(QWidget* owner, const QColor& initial, const QString& title = {});

    // Nothing when it was cancelled.
    static std::optional<QColor> Pick(QWidget* owner, const QColor& initial, const QString& title = {});

    void SetCurrentColor(const QColor& color);
    [[nodiscard]] QColor GetCurrentColor() const { return m_color; }

    void done(int result) override;

Q_SIGNALS:
    void CurrentColorChanged(const QColor& color); // every part of the dialog follows it; so may a preview

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void SetCurrentHsv(const Hsv& hsv);
    QWidget* MakeSwatchPage();
    QWidget* MakeValuePage();
    QLayout* MakeFields(std::initializer_list<CAdvancedColorPickerCtrl*> pickers);
    QLayout* MakePreview();
    QLayout* MakeCustomColors();

    Hsv m_hsv;
    QColor m_color; // exactly as it was given, where m_hsv would round
    QTabWidget* m_pages;
};
