// CAngleCtrlWrapper: a direction in whole degrees, as a dial to turn and a number to type.
#pragma once

#include <QWidget>

class AngleControl;
class CMirellIntegerEdit;

class CAngleCtrlWrapper : public QWidget {
    Q_OBJECT

public:
    enum class Sense { CounterClockwise, Clockwise }; // in which the number grows; 0 points to the right
    explicit CAngleCtrlWrapper(const QString& name, Sense sense = Sense::CounterClockwise, QWidget* parent = nullptr);

    void SetAngle(int degrees);         // without news; any angle will do
    [[nodiscard]] int GetAngle() const; // 0 to 359

Q_SIGNALS:
    void AngleChanged(int degrees);
    void EditEnded();

private:
    AngleControl* m_dial;
    CMirellIntegerEdit* m_number;
};
