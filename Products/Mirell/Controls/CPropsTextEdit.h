// CPropsTextEdit: a value that looks like text until somebody wants to change it. It is as high as its lines.
//
// Enter, Esc, Page Up and Page Down belong to the page around it; Shift+Enter begins a line where there may be several.
#pragma once

#include <QPlainTextEdit>

class CPropsTextEdit : public QPlainTextEdit {
    Q_OBJECT
public:
    explicit CPropsTextEdit(QWidget* parent = nullptr);

    [[nodiscard]] bool HasKeyboard() const { return window()->focusWidget() == this; } // or its window will
    void SetTextQuietly(const QString& text);                                          // without textChanged
    void SelectForReplacing(); // it stays so after one click: the mouse may have brought the keyboard
    void SetMultiLine(bool multiLine) { m_multiLine = multiLine; }
    void ShowField() { m_isField = true; } // it always looks like one
    // Who types one of these is told why it doesn't come. Pasted ones become "_".
    void SetRefused(const QString& letters, const QString& why);
    void SetMaxLength(int letters) { m_maxLength = letters; } // 0: no limit

    [[nodiscard]] QSize sizeHint() const override;
    [[nodiscard]] QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void insertFromMimeData(const QMimeData* source) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    bool event(QEvent* event) override;

private:
    void FitHeight();
    void TellWhereKeyboardIs(const QString& text);
    [[nodiscard]] int CountLines() const;

    bool m_multiLine = false, m_isField = false, m_staysSelected = false;
    QString m_refused, m_whyRefused;
    int m_maxLength = 0;
};
