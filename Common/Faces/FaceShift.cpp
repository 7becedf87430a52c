#include "Common/Faces/FaceShift.h"

#include <algorithm>
#include <cmath>

bool FaceShift::Found::IsElsewhere() const
{
    constexpr double Same = 0.8; // of both together
    const double width = std::min(before.x + before.width, now.x + now.width) - std::max(before.x, now.x);
    const double height = std::min(before.y + before.height, now.y + now.height) - std::max(before.y, now.y);
    const double shared = std::max(width, 0.0) * std::max(height, 0.0);
    return shared < Same * (before.width * before.height + now.width * now.height - shared);
}

// By least squares over both edges of all faces.
std::optional<FaceShift::Axis> FaceShift::Fit(const std::vector<Edge>& edges)
{
    double before = 0, now = 0, spread = 0, common = 0;
    for (const Edge& edge : edges) {
        before += edge.before / static_cast<double>(edges.size());
        now += edge.now / static_cast<double>(edges.size());
    }
    for (const Edge& edge : edges) {
        spread += (edge.before - before) * (edge.before - before);
        common += (edge.before - before) * (edge.now - now);
    }
    if (spread <= 0 || common <= 0)
        return {};
    const Axis axis{common / spread, now - before * common / spread};
    for (size_t i = 0; i + 1 < edges.size(); i += 2)
        if (std::abs(axis.At(edges[i].before) - edges[i].now) > std::abs(edges[i + 1].now - edges[i].now) / 2)
            return {};
    return axis;
}

std::optional<FaceShift> FaceShift::Judge(const std::vector<Found>& faces)
{
    if (std::ranges::none_of(faces, &Found::IsElsewhere))
        return {};
    std::vector<Edge> across, up;
    for (const auto& [before, now] : faces) {
        across.insert(across.end(), {{before.x, now.x}, {before.x + before.width, now.x + now.width}});
        up.insert(up.end(), {{before.y, now.y}, {before.y + before.height, now.y + now.height}});
    }
    const auto x = Fit(across), y = Fit(up);
    if (!x || !y)
        return {};
    FaceShift shift;
    shift.m_x = *x;
    shift.m_y = *y;
    return shift;
}

std::optional<ORVCore::CRectRelative> FaceShift::Move(const ORVCore::CRectRelative& box) const
{
    ORVCore::CRectRelative moved = box;
    moved.x = m_x.At(box.x);
    moved.width = box.width * m_x.scale;
    moved.y = m_y.At(box.y);
    moved.height = box.height * m_y.scale;
    const double middle = moved.x + moved.width / 2, height = moved.y + moved.height / 2;
    if (middle <= 0 || middle >= 1 || height <= 0 || height >= 1)
        return {};
    return moved;
}
