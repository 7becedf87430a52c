// IVision: what the module with OpenCV does for the program. It knows no Qt, and lets no exception out.
//
// Any number of threads may call it. MultiImageProcessing.h is what others use.
#pragma once

#include "Common/Base/Result.h"

#include <array>
#include <functional>
#include <memory>
#include <span>
#include <string>

namespace orv {

class IFaceNetworks;

// Somebody else's pixels. Colours of 8 bits begin with blue.
struct VisionImage {
    void* rows = nullptr;
    int width = 0, height = 0, channels = 0;
    size_t stride = 0;
    bool isDeep = false; // 16 bits a channel
};

enum class AlignMethod {
    Homography = 0, // a series from the hand or a focus stack: any change of view
    Exposure = 1,   // a bracket: a shift by whole pixels, whatever the brightness
};
enum class BlendMethod { Focus = 0, HDR = 1 };

struct Registration {
    std::array<double, 9> toImage{1, 0, 0, 0, 1, 0, 0, 0, 1}; // from a place in the reference; row by row
    bool isSure = true;
};

class IVision {
public:
    using GoesOn = std::function<bool(int done, int total)>;
    static constexpr int Stopped = 1; // an Error::code

    // Two pictures of one size, with three or four channels of 8 bits.
    virtual Result<Registration> Register(
        AlignMethod method, VisionImage reference, VisionImage image, const GoesOn& goesOn) const = 0;
    // Four channels, at any depth. Beyond the source it is transparent.
    virtual Result<> Warp(VisionImage source, const Registration& how, VisionImage target) const = 0;
    // Up to 256 pictures and the target, all of one size, with three or all with four channels of 8 bits.
    virtual Result<> Blend(
        BlendMethod method, std::span<const VisionImage> images, VisionImage target, const GoesOn& goesOn) const = 0;

    // Reads the models of this folder; takes a while.
    virtual Result<std::shared_ptr<IFaceNetworks>> LoadFaceNetworks(const std::string& folder) const = 0;

protected:
    ~IVision() = default;
};

} // namespace orv

extern "C" __attribute__((visibility("default"))) const orv::IVision* orv_vision_query();
