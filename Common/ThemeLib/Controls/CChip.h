// CChip: one thing that narrows a list, with a cross that takes it away. CChipList: as many as there are, in lines.
#pragma once

#include <QToolButton>

// `clicked` means the cross: a click anywhere on it, Space or Delete.
class CChip : public QToolButton {
    Q_OBJECT

public:
    CChip(const QString& text, QWidget* parent);

    [[nodiscard]] QSize sizeHint() const override;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
};

class CChipList : public QWidget {
    Q_OBJECT

public:
    explicit CChipList(QWidget* last = nullptr); // stands behind the chips: a button that adds one

    struct Item {
        QString text, tip = {};
    };
    void SetItems(const std::vector<Item>& items);

    [[nodiscard]] int heightForWidth(int width) const override { return Arrange(width, false); }
    [[nodiscard]] QSize minimumSizeHint() const override;

Q_SIGNALS:
    void RemoveClicked(int index);

protected:
    void resizeEvent(QResizeEvent*) override { Arrange(width(), true); }

private:
    int Arrange(int width, bool moves) const; // answers the height

    std::vector<QWidget*> m_chips;
    QWidget* m_last;
};
