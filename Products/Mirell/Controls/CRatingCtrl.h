// CRatingCtrl: five stars and five colour labels. A click sets them, a click on the one that is set takes it away.
//
// Keys: the digits and Left and Right rate, Up and Down change the label.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"

class CRatingCtrl : public CThemedControl {
    Q_OBJECT
public:
    static constexpr int Mixed = -1; // several pictures that differ

    explicit CRatingCtrl(QWidget* parent = nullptr);

    void SetRating(int rating); // 0 to 5, Mixed
    void SetLabel(int label);   // likewise
    [[nodiscard]] QString GetValueText() const override;
    [[nodiscard]] QSize sizeHint() const override;

Q_SIGNALS: // by a person
    void RatingChanged(int rating);
    void LabelChanged(int label);

protected:
    void PaintControl(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Rate(int rating);
    void Label(int label);

    int m_rating = 0, m_label = 0;
    int m_hoveredStar = 0; // 0: none
};
