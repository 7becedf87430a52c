// FaceShift: where everything in a picture went that was cropped, scaled or straightened a little, judged by the faces
// that were found again in it.
#pragma once

#include "Common/Faces/FaceData.h"

#include <optional>

class FaceShift {
public:
    struct Found {
        ORVCore::CRectRelative before, now;
        [[nodiscard]] bool IsElsewhere() const; // by more than a search differs from the one before
    };
    // Nothing when they are where they were, or contradict each other: a turned picture has no such shift.
    [[nodiscard]] static std::optional<FaceShift> Judge(const std::vector<Found>& faces);

    // Nothing: it was cut off.
    [[nodiscard]] std::optional<ORVCore::CRectRelative> Move(const ORVCore::CRectRelative& box) const;

private:
    struct Edge {
        double before, now;
    };
    struct Axis {
        double scale, offset;
        [[nodiscard]] double At(double place) const { return place * scale + offset; }
    };
    static std::optional<Axis> Fit(const std::vector<Edge>& edges);

    Axis m_x{}, m_y{};
};
