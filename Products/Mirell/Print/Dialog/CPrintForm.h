// CPrintForm: rows of the print dialog. Each control is one line: it shows a value of the setup, and writes it there.
//
//     AddNumber(Str(…, "Columns"), {.least = 1, .greatest = 99}, [](PrintSetup& s) -> int& { return s.sheet.columns;
//     });
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Products/Mirell/Print/Dialog/CPrintSession.h"

class CMirellColorButton;
class CMirellSpinControlAndSlider;
class QCheckBox;
class QComboBox;

class CPrintForm : public CFormPage {
    Q_OBJECT

public:
    explicit CPrintForm(CPrintSession& session, int labelWidth = 104);

    template<class T>
    using Value = std::function<T&(PrintSetup&)>;
    using Condition = std::function<bool(const PrintSetup&)>;
    using Choices = std::vector<std::pair<int, QString>>;

    CMirellNumericEdit* AddNumber(
        const QString& label, const CMirellNumericEdit::Rules& rules, const Value<int>& value);
    CMirellNumericEdit* AddLength(const QString& label, const Value<double>& value); // as people here measure
    [[nodiscard]] double GetUnitFactor() const; // from stored lengths to those that people see
    QCheckBox* AddSwitch(const QString& text, const Value<bool>& value);
    QComboBox* AddList(const QString& label, const Choices& choices, const Value<int>& value);
    CMirellColorButton* AddColour(const QString& label, const Value<orv::ColorRef>& value);
    CMirellSpinControlAndSlider* AddSlider(const QString& label, int least, int greatest, const Value<int>& value);
    void AddWide(QWidget* widget);

    void EnableWhen(std::initializer_list<QWidget*> widgets, const Condition& condition);
    // `show` is called now, and whenever the setup has changed.
    void Follow(const std::function<void()>& show);

protected:
    CPrintSession& m_session;
};
