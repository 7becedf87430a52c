// CMirellMultiToggleButton: a bar of equally wide segments of which one is chosen, such as two views of the same thing.
//
// Tab reaches the chosen segment, the arrow keys choose another.
#pragma once

#include <QWidget>

class QRadioButton;

struct MultiToggleSegment {
    QString text = {};
    QString icon = {}; // by name
    QString tip = {};  // names a segment without a text
};

class CMirellMultiToggleButton : public QWidget {
    Q_OBJECT

public:
    explicit CMirellMultiToggleButton(const QList<MultiToggleSegment>& segments, QWidget* parent = nullptr);

    void SetCheckedIndex(int index); // announces nothing: only what the user does is news
    [[nodiscard]] int GetCheckedIndex() const;

    QSize sizeHint() const override;

Q_SIGNALS:
    void Selected(int index);
    void Clicked(int index); // afterwards; also the one that was chosen already

private:
    QList<QRadioButton*> m_segments;
};
