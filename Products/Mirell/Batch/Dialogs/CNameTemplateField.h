// CNameTemplateField: a field for the template of new names. Those of before are there to choose from, and a button
// inserts what a template knows.
#pragma once

#include <QWidget>

#include <functional>

class QComboBox;
class QToolButton;

class CNameTemplateField : public QWidget {
    Q_OBJECT

public:
    // `history`: the value of the settings that keeps the last templates. `digits`: of the highest number.
    CNameTemplateField(const QString& history, std::function<int()> digits);

    void Set(const QString& text);
    [[nodiscard]] QString Get() const;

Q_SIGNALS:
    void Edited(const QString& text); // by the person

private:
    void ShowInsertMenu();

    const std::function<int()> m_digits;
    QComboBox* m_list;
    QToolButton* m_insert;
};
