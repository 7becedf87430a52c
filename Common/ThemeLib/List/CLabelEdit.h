// CLabelEdit: the name field that is laid over an item's name to change it in place.
//
// It grows with the text and keeps the editing keys to itself, so that no shortcut of the window takes them. The list
// that opened it reads the text when EditEnded comes, and deletes it.
#pragma once

#include "Common/ThemeLib/CMirellEdit.h"

class CLabelEdit : public CMirellAlphanumericEdit {
    Q_OBJECT

public:
    CLabelEdit(int row, const QRect& label, QWidget* parent);

    // Selects a file's name up to its extension, or everything.
    enum class Select { All, Name };
    void SetText(const QString& text, Select select);
    void Offer(const QStringList& completions); // while one types

    // Shift+Enter begins another line of the text; the field shows where. What people wrote is GetText then.
    void TakeLines() { m_takesLines = true; }
    [[nodiscard]] QString GetText() const;

    void MoveTo(int row, const QRect& label); // the item has another place
    [[nodiscard]] int Row() const { return m_row; }
    [[nodiscard]] bool IsUnchanged() const { return text() == m_original; }

protected:
    bool event(QEvent* event) override;

private:
    void AutoSize();

    int m_row;
    QRect m_label;
    QString m_original;
    bool m_takesLines = false;
};
