#include "Common/Vision/Module/Faces/CModelWeights.h"

#include <json/json.h>

#include <cstring>
#include <fstream>
#include <numeric>

namespace orv {

CModelWeights::CModelWeights(const std::string& folder, const std::string& name)
{
    const std::string path = folder + '/' + name;
    std::ifstream manifest(path + "-weights_manifest.json"), file(path + ".bin", std::ios::binary);
    Json::Value groups;
    if (std::string faults;
        !Json::parseFromStream(Json::CharReaderBuilder(), manifest, &groups, &faults) || !groups.isArray())
        throw std::runtime_error("the list of " + path + " can't be read");

    for (const Json::Value& group : groups)
        for (const Json::Value& tensor : group["weights"]) {
            std::vector<int> shape;
            for (const Json::Value& size : tensor["shape"])
                shape.push_back(size.asInt());
            if (shape.empty())
                shape.push_back(1);
            constexpr int64_t Most = 100'000'000;
            int64_t count = 1;
            for (const int size : shape)
                if (size <= 0 || (count *= size) > Most)
                    throw std::runtime_error("the list of " + path + " has an impossible size");

            cv::Mat values(shape, CV_32F);
            auto* const to = values.ptr<float>();
            if (const Json::Value& packed = tensor["quantization"]; packed.isObject()) {
                std::vector<uint8_t> bytes(static_cast<size_t>(count));
                file.read(reinterpret_cast<char*>(bytes.data()), count);
                const float scale = packed["scale"].asFloat(), least = packed["min"].asFloat();
                std::transform(bytes.begin(), bytes.end(), to,
                    [=](uint8_t byte) { return static_cast<float>(byte) * scale + least; });
            } else {
                file.read(reinterpret_cast<char*>(to), count * static_cast<int64_t>(sizeof(float)));
            }
            if (!file)
                throw std::runtime_error(path + ".bin is too short");
            m_tensors[tensor["name"].asString()] = values;
        }
    if (file.peek() != std::ifstream::traits_type::eof())
        throw std::runtime_error(path + ".bin is too long");
}

const cv::Mat& CModelWeights::Get(const std::string& name) const
{
    const auto found = m_tensors.find(name);
    if (found == m_tensors.end())
        throw std::runtime_error("the model lacks " + name);
    return found->second;
}

cv::Mat CModelWeights::GetFilters(const std::string& name) const
{
    const cv::Mat& stored = Get(name);
    if (stored.dims != 4)
        throw std::runtime_error(name + " has another shape");
    cv::Mat filters;
    cv::transposeND(stored, {3, 2, 0, 1}, filters);
    return filters;
}

cv::Mat CModelWeights::GetDepthwise(const std::string& name) const
{
    const cv::Mat& stored = Get(name);
    if (stored.dims != 4 || stored.size[3] != 1)
        throw std::runtime_error(name + " has another shape");
    cv::Mat filters;
    cv::transposeND(stored, {2, 3, 0, 1}, filters);
    return filters;
}

} // namespace orv
