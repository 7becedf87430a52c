// CNetwork: a network that is put together layer by layer. Each call adds a layer and answers its number.
#pragma once

#include <opencv2/dnn.hpp>

namespace orv {

class CNetwork {
public:
    using Layer = int;
    static constexpr Layer Input = 0;

    enum class Act { None, Rectify, RectifyTo6 };
    enum class Edge { Same, Valid }; // the result is as large as the picture over the stride, or has only whole windows
    struct Step {
        int stride = 1;
        Edge edge = Edge::Same;
        Act act = Act::None;
    };
    // Filters: out, in, height, width. One input channel and many outputs: each channel has its own filter.
    Layer Convolve(Layer from, const cv::Mat& filters, const cv::Mat& bias, Step step);
    Layer PoolMost(Layer from, int size, int stride);
    Layer PoolMean(Layer from, int size, int stride);
    Layer Add(Layer one, Layer other);
    Layer Rectify(Layer from);
    Layer Pad(Layer from, int channels, int below, int right); // with zeros behind

    // The results of these layers, for one picture: channels, height, width.
    void Name(Layer output) { m_outputs.push_back(GetName(output)); }
    [[nodiscard]] std::vector<cv::Mat> Run(const cv::Mat& blob);

private:
    Layer AddLayer(const char* type, cv::dnn::LayerParams& params, std::initializer_list<Layer> from);
    [[nodiscard]] static std::string GetName(Layer layer) { return "layer " + std::to_string(layer); }

    cv::dnn::Net m_net;
    Layer m_last = Input;
    std::vector<std::string> m_outputs;
};

} // namespace orv
