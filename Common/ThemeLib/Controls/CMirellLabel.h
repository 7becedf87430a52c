// CMirellLabel: one line of text that is shortened where room is short, and is then whole in its tip.
//
// A path loses its middle, so that both its beginning and the file's name stay.
#pragma once

#include <QBasicTimer>
#include <QLabel>

class CMirellLabel : public QLabel {
    Q_OBJECT

public:
    explicit CMirellLabel(
        const QString& text = {}, Qt::TextElideMode elide = Qt::ElideMiddle, QWidget* parent = nullptr);

    void SetFlashText(bool flashes); // on and off, twice a second
    [[nodiscard]] QString GetShownText() const;

    QSize minimumSizeHint() const override;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    Qt::TextElideMode m_elide;
    QBasicTimer m_flash;
    bool m_isDark = false; // between two flashes
};
