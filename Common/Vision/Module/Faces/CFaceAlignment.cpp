#include "Common/Vision/Module/Faces/CFaceAlignment.h"

#include "Common/Base/CByteReader.h"

#include <opencv2/imgproc.hpp>

#include <algorithm>
#include <bit>
#include <fstream>

namespace orv {

class CFaceAlignment::CReader {
public:
    explicit CReader(const std::string& path)
    {
        std::ifstream file(path, std::ios::binary);
        const std::string content{std::istreambuf_iterator<char>(file), {}};
        const auto bytes = std::as_bytes(std::span(content));
        m_bytes.assign(bytes.begin(), bytes.end());
    }

    int Integer() { return static_cast<int>(Number()); }
    float Real() { return std::bit_cast<float>(Number()); }
    void Skip(int numbers)
    {
        while (numbers-- > 0)
            Number();
    }
    size_t Count(size_t bytesEach) // never more than the file can hold
    {
        const uint64_t count = Number() | static_cast<uint64_t>(Number()) << 32;
        if (count > m_reader.Remaining() / bytesEach)
            throw std::runtime_error("the alignment model is cut off");
        return static_cast<size_t>(count);
    }
    std::vector<std::vector<float>> Matrix()
    {
        const int rows = Integer(), columns = Integer();
        const size_t count = Count(sizeof(float));
        if (rows <= 0 || columns <= 0) {
            Skip(static_cast<int>(count));
            return {};
        }
        if (static_cast<uint64_t>(rows) * static_cast<uint64_t>(columns) != count)
            throw std::runtime_error("a table of the alignment model has another size");
        std::vector matrix(static_cast<size_t>(rows), std::vector<float>(static_cast<size_t>(columns)));
        for (auto& row : matrix)
            std::ranges::generate(row, [this] { return Real(); });
        return matrix;
    }

private:
    uint32_t Number()
    {
        const auto number = m_reader.ReadUInt32();
        if (!number)
            throw std::runtime_error("the alignment model is cut off");
        return *number;
    }

    std::vector<std::byte> m_bytes;
    CByteReader m_reader{m_bytes};
};

CFaceAlignment::CFaceAlignment(const std::string& path)
{
    CReader reader(path);
    reader.Skip(4);
    m_leavesPerTree = static_cast<size_t>(std::max(0, reader.Integer()));
    if (const auto mean = reader.Matrix(); mean.size() == 2)
        for (size_t i = 0; i < mean[0].size(); ++i)
            m_meanShape.push_back({mean[0][i], mean[1][i]});
    reader.Skip(1);
    for (cv::Size& size : m_levelSizes) {
        size.width = reader.Integer();
        size.height = reader.Integer();
    }
    constexpr size_t LeastStage = 28, LeastTree = 20, SplitSize = 36;
    m_stages.resize(reader.Count(LeastStage));
    for (Stage& stage : m_stages) {
        stage.trees.resize(reader.Count(LeastTree));
        for (Tree& tree : stage.trees) {
            reader.Skip(1);
            tree.depth = reader.Integer();
            reader.Skip(1);
            tree.splits.resize(reader.Count(SplitSize));
            for (Split& split : tree.splits) {
                split.threshold = reader.Integer();
                reader.Skip(1);
                split.level = reader.Integer();
                split.a.landmark = reader.Integer();
                split.b.landmark = reader.Integer();
                for (Place* const place : {&split.a, &split.b}) {
                    place->offset.x = reader.Real();
                    place->offset.y = reader.Real();
                }
            }
        }
        for (const std::vector<float>& row : reader.Matrix()) {
            Shape& leaf = stage.leaves.emplace_back();
            for (size_t i = 0; i + 1 < row.size(); i += 2)
                leaf.push_back({row[i], row[i + 1]});
        }
        reader.Skip(3);
    }
    Check();
}

// Fitting trusts all of this.
void CFaceAlignment::Check() const
{
    const auto isLandmark
        = [&](const Place& place) { return place.landmark >= 0 && size_t(place.landmark) < m_meanShape.size(); };
    const auto isSplitGood = [&](const Split& split) {
        return split.level >= 0 && split.level < 3 && isLandmark(split.a) && isLandmark(split.b);
    };
    constexpr int Deepest = 24;
    const auto isTreeGood = [&](const Tree& tree) {
        return tree.depth >= 1 && tree.depth <= Deepest && size_t(1) << (tree.depth - 1) <= m_leavesPerTree
            && tree.splits.size() + 1 >= size_t(1) << (tree.depth - 1) && std::ranges::all_of(tree.splits, isSplitGood);
    };
    const auto isStageGood = [&](const Stage& stage) {
        return stage.leaves.empty()
            || (stage.leaves.size() >= stage.trees.size() * m_leavesPerTree
                && std::ranges::all_of(stage.trees, isTreeGood)
                && std::ranges::all_of(
                    stage.leaves, [&](const Shape& leaf) { return leaf.size() == m_meanShape.size(); }));
    };
    constexpr int Largest = 4096;
    if (m_meanShape.size() < 2 || !std::ranges::all_of(m_stages, isStageGood)
        || !std::ranges::all_of(m_levelSizes, [](cv::Size size) {
               return size.width > 0 && size.height > 0 && size.width <= Largest && size.height <= Largest;
           }))
        throw std::runtime_error("the alignment model doesn't fit together");
}

int CFaceAlignment::GetPixel(const Levels& levels, int level, const Place& place, const Shape& shape)
{
    const cv::Mat& picture = levels[static_cast<size_t>(level)];
    const FacePoint& point = shape[static_cast<size_t>(place.landmark)];
    const auto cell = [](float part, int size) {
        const float at = part * static_cast<float>(size);
        return at > 0 ? static_cast<int>(std::min(at, static_cast<float>(size - 1))) : 0; // also what is no number
    };
    return picture.at<uint8_t>(
        cell(point.y + place.offset.y, picture.rows), cell(point.x + place.offset.x, picture.cols));
}

size_t CFaceAlignment::FindLeaf(const Tree& tree, const Levels& levels, const Shape& shape)
{
    size_t node = 0;
    for (int depth = 1; depth < tree.depth; ++depth) {
        const Split& split = tree.splits[node];
        const int difference
            = GetPixel(levels, split.level, split.a, shape) - GetPixel(levels, split.level, split.b, shape);
        node = 2 * node + (difference >= split.threshold ? 2 : 1);
    }
    return node + 1 - (size_t(1) << (tree.depth - 1));
}

auto CFaceAlignment::Fit(const cv::Mat& face) const -> Shape
{
    Levels levels;
    cv::Mat grey;
    cv::cvtColor(face, grey, cv::COLOR_RGB2GRAY); // as the cascade was trained, though blue comes first
    cv::resize(grey, levels[0], m_levelSizes[0]);
    cv::resize(levels[0], levels[1], m_levelSizes[1]);
    cv::resize(levels[0], levels[2], m_levelSizes[2]);

    Shape shape = m_meanShape;
    for (const Stage& stage : m_stages) {
        if (stage.leaves.empty())
            break;
        Shape moved = shape;
        for (size_t tree = 0; tree < stage.trees.size(); ++tree) {
            const Shape& leaf = stage.leaves[tree * m_leavesPerTree + FindLeaf(stage.trees[tree], levels, shape)];
            for (size_t i = 0; i < moved.size(); ++i) {
                moved[i].x += leaf[i].x;
                moved[i].y += leaf[i].y;
            }
        }
        shape = std::move(moved);
    }
    return shape;
}

} // namespace orv
