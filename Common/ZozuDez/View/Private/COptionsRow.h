// COptionsRow: the room for a tool's options. Where they don't fit, two arrows scroll them. Enter takes the keyboard
// back to the picture, so that a second one applies what is pending there.
#pragma once

#include <QPointer>
#include <QWidget>

class QToolButton;

namespace orv {

class COptionsRow final : public QWidget {
public:
    explicit COptionsRow(QWidget* picture);

    void SetOptions(QWidget* options); // the old ones are deleted

    [[nodiscard]] QSize sizeHint() const override { return {80, 32}; }

protected:
    void resizeEvent(QResizeEvent* /*event*/) override { Arrange(); }
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Arrange();

    QWidget* m_pWindow; // through which they are seen
    QToolButton *m_pBack, *m_pOn;
    QPointer<QWidget> m_pOptions, m_pPicture;
    int m_scroll = 0;
};

} // namespace orv
