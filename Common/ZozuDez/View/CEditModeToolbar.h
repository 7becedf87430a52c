// CEditModeToolbar: the options of one tool, in a row, for the bar above the picture.
//
//     QWidget* CFillTool::CreateOptionBar()
//     {
//         auto* bar = new CEditModeToolbar;
//         bar->Add(Str(…, "Tolerance"), slider);
//         return bar;
//     }
//
// In a narrow window the row can be scrolled.
#pragma once

#include <QWidget>

class QHBoxLayout;

namespace orv {

class CEditModeToolbar : public QWidget {
    Q_OBJECT

public:
    explicit CEditModeToolbar(QWidget* parent = nullptr);

    // From left to right. The answer is the control with its caption, to hide or disable both.
    QWidget* Add(const QString& caption, QWidget* control);
    void Add(QWidget* control);
    void AddButtons(std::initializer_list<QWidget*> buttons); // that belong together, without gaps
    void AddSeparator();
    void AddAtRight(QWidget* control);

private:
    QHBoxLayout *m_pLeft, *m_pRight;
};

} // namespace orv
