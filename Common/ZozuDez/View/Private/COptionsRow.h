// COptionsRow: the room for a tool's options. Where they don't fit, two arrows scroll them.
#pragma once

#include <QPointer>
#include <QWidget>

class QToolButton;

namespace orv {

class COptionsRow final : public QWidget {
public:
    COptionsRow();

    void SetOptions(QWidget* options); // the old ones are deleted

    [[nodiscard]] QSize sizeHint() const override { return {80, 32}; }

protected:
    void resizeEvent(QResizeEvent* /*event*/) override { Arrange(); }
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Arrange();

    QWidget* m_pWindow; // through which they are seen
    QToolButton *m_pBack, *m_pOn;
    QPointer<QWidget> m_pOptions;
    int m_scroll = 0;
};

} // namespace orv
