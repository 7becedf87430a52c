// CFaceDetector: the network that finds faces, and where it looks.
#pragma once

#include "Common/Vision/IFaceNetworks.h"
#include "Common/Vision/Module/Faces/CNetwork.h"

namespace orv {

struct FaceBox {
    cv::Rect2f rect; // in pixels
    float confidence = 0;
};

class CFaceDetector {
public:
    explicit CFaceDetector(const std::string& modelFolder); // throws

    // Of a picture that begins with its top row and is at most SearchedSize long. The surest first.
    [[nodiscard]] std::vector<FaceBox> Find(const cv::Mat& picture, const std::function<void()>& check);

    static constexpr int SearchedSize = 1536;
    static constexpr float MostOverlap = 0.3F; // of two faces

private:
    // All boxes that are sure enough, in pixels of the region, which takes this part of the network's input.
    [[nodiscard]] std::vector<FaceBox> LookAt(const cv::Mat& region, float part, float atLeast);

    CNetwork m_network;
    std::vector<cv::Rect2f> m_anchors; // x and y are their middles
};

// The strongest of each group of boxes that overlap by more than this part of one of them.
void SuppressOverlappingBoxes(std::vector<FaceBox>& boxes, float limit);

} // namespace orv
