#include "Common/Vision/Module/Faces/TurnedFaces.h"

#include <opencv2/imgproc.hpp>

#include <algorithm>

namespace orv {

namespace {

cv::Matx23d Invert(const cv::Matx23d& way)
{
    cv::Matx23d back;
    cv::invertAffineTransform(way, back);
    return back;
}

cv::Point2f Go(const cv::Matx23d& way, cv::Point2f from)
{
    const auto to = way * cv::Vec3d(from.x, from.y, 1);
    return {static_cast<float>(to[0]), static_cast<float>(to[1])};
}

} // namespace

TurnedPicture::TurnedPicture(const cv::Mat& picture, int degrees)
    : pixels(picture)
    , back(1, 0, 0, 0, 1, 0)
{
    if (degrees % 360 == 0)
        return;
    const cv::Point2f middle(static_cast<float>(picture.cols) / 2, static_cast<float>(picture.rows) / 2);
    const cv::Size size = cv::RotatedRect(middle, picture.size(), static_cast<float>(degrees)).boundingRect2f().size();
    cv::Matx23d way(cv::getRotationMatrix2D(middle, -degrees, 1));
    way(0, 2) += size.width / 2.0 - middle.x;
    way(1, 2) += size.height / 2.0 - middle.y;
    pixels = cv::Mat();
    cv::warpAffine(picture, pixels, way, size);
    back = Invert(way);
}

FaceQuad::FaceQuad(const FaceBox& box, const TurnedPicture& picture, int degrees)
    : side(std::max(box.rect.width, box.rect.height))
    , confidence(box.confidence)
    , degrees(degrees)
{
    const cv::Point2f least = box.rect.tl(), most = box.rect.br();
    corners = {Go(picture.back, least), Go(picture.back, {most.x, least.y}), Go(picture.back, most),
        Go(picture.back, {least.x, most.y})};
}

void SuppressOverlappingQuads(std::vector<FaceQuad>& quads, float limit)
{
    std::ranges::stable_sort(quads, std::ranges::greater(), &FaceQuad::confidence);
    std::vector<FaceQuad> kept;
    for (const FaceQuad& quad : quads) {
        const auto covers = [&](const FaceQuad& stronger) {
            std::vector<cv::Point2f> common;
            const float area = cv::intersectConvexConvex(stronger.corners, quad.corners, common);
            return area > limit * std::min(cv::contourArea(stronger.corners), cv::contourArea(quad.corners));
        };
        if (std::ranges::none_of(kept, covers))
            kept.push_back(quad);
    }
    quads = std::move(kept);
}

UprightFace::UprightFace(const cv::Mat& square, int degrees, double enlarged)
    : pixels(square)
    , back(1, 0, 0, 0, 1, 0)
{
    if (degrees % 360 == 0)
        return;
    const auto half = static_cast<float>(square.cols) / 2;
    const cv::Matx23d way(cv::getRotationMatrix2D({half, half}, -degrees, enlarged));
    pixels = cv::Mat();
    cv::warpAffine(square, pixels, way, square.size());
    back = Invert(way);
}

void UprightFace::TurnBack(std::vector<FacePoint>& shape) const
{
    const auto side = static_cast<float>(pixels.cols);
    for (FacePoint& point : shape) {
        const cv::Point2f its = Go(back, {point.x * side, point.y * side});
        point = {its.x / side, its.y / side};
    }
}

} // namespace orv
