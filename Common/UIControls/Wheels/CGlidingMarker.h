// CGlidingMarker: where a control marks the colour under the pointer. It glides to a new place, and goes at once.
#pragma once

#include <QVariantAnimation>

#include <optional>

class QWidget;

class CGlidingMarker {
public:
    enum class Way { Straight, Round }; // round: 0 and 1 are the same place
    CGlidingMarker(QWidget* control, Way way);

    void MoveTo(std::optional<double> place);
    [[nodiscard]] std::optional<double> Place() const { return m_place; }

private:
    QWidget* m_control;
    Way m_way;
    std::optional<double> m_place;
    QVariantAnimation m_glide;
};
