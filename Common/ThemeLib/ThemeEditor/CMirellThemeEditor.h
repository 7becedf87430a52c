// CMirellThemeEditor: every colour of every theme, to be changed one by one, or a whole family of similar ones at once.
//
// The windows show what was changed when "Update theme" is pressed; Cancel brings the old colours back. What is saved
// lies beside the themes that the person wrote, and changes only what was chosen here.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/CMirellTheme.h"

class CMirellColorButton;
class CMirellNumericEdit;
class QTreeWidget;
class QTreeWidgetItem;

class CMirellThemeEditor : public CMirellDialog {
    Q_OBJECT
public:
    explicit CMirellThemeEditor(QWidget* owner);

    void done(int result) override;

    // How far a colour may be from the one that is shifted, as shares of 1: hue, saturation, lightness.
    using Tolerance = std::array<double, 3>;
    // Where a similar colour goes when one is replaced by another. Nothing when it isn't similar.
    [[nodiscard]] static std::optional<QColor> Shift(
        const QColor& color, const QColor& base, const QColor& target, const Tolerance& tolerance);

private:
    struct Row { // one colour
        std::shared_ptr<CMirellTheme> theme;
        std::shared_ptr<Theme::Renderable> element;
        std::string key;
        QTreeWidgetItem* item;
        QColor before; // invalid: the theme's own
        QColor chosen = before;
    };

    QLayout* MakeSelectedRow();
    QLayout* MakeShiftRow();
    void AddElement(QTreeWidgetItem* parent, const std::shared_ptr<CMirellTheme>& theme,
        const std::shared_ptr<Theme::Renderable>& element);
    void Show(const Row& row);
    [[nodiscard]] Row* Selected();
    void Choose(Row& row, const QColor& color);
    void OnSelected();
    void ToggleAll();
    void Reset();
    void ShiftSimilar();
    void UpdateThemes(); // gives them what is chosen, and paints all windows
    bool Save();

    std::vector<Row> m_rows;
    bool m_isUpToDate = true; // the themes have what is chosen
    QTreeWidget* m_tree;
    QPushButton *m_expand, *m_automatic;
    CMirellColorButton *m_color, *m_base, *m_target;
    std::array<CMirellNumericEdit*, 3> m_tolerance;
};
