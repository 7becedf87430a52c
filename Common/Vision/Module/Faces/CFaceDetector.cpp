#include "Common/Vision/Module/Faces/CFaceDetector.h"

#include "Common/Vision/Module/Faces/CModelWeights.h"
#include "Common/Vision/Module/Faces/FaceRegionProposals.h"

#include <opencv2/imgproc.hpp>

#include <algorithm>
#include <cmath>

namespace orv {

namespace {

constexpr int InputSize = 512;

// Measured with portraits and group photographs. A small face needs a closer look, and there the network is sure of it.
constexpr float SureAtAGlance = 0.7F, SureOnACloseLook = 0.85F, Hint = 0.2F;
constexpr float SmallFace = 1.0F / 12; // of the longer side
constexpr int MostRegions = 8;

} // namespace

CFaceDetector::CFaceDetector(const std::string& modelFolder)
{
    const CModelWeights model(modelFolder, "ssd_mobilenetv1_model");
    using Net = CNetwork;
    using enum CNetwork::Act;

    const auto pointwise = [&](Net::Layer from, const std::string& name, int stride) {
        return m_network.Convolve(from, model.GetFilters(name + "_pointwise/weights"),
            model.Get(name + "_pointwise/convolution_bn_offset"), {.stride = stride, .act = RectifyTo6});
    };
    const auto depthwise = [&](Net::Layer from, const std::string& name, int stride) {
        cv::Mat filters = model.GetDepthwise(name + "/depthwise_weights").clone();
        cv::Mat bias = model.Get(name + "/BatchNorm/beta").clone();
        const auto value = [&](const char* part, int i) { return model.Get(name + part).at<float>(i); };
        const int each = filters.size[2] * filters.size[3];
        for (int i = 0; i < filters.size[0]; ++i) { // the normalisation goes into the filter
            constexpr float Epsilon = 0.001F;
            const float factor
                = value("/BatchNorm/gamma", i) / std::sqrt(value("/BatchNorm/moving_variance", i) + Epsilon);
            std::for_each_n(filters.ptr<float>(i), each, [=](float& weight) { weight *= factor; });
            bias.at<float>(i) -= value("/BatchNorm/moving_mean", i) * factor;
        }
        return m_network.Convolve(from, filters, bias, {.stride = stride, .act = RectifyTo6});
    };

    Net::Layer last = pointwise(Net::Input, "MobilenetV1/Conv2d_0", 2), early = last;
    for (int i = 1; i <= 13; ++i) {
        const std::string name = "MobilenetV1/Conv2d_" + std::to_string(i);
        last = depthwise(last, name + "_depthwise", i == 2 || i == 4 || i == 6 || i == 12 ? 2 : 1);
        last = pointwise(last, name, 1);
        if (i == 11)
            early = last;
    }
    std::vector<Net::Layer> maps{early, last};
    for (int i = 0; i < 8; ++i) {
        last = pointwise(last, "Prediction/Conv2d_" + std::to_string(i), i % 2 == 1 ? 2 : 1);
        if (i % 2 == 1)
            maps.push_back(last);
    }
    for (size_t i = 0; i < maps.size(); ++i)
        for (const char* const kind : {"/BoxEncodingPredictor", "/ClassPredictor"}) {
            const std::string name = "Prediction/BoxPredictor_" + std::to_string(i) + kind;
            m_network.Name(
                m_network.Convolve(maps[i], model.GetFilters(name + "/weights"), model.Get(name + "/biases"), {}));
        }

    const cv::Mat& corners = model.Get("Output/extra_dim");
    if (corners.dims != 3 || corners.size[2] != 4)
        throw std::runtime_error("the anchors have another shape");
    for (int i = 0; i < corners.size[1]; ++i) {
        const float* const corner = corners.ptr<float>(0, i); // top, left, bottom, right
        m_anchors.emplace_back(
            (corner[1] + corner[3]) / 2, (corner[0] + corner[2]) / 2, corner[3] - corner[1], corner[2] - corner[0]);
    }
}

std::vector<FaceBox> CFaceDetector::LookAt(const cv::Mat& region, float part, float atLeast)
{
    const float scale = part * InputSize / static_cast<float>(std::max(region.cols, region.rows));
    cv::Mat small, input = cv::Mat::zeros(InputSize, InputSize, CV_8UC3);
    cv::resize(region, small,
        {std::max(1, cvRound(static_cast<float>(region.cols) * scale)),
            std::max(1, cvRound(static_cast<float>(region.rows) * scale))},
        0, 0, scale < 1 ? cv::INTER_AREA : cv::INTER_LINEAR);
    const cv::Point place
        = part < 1 ? cv::Point((InputSize - small.cols) / 2, (InputSize - small.rows) / 2) : cv::Point();
    small.copyTo(input(cv::Rect(place, small.size())));

    constexpr double Half = 127.5;
    const std::vector<cv::Mat> outputs
        = m_network.Run(cv::dnn::blobFromImage(input, 1 / Half, {}, cv::Scalar::all(Half), true));

    std::vector<FaceBox> boxes;
    size_t anchor = 0;
    for (size_t map = 0; map + 1 < outputs.size(); map += 2) {
        const cv::Mat &places = outputs[map], &classes = outputs[map + 1];
        const int each = places.size[1] / 4, rows = places.size[2], columns = places.size[3];
        for (int y = 0; y < rows; ++y)
            for (int x = 0; x < columns; ++x)
                for (int i = 0; i < each; ++i, ++anchor) {
                    const auto at = [=](const cv::Mat& output, int channel) {
                        return output.ptr<float>(0, channel)[y * columns + x];
                    };
                    const float confidence = 1 / (1 + std::exp(-at(classes, i * 3 + 1))); // of nothing, face, none
                    if (!(confidence > atLeast))
                        continue;
                    const cv::Rect2f& from = m_anchors.at(anchor);
                    const float height = std::exp(at(places, i * 4 + 2) / 5) * from.height;
                    const float width = std::exp(at(places, i * 4 + 3) / 5) * from.width;
                    const float middleY = at(places, i * 4) / 10 * from.height + from.y;
                    const float middleX = at(places, i * 4 + 1) / 10 * from.width + from.x;
                    const auto toRegion
                        = [=](float in, int offset) { return (in * InputSize - static_cast<float>(offset)) / scale; };
                    boxes.push_back({{toRegion(middleX - width / 2, place.x), toRegion(middleY - height / 2, place.y),
                                         toRegion(width, 0), toRegion(height, 0)},
                        confidence});
                }
    }
    SuppressOverlappingBoxes(boxes, MostOverlap);
    return boxes;
}

std::vector<FaceBox> CFaceDetector::Find(const cv::Mat& picture, const std::function<void()>& check)
{
    const cv::Rect2f all(0, 0, static_cast<float>(picture.cols), static_cast<float>(picture.rows));
    const float longer = std::max(all.width, all.height);
    std::vector<FaceBox> found, hints;
    for (const FaceBox& box : LookAt(picture, 1, Hint)) {
        if (box.confidence > SureAtAGlance)
            found.push_back(box);
        if (box.rect.height < longer * SmallFace)
            hints.push_back(box);
    }
    check();
    // A face that fills the picture is only known from afar.
    const std::vector<FaceBox> large = LookAt(picture, 0.5F, SureAtAGlance);
    found.insert(found.end(), large.begin(), large.end());
    check();

    std::vector<cv::Rect> regions;
    if (!hints.empty())
        regions = ProposeFaceRegions(picture, check);
    const auto isIn = [](const cv::Rect& region, const FaceBox& hint) {
        return (cv::Rect2f(region) & hint.rect).area() >= hint.rect.area() * 0.99F;
    };
    for (int looks = 0; looks < MostRegions && !hints.empty(); ++looks) {
        const auto rank = [&](const cv::Rect& region) {
            return std::pair(
                std::ranges::count_if(hints, [&](const FaceBox& hint) { return isIn(region, hint); }), -region.area());
        };
        const auto best = std::ranges::max_element(regions, {}, rank);
        if (best == regions.end() || rank(*best).first == 0)
            break;
        const cv::Rect region = *best;
        std::erase_if(hints, [&](const FaceBox& hint) { return isIn(region, hint); });
        for (FaceBox box : LookAt(picture(region), 1, SureOnACloseLook)) {
            box.rect += cv::Point2f(region.tl());
            constexpr float Touches = 1;
            const cv::Rect2f edge(region);
            const bool isCut = (region.x > 0 && box.rect.x < edge.x + Touches)
                || (region.y > 0 && box.rect.y < edge.y + Touches)
                || (edge.br().x < all.width && box.rect.br().x > edge.br().x - Touches)
                || (edge.br().y < all.height && box.rect.br().y > edge.br().y - Touches);
            if (!isCut)
                found.push_back(box);
        }
        check();
    }
    for (FaceBox& box : found)
        box.rect &= all;
    std::erase_if(found, [](const FaceBox& box) { return box.rect.width < 1 || box.rect.height < 1; });
    SuppressOverlappingBoxes(found, MostOverlap);
    return found;
}

void SuppressOverlappingBoxes(std::vector<FaceBox>& boxes, float limit)
{
    std::ranges::stable_sort(boxes, std::ranges::greater(), &FaceBox::confidence);
    std::vector<FaceBox> kept;
    for (const FaceBox& box : boxes) {
        const auto covers = [&](const FaceBox& stronger) {
            const float common = (stronger.rect & box.rect).area();
            return common > limit * std::min(stronger.rect.area(), box.rect.area());
        };
        if (std::ranges::none_of(kept, covers))
            kept.push_back(box);
    }
    boxes = std::move(kept);
}

} // namespace orv
