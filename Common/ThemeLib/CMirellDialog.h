// CMirellDialog: base of the program's dialogs - content above, one band of buttons below.
//
// The action stands at the right end and says what it does ("Rename"); nothing happens before it. Escape cancels.
#pragma once

#include <QDialog>

class QCheckBox;
class QVBoxLayout;

class CMirellDialog : public QDialog {
    Q_OBJECT
public:
    // As high as its content needs.
    CMirellDialog(QWidget* owner, const QString& title, int width);

    [[nodiscard]] QVBoxLayout* Body() const { return m_body; }
    // From left to right; a null pointer is a stretch. Without buttons the band is left out.
    void SetButtons(std::initializer_list<QWidget*> buttons);
    // The usual end: Cancel and the action. Answers the action's button.
    QPushButton* SetAction(const QString& action);

protected:
    void showEvent(QShowEvent* event) override;
    // Where the keyboard begins: Enter means the dialog's action then, and not a button that happens to stand first.
    // Null without one.
    [[nodiscard]] QWidget* FindFirstField(const QWidget& content) const;

private:
    void FitOnScreen();

    QVBoxLayout* m_all;
    QVBoxLayout* m_body;
};

// Rows of label and field. All labels share one column, so that the fields of a page stand in one line.
class CFormPage : public QWidget {
    Q_OBJECT
public:
    explicit CFormPage(int labelWidth = 130, QWidget* parent = nullptr);

    void AddHeading(const QString& text);
    void AddRow(const QString& label, QWidget* field, int width = 0); // 0 takes the whole line
    QCheckBox* AddCheck(const QString& text, bool isOn = false);      // in the column of the fields
    void AddNote(const QString& text);

private:
    int m_labelWidth;
    QVBoxLayout* m_rows;
};
