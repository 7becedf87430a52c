// Faces that were found in a picture that had been turned, brought back into the picture as it is.
#pragma once

#include "Common/Vision/IFaceNetworks.h"
#include "Common/Vision/Module/Faces/CFaceDetector.h"

#include <array>

namespace orv {

struct TurnedPicture {
    TurnedPicture(const cv::Mat& picture, int degrees); // clockwise, on a canvas that holds all of it

    cv::Mat pixels;
    cv::Matx23d back; // from here into the picture
};

struct FaceQuad {
    FaceQuad(const FaceBox& box, const TurnedPicture& picture, int degrees);

    std::array<cv::Point2f, 4> corners; // in the picture
    float side;                         // the longer one of the box
    float confidence;
    int degrees;
};

// The surest of each group that overlap by more than this part of one of them, whatever their angles; the surest first.
void SuppressOverlappingQuads(std::vector<FaceQuad>& quads, float limit);

// The square around a turned face, with the face upright and as large as the square; and its landmarks back.
struct UprightFace {
    UprightFace(const cv::Mat& square, int degrees, double enlarged);
    void TurnBack(std::vector<FacePoint>& shape) const;

    cv::Mat pixels;
    cv::Matx23d back;
};

} // namespace orv
