// The road from a picture to its faces: find them, place their landmarks, describe them.
#include "Common/Vision/Module/Faces/FaceNetworks.h"

#include "Common/Vision/Module/Faces/CFaceAlignment.h"
#include "Common/Vision/Module/Faces/CFaceDetector.h"
#include "Common/Vision/Module/Faces/CModelWeights.h"
#include "Common/Vision/Module/Faces/TurnedFaces.h"
#include "Common/Vision/Module/Steps.h"

#include <opencv2/imgproc.hpp>

#include <complex>
#include <filesystem>
#include <numeric>
#include <optional>

namespace orv {

namespace {

using Shape = std::vector<FacePoint>;

const cv::Scalar MeanColour(104.298, 117.001, 122.782); // blue, green, red

cv::Mat ToMat(const VisionImage& image)
{
    if (image.channels != 3 || image.isDeep || image.width <= 0 || image.height <= 0)
        throw std::runtime_error("faces are found in pictures of 24 bits");
    return {image.height, image.width, CV_8UC3, image.rows, image.stride};
}

// Part of a picture that begins with its bottom row, upright. What lies beyond is black.
cv::Mat CutSquare(const cv::Mat& picture, int x, int y, int side)
{
    const cv::Rect square(x, picture.rows - y - side, side, side);
    const cv::Rect inside = square & cv::Rect(0, 0, picture.cols, picture.rows);
    cv::Mat cut = cv::Mat::zeros(side, side, CV_8UC3);
    if (!inside.empty())
        picture(inside).copyTo(cut(inside - square.tl()));
    cv::flip(cut, cut, 0);
    return cut;
}

// The last layer of both networks: the mean of each channel, and a matrix: in, out.
std::vector<float> Conclude(const cv::Mat& features, const cv::Mat& weights, const cv::Mat& bias = {})
{
    const int inputs = weights.size[0], outputs = weights.size[1];
    const int area = features.size[2] * features.size[3];
    if (features.size[1] != inputs)
        throw std::runtime_error("the model's last layer has another size");
    std::vector<float> result(static_cast<size_t>(outputs));
    if (!bias.empty())
        std::copy_n(bias.ptr<float>(), outputs, result.begin());
    for (int i = 0; i < inputs; ++i) {
        const float* const channel = features.ptr<float>(0, i);
        const float mean = std::accumulate(channel, channel + area, 0.0F) / static_cast<float>(area);
        const float* const row = weights.ptr<float>(i);
        for (int j = 0; j < outputs; ++j)
            result[static_cast<size_t>(j)] += mean * row[j];
    }
    return result;
}

class CLandmarks {
public:
    explicit CLandmarks(const std::string& folder)
        : m_model(folder, "face_landmark_68_model")
    {
        const auto separable = [&](CNetwork::Layer from, const std::string& name, int stride) {
            const auto each
                = m_network.Convolve(from, m_model.GetDepthwise(name + "/depthwise_filter"), {}, {.stride = stride});
            return m_network.Convolve(
                each, m_model.GetFilters(name + "/pointwise_filter"), m_model.Get(name + "/bias"), {});
        };
        CNetwork::Layer last = CNetwork::Input;
        for (int block = 0; block < 4; ++block) {
            const std::string name = "dense" + std::to_string(block) + "/conv";
            CNetwork::Layer sum = block == 0 ? m_network.Convolve(last, m_model.GetFilters(name + "0/filters"),
                                      m_model.Get(name + "0/bias"), {.stride = 2, .act = CNetwork::Act::Rectify})
                                             : m_network.Rectify(separable(last, name + '0', 2));
            last = sum;
            for (int i = 1; i < 4; ++i) {
                sum = m_network.Add(sum, separable(last, name + std::to_string(i), 1));
                last = m_network.Rectify(sum);
            }
        }
        m_network.Name(last);
    }

    // Both eyes, the tip of the nose, and both corners of the mouth
    Shape Find(const cv::Mat& face)
    {
        constexpr int InputSize = 112;
        const cv::Mat blob = cv::dnn::blobFromImage(face, 1 / 255.0, {InputSize, InputSize}, MeanColour, true);
        const std::vector<float> points
            = Conclude(m_network.Run(blob).front(), m_model.Get("fc/weights"), m_model.Get("fc/bias"));
        const auto mean = [&](size_t first, size_t last) {
            FacePoint sum;
            for (size_t i = first; i <= last; ++i) {
                sum.x += points.at(2 * i);
                sum.y += points.at(2 * i + 1);
            }
            const auto count = static_cast<float>(last - first + 1);
            return FacePoint{sum.x / count, sum.y / count};
        };
        return {mean(36, 41), mean(42, 47), mean(30, 30), mean(48, 48), mean(54, 54)};
    }

    static Shape GetReference()
    {
        return {{0.317F, 0.311F}, {0.670F, 0.311F}, {0.493F, 0.510F}, {0.336F, 0.687F}, {0.651F, 0.687F}};
    }

private:
    const CModelWeights m_model;
    CNetwork m_network;
};

class CDescriber {
public:
    static constexpr int InputSize = 150;

    explicit CDescriber(const std::string& folder)
        : m_model(folder, "face_recognition_model")
    {
        using enum CNetwork::Edge;
        using enum CNetwork::Act;
        const auto convolve = [&](CNetwork::Layer from, const std::string& name, CNetwork::Step step) {
            cv::Mat filters = m_model.GetFilters(name + "/conv/filters").clone();
            cv::Mat bias = m_model.Get(name + "/conv/bias").clone();
            const cv::Mat &scale = m_model.Get(name + "/scale/weights"), &shift = m_model.Get(name + "/scale/biases");
            const int each = filters.size[1] * filters.size[2] * filters.size[3];
            for (int i = 0; i < filters.size[0]; ++i) { // the scaling goes into the filter
                const float factor = scale.at<float>(i);
                std::for_each_n(filters.ptr<float>(i), each, [=](float& weight) { weight *= factor; });
                bias.at<float>(i) = bias.at<float>(i) * factor + shift.at<float>(i);
            }
            return m_network.Convolve(from, filters, bias, step);
        };
        int channels = 32, size = (InputSize - 7) / 2 + 1;
        CNetwork::Layer last = convolve(CNetwork::Input, "conv32_down", {.stride = 2, .edge = Valid, .act = Rectify});
        last = m_network.PoolMost(last, 3, 2);
        size = (size - 3) / 2 + 1;

        const auto block = [&](const std::string& name) {
            const auto inner = convolve(convolve(last, name + "/conv1", {.act = Rectify}), name + "/conv2", {});
            last = m_network.Rectify(m_network.Add(inner, last));
        };
        // The shortcut has fewer channels, and mostly one row and column more.
        const auto shrink = [&](const std::string& name, int wanted) {
            auto inner = convolve(
                convolve(last, name + "/conv1", {.stride = 2, .edge = Valid, .act = Rectify}), name + "/conv2", {});
            auto shortcut = m_network.PoolMean(last, 2, 2);
            const int innerSize = (size - 3) / 2 + 1, shortcutSize = size / 2;
            if (const int missing = shortcutSize - innerSize; missing > 0)
                inner = m_network.Pad(inner, 0, missing, missing);
            if (wanted > channels)
                shortcut = m_network.Pad(shortcut, wanted - channels, 0, 0);
            last = m_network.Rectify(m_network.Add(inner, shortcut));
            size = shortcutSize;
            channels = wanted;
        };
        const auto blocks = [&](const std::string& name, int count) {
            for (int i = 1; i <= count; ++i)
                block(name + std::to_string(i));
        };
        blocks("conv32_", 3);
        shrink("conv64_down", 64);
        blocks("conv64_", 3);
        shrink("conv128_down", 128);
        blocks("conv128_", 2);
        shrink("conv256_down", 256);
        blocks("conv256_", 2);
        shrink("conv256_down_out", 256);
        m_network.Name(last);
    }

    FaceDescriptor Describe(const cv::Mat& chip)
    {
        const std::vector<float> values = Conclude(
            m_network.Run(cv::dnn::blobFromImage(chip, 1 / 256.0, {}, MeanColour, true)).front(), m_model.Get("fc"));
        FaceDescriptor descriptor;
        if (values.size() != descriptor.size()
            || !std::ranges::all_of(values, [](float v) { return std::isfinite(v); }))
            throw std::runtime_error("the face has no descriptor");
        std::ranges::copy(values, descriptor.begin());
        return descriptor;
    }

private:
    const CModelWeights m_model;
    CNetwork m_network;
};

// Turns, scales and moves the face so that its points lie as near as can be to those of the reference, all counted
// alike. A plain least squares fit, in complex numbers: where z lies, a·z + b will be.
cv::Mat ExtractAlignedFaceChip(cv::Mat face, const Shape& shape, const Shape& reference)
{
    constexpr auto ChipSize = static_cast<float>(CDescriber::InputSize);
    if (shape.size() != reference.size() || shape.size() < 2)
        throw std::runtime_error("a face without landmarks");
    using Complex = std::complex<double>;
    const auto middle = [](const Shape& points) {
        Complex sum;
        for (const FacePoint& point : points)
            sum += Complex(point.x, point.y);
        return sum / static_cast<double>(points.size());
    };
    const Complex from = middle(shape), to = middle(reference);
    Complex turn;
    double spread = 0;
    for (size_t i = 0; i < shape.size(); ++i) {
        const Complex z = Complex(shape[i].x, shape[i].y) - from;
        turn += (Complex(reference[i].x, reference[i].y) - to) * std::conj(z);
        spread += std::norm(z);
    }
    if (spread <= 0 || std::abs(turn) <= 0)
        throw std::runtime_error("the landmarks of a face fall together");
    turn /= spread;

    // The warp only looks at four pixels for each of the chip: a large face is made small first.
    if (const double shrinks = std::abs(turn) * ChipSize / face.cols; shrinks < 1) {
        const int side = std::max(1, cvRound(face.cols * shrinks));
        cv::resize(face, face, {side, side}, 0, 0, cv::INTER_AREA);
    }
    const Complex a = turn * static_cast<double>(ChipSize) / static_cast<double>(face.cols);
    const Complex b = (to - turn * from) * static_cast<double>(ChipSize);
    const cv::Matx23d warp(a.real(), -a.imag(), b.real(), a.imag(), a.real(), b.imag());
    cv::Mat chip;
    cv::warpAffine(face, chip, warp, {CDescriber::InputSize, CDescriber::InputSize}, cv::INTER_LINEAR);
    return chip;
}

class CFaceNetworks final : public IFaceNetworks {
public:
    explicit CFaceNetworks(const std::string& folder)
        : m_detector(folder)
        , m_landmarks(folder)
        , m_describer(folder)
    {
        if (const std::string file = folder + "/Alignment_v1"; std::filesystem::exists(file))
            m_alignment.emplace(file);
    }

    Result<std::vector<FoundFace>> Detect(VisionImage image, const IVision::GoesOn& goesOn, FaceAngles angles) override
    {
        if (angles.first < -180 || angles.last > 180 || angles.last < angles.first
            || (angles.step <= 0 && angles.first != angles.last))
            return Failure("there are no such angles");
        return Guarded<std::vector<FoundFace>>([&] {
            const MultiImageProcessing::CSteps steps(goesOn, 1);
            const cv::Mat picture = ToMat(image);
            const float scale = std::max(
                1.0F, static_cast<float>(std::max(picture.cols, picture.rows)) / CFaceDetector::SearchedSize);
            cv::Mat small;
            cv::resize(picture, small,
                {std::max(1, cvRound(static_cast<float>(picture.cols) / scale)),
                    std::max(1, cvRound(static_cast<float>(picture.rows) / scale))},
                0, 0, cv::INTER_AREA);
            cv::flip(small, small, 0);

            std::vector<FaceQuad> quads;
            for (int degrees = angles.first; degrees <= angles.last; degrees += std::max(1, angles.step)) {
                const TurnedPicture turned(small, degrees);
                for (const FaceBox& box : m_detector.Find(turned.pixels, [&] { steps.Check(); }))
                    quads.emplace_back(box, turned, degrees);
            }
            SuppressOverlappingQuads(quads, CFaceDetector::MostOverlap);

            std::vector<FoundFace> faces;
            for (const FaceQuad& quad : quads) {
                const cv::Rect all(0, 0, picture.cols, picture.rows);
                const auto [left, right] = std::ranges::minmax(quad.corners, {}, &cv::Point2f::x);
                const auto [top, bottom] = std::ranges::minmax(quad.corners, {}, &cv::Point2f::y);
                const cv::Rect rect = cv::Rect(cvRound(left.x * scale), cvRound(top.y * scale),
                                          cvRound((right.x - left.x) * scale), cvRound((bottom.y - top.y) * scale))
                    & all;
                if (rect.empty())
                    continue;
                const int side = std::max(rect.width, rect.height);
                FoundFace face{.squareX = rect.x - (side - rect.width) / 2,
                    .squareY = rect.y - (side - rect.height) / 2,
                    .side = side,
                    .confidence = quad.confidence};
                const cv::Rect square = cv::Rect(face.squareX, face.squareY, side, side) & all;
                face.x = square.x;
                face.y = square.y;
                face.width = square.width;
                face.height = square.height;
                const UprightFace upright(CutSquare(picture, face.squareX, face.squareY, side), quad.degrees,
                    static_cast<double>(side) / (quad.side * scale));
                face.shape = m_alignment ? m_alignment->Fit(upright.pixels) : m_landmarks.Find(upright.pixels);
                upright.TurnBack(face.shape);
                faces.push_back(std::move(face));
                steps.Check();
            }
            return faces;
        });
    }

    Result<FaceDescriptor> Describe(VisionImage image, const FoundFace& face) override
    {
        return Guarded<FaceDescriptor>([&] {
            // With its surroundings: the chip shows a little more than the box.
            const int margin = face.side / 2, side = face.side + 2 * margin;
            const cv::Mat cut = CutSquare(ToMat(image), face.squareX - margin, face.squareY - margin, side);
            Shape shape = face.shape;
            for (FacePoint& point : shape) {
                point.x
                    = (point.x * static_cast<float>(face.side) + static_cast<float>(margin)) / static_cast<float>(side);
                point.y
                    = (point.y * static_cast<float>(face.side) + static_cast<float>(margin)) / static_cast<float>(side);
            }
            const Shape reference = m_alignment ? m_alignment->GetMeanShape() : CLandmarks::GetReference();
            return m_describer.Describe(ExtractAlignedFaceChip(cut, shape, reference));
        });
    }

private:
    template<typename Value, typename Work>
    static Result<Value> Guarded(const Work& work)
    {
        try {
            return work();
        } catch (const MultiImageProcessing::WorkStopped&) {
            return Failure("stopped", IVision::Stopped);
        } catch (const std::exception& error) {
            return Failure(error.what());
        }
    }

    CFaceDetector m_detector;
    CLandmarks m_landmarks;
    CDescriber m_describer;
    std::optional<CFaceAlignment> m_alignment;
};

} // namespace

std::shared_ptr<IFaceNetworks> MakeFaceNetworks(const std::string& folder)
{
    return std::make_shared<CFaceNetworks>(folder);
}

} // namespace orv
