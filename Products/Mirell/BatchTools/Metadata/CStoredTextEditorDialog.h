// CStoredTextEditorDialog: the texts that a person keeps for one field.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

class QLineEdit;
class QListWidget;
class QPushButton;

class CStoredTextEditorDialog : public CMirellDialog {
    Q_OBJECT

public:
    CStoredTextEditorDialog(QWidget* owner, const QStringList& texts, int mostTexts);
    [[nodiscard]] QStringList GetTexts() const;

private:
    void Add();
    void Remove();
    void UpdateButtons();

    const int m_mostTexts;
    QLineEdit* m_new;
    QListWidget* m_list;
    QPushButton *m_add, *m_remove;
};
