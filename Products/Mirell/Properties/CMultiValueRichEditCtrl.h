// CMultiValueRichEditCtrl: several values in one text, separated by commas or semicolons.
//
// Values that only some of the selected pictures have are slanted. Known values complete what is typed. Who comes here
// with the keyboard, or clicks behind the last value, can type the next one at once.
#pragma once

#include "Products/Mirell/Controls/CPropsTextEdit.h"

#include <QStringList>

class QCompleter;

class CMultiValueRichEditCtrl : public CPropsTextEdit {
    Q_OBJECT
public:
    explicit CMultiValueRichEditCtrl(QWidget* parent = nullptr);

    void SetValues(const QStringList& values, const QStringList& partial);
    // Of the same pictures. Who is typing keeps his place and his order, behind what comes from others.
    void RenewValues(const QStringList& values, const QStringList& partial);
    void ChangeValues(const QStringList& values, const QStringList& partial); // as if they had been typed
    [[nodiscard]] QStringList GetValues() const;                              // without repetitions
    [[nodiscard]] QStringList GetPartial() const;                             // without those that were typed for all
    void SetKnownValues(const QStringList& values);
    void BeginNextValue(); // the cursor stands where one more can be typed

    [[nodiscard]] static QStringList Split(const QString& text);
    [[nodiscard]] static bool CanHold(const QString& value) // else it would fall apart
    {
        return !value.contains(u',') && !value.contains(u';');
    }

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    class CHighlighter;

    void Complete(const QString& value);
    void ShowCompletions();
    [[nodiscard]] int StartOfValue() const; // where the value under the cursor begins

    QStringList m_partial;
    CHighlighter* m_highlighter;
    QCompleter* m_completer;
};
