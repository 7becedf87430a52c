// CModelWeights: the numbers of one network, by their names, from a file and the manifest that lists what is in it.
//
// Filters have the order height, width, in, out there, and out, in, height, width here.
#pragma once

#include <opencv2/core.hpp>

#include <string>
#include <unordered_map>

namespace orv {

class CModelWeights {
public:
    // NAME-weights_manifest.json and NAME.bin. Throws when they are missing or don't belong together.
    CModelWeights(const std::string& folder, const std::string& name);

    // Throws when the model doesn't have it.
    [[nodiscard]] const cv::Mat& Get(const std::string& name) const; // as it is stored
    [[nodiscard]] cv::Mat GetFilters(const std::string& name) const; // of a convolution
    [[nodiscard]] cv::Mat GetDepthwise(const std::string& name) const;
    [[nodiscard]] bool Has(const std::string& name) const { return m_tensors.contains(name); }

private:
    std::unordered_map<std::string, cv::Mat> m_tensors;
};

} // namespace orv
