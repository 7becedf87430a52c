// RatingLine: the stars of a picture and the dot of its colour label, at one end of a line of text.
//
// Under the pointer all that can be clicked there shows itself: five stars, and a ring for a label.
#pragma once

#include "Products/Mirell/FileList/IThumbnailInterface.h"

#include <optional>

class QPainter;

// What lies under the pointer in a cell.
struct MarkHit {
    OverlayKind mark;
    int star = 0; // of the rating, 1 to 5
    bool operator==(const MarkHit&) const = default;
};

class RatingLine {
public:
    // At the right end it shares the line with a name, and leaves that its room.
    RatingLine(const QRect& line, Qt::Edge end, const ThumbnailFacts& facts)
        : m_line(line)
        , m_end(end)
        , m_facts(facts)
    {
    }

    [[nodiscard]] std::optional<MarkHit> HitTest(QPoint point) const;
    [[nodiscard]] int GetWidth(const std::optional<MarkHit>& hit = {}) const; // with a gap after it
    void Draw(QPainter& painter, const std::optional<MarkHit>& hit = {}) const;

private:
    [[nodiscard]] bool TakesStars() const { return m_facts.rating > 0 || m_facts.hints.Has(OverlayKind::Rating); }
    [[nodiscard]] bool TakesLabel() const { return m_facts.label.isValid() || m_facts.hints.Has(OverlayKind::Label); }
    [[nodiscard]] bool IsBrief() const;              // a digit and one star
    [[nodiscard]] int CountPlaces(bool isHot) const; // each as wide as a star
    [[nodiscard]] QRect Part(int fromEnd, int width) const;
    [[nodiscard]] QRect DotRect(int places) const;

    const QRect m_line;
    const Qt::Edge m_end;
    const ThumbnailFacts& m_facts;
};
