// CFaceAlignment: places the landmarks of a face with a cascade of regression trees, where a model for it is installed.
//
// The trees of a stage compare pixels near the points found so far; each leaf moves all points a little. The file is
// little-endian and unpacked: counts have 8 bytes, all else 4.
#pragma once

#include "Common/Vision/IFaceNetworks.h"

#include <opencv2/core.hpp>

namespace orv {

class CFaceAlignment {
public:
    explicit CFaceAlignment(const std::string& path); // throws when it isn't a usable model

    [[nodiscard]] std::vector<FacePoint> Fit(const cv::Mat& face) const; // a square picture
    [[nodiscard]] const std::vector<FacePoint>& GetMeanShape() const { return m_meanShape; }

private:
    using Shape = std::vector<FacePoint>;
    using Levels = std::array<cv::Mat, 3>; // the face in grey, in three sizes

    struct Place {
        int landmark = 0;
        FacePoint offset;
    };
    struct Split {
        int threshold = 0;
        int level = 0;
        Place a, b;
    };
    struct Tree {
        int depth = 0;             // with the leaves
        std::vector<Split> splits; // breadth first
    };
    struct Stage {
        std::vector<Tree> trees;
        std::vector<Shape> leaves; // those of each tree behind one another
    };
    class CReader;

    [[nodiscard]] static int GetPixel(const Levels& levels, int level, const Place& place, const Shape& shape);
    [[nodiscard]] static size_t FindLeaf(const Tree& tree, const Levels& levels, const Shape& shape);
    void Check() const;

    size_t m_leavesPerTree = 0;
    Shape m_meanShape;
    std::array<cv::Size, 3> m_levelSizes;
    std::vector<Stage> m_stages;
};

} // namespace orv
