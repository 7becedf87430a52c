#include "Common/Vision/Module/Faces/CNetwork.h"

namespace orv {

auto CNetwork::AddLayer(const char* type, cv::dnn::LayerParams& params, std::initializer_list<Layer> from) -> Layer
{
    const Layer layer = m_net.addLayer(GetName(m_last + 1), type, params);
    m_last = layer;
    int input = 0;
    for (const Layer source : from)
        m_net.connect(source, 0, layer, input++);
    return layer;
}

auto CNetwork::Convolve(Layer from, const cv::Mat& filters, const cv::Mat& bias, Step step) -> Layer
{
    const bool isDepthwise = filters.size[1] == 1 && filters.size[0] > 1;
    cv::dnn::LayerParams params;
    params.set("num_output", filters.size[0]);
    params.set("group", isDepthwise ? filters.size[0] : 1);
    params.set("kernel_h", filters.size[2]);
    params.set("kernel_w", filters.size[3]);
    params.set("stride", step.stride);
    params.set("pad_mode", step.edge == Edge::Same ? "SAME" : "VALID");
    params.set("bias_term", !bias.empty());
    params.blobs.push_back(filters);
    if (!bias.empty())
        params.blobs.push_back(bias);
    const Layer layer = AddLayer("Convolution", params, {from});
    if (step.act == Act::None)
        return layer;
    cv::dnn::LayerParams limits;
    limits.set("min_value", 0.0F);
    limits.set("max_value", 6.0F);
    return AddLayer(step.act == Act::RectifyTo6 ? "ReLU6" : "ReLU", limits, {layer});
}

auto CNetwork::PoolMost(Layer from, int size, int stride) -> Layer
{
    cv::dnn::LayerParams params;
    params.set("pool", "max");
    params.set("kernel_size", size);
    params.set("stride", stride);
    params.set("ceil_mode", false);
    return AddLayer("Pooling", params, {from});
}

auto CNetwork::PoolMean(Layer from, int size, int stride) -> Layer
{
    cv::dnn::LayerParams params;
    params.set("pool", "ave");
    params.set("kernel_size", size);
    params.set("stride", stride);
    params.set("ceil_mode", false);
    return AddLayer("Pooling", params, {from});
}

auto CNetwork::Add(Layer one, Layer other) -> Layer
{
    cv::dnn::LayerParams params;
    params.set("operation", "sum");
    return AddLayer("Eltwise", params, {one, other});
}

auto CNetwork::Rectify(Layer from) -> Layer
{
    cv::dnn::LayerParams params;
    return AddLayer("ReLU", params, {from});
}

auto CNetwork::Pad(Layer from, int channels, int below, int right) -> Layer
{
    cv::dnn::LayerParams params;
    const int paddings[] = {0, 0, 0, channels, 0, below, 0, right};
    params.set("paddings", cv::dnn::DictValue::arrayInt(paddings, 8));
    return AddLayer("Padding", params, {from});
}

std::vector<cv::Mat> CNetwork::Run(const cv::Mat& blob)
{
    m_net.setPreferableBackend(cv::dnn::DNN_BACKEND_OPENCV);
    m_net.setInput(blob);
    std::vector<cv::Mat> outputs;
    m_net.forward(outputs, m_outputs);
    return outputs;
}

} // namespace orv
