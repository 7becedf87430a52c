// CEmailEditCtrl: recipients, each as a chip that goes as a whole, and a field for the next one.
//
// Enter, a semicolon, a comma or leaving the field takes what was typed; Backspace in the empty field takes the last
// recipient back into it.
#pragma once

#include "Products/Mirell/Online/Share/Recipients.h"

#include <QWidget>

class CChipList;
class QLineEdit;
class QScrollArea;

class CEmailEditCtrl : public QWidget {
    Q_OBJECT

public:
    CEmailEditCtrl();

    void Add(const std::vector<Recipient>& recipients);   // those that aren't there yet
    [[nodiscard]] std::vector<Recipient> GetRecipients(); // also what was typed last
    void Edit(const Recipient& recipient);                // back into the field, for the person to mend

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void TakeTyped();
    void Show();
    void FitHeight();

    std::vector<Recipient> m_recipients;
    QLineEdit* m_field;
    CChipList* m_chips;
    QScrollArea* m_lines;
};
