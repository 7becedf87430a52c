// The module's one door.
#include "Common/Vision/Module/Faces/FaceNetworks.h"
#include "Common/Vision/Module/ImageFusion.h"
#include "Common/Vision/Module/LargeMats.h"
#include "Common/Vision/Module/MultiImageAlign.h"

#include <opencv2/imgproc.hpp>

namespace orv {

namespace {

using namespace MultiImageProcessing;

cv::Mat ToMat(const VisionImage& image)
{
    return {image.height, image.width, CV_MAKETYPE(image.isDeep ? CV_16U : CV_8U, image.channels), image.rows,
        image.stride};
}

template<typename Value, typename Work>
Result<Value> Guarded(const Work& work)
{
    try {
        return work();
    } catch (const WorkStopped&) {
        return Failure("stopped", IVision::Stopped);
    } catch (const std::exception& error) {
        return Failure(error.what());
    }
}

class CVision final : public IVision {
public:
    Result<Registration> Register(
        AlignMethod method, VisionImage reference, VisionImage image, const GoesOn& goesOn) const override
    {
        return Guarded<Registration>([&] {
            cv::Mat fixed, moving;
            cv::cvtColor(ToMat(reference), fixed, cv::COLOR_BGR2GRAY);
            cv::cvtColor(ToMat(image), moving, cv::COLOR_BGR2GRAY);
            return (method == AlignMethod::Exposure ? ExposureAlign : HomographyAlign)(fixed, moving, goesOn);
        });
    }

    // The colours go on beyond the edge: black there would be the sharpest feature of the picture.
    Result<> Warp(VisionImage source, const Registration& how, VisionImage target) const override
    {
        return Guarded<void>([&] {
            constexpr int flags = cv::INTER_LINEAR | cv::WARP_INVERSE_MAP;
            const cv::Matx33d warp(how.toImage.data());
            cv::Mat warped = ToMat(target), alpha, warpedAlpha;
            cv::warpPerspective(ToMat(source), warped, warp, warped.size(), flags, cv::BORDER_REPLICATE);
            cv::extractChannel(ToMat(source), alpha, 3);
            cv::warpPerspective(alpha, warpedAlpha, warp, warped.size(), flags, cv::BORDER_CONSTANT);
            cv::insertChannel(warpedAlpha, warped, 3);
            return Result<>();
        });
    }

    Result<> Blend(BlendMethod method, std::span<const VisionImage> images, VisionImage target,
        const GoesOn& goesOn) const override
    {
        return Guarded<void>([&] {
            std::vector<cv::Mat> pictures;
            std::ranges::transform(images, std::back_inserter(pictures), ToMat);
            CSteps steps(goesOn, CountFusionSteps(images.size()));
            cv::Mat result = ToMat(target);
            const auto storeRow = [&result, channels = result.channels()](int y, const float* row) {
                uint8_t* to = result.ptr(y);
                for (int x = 0; x < result.cols; ++x, row += 3, to += channels)
                    for (int channel = 0; channel < 3; ++channel)
                        to[channel] = uint8_t(std::min(std::max(row[channel], 0.F), 1.F) * 255 + .5F);
            };
            if (method == BlendMethod::Focus)
                Fuse(pictures, steps, storeRow);
            else {
                cv::Mat fused(result.size(), CV_32FC3);
                Fuse(pictures, steps, [&](int y, const float* row) {
                    std::transform(row, row + 3 * fused.cols, fused.ptr<float>(y),
                        [](float value) { return std::min(std::max(value, 0.F), 1.F); });
                });
                fused = MapTones(fused);
                for (int y = 0; y < fused.rows; ++y)
                    storeRow(y, fused.ptr<float>(y));
            }
            if (result.channels() == 4) {
                cv::Mat most = cv::Mat::zeros(result.size(), CV_8U), alpha;
                for (const cv::Mat& picture : pictures) {
                    cv::extractChannel(picture, alpha, 3);
                    cv::max(most, alpha, most);
                }
                cv::insertChannel(most, result, 3);
            }
            return Result<>();
        });
    }

    Result<std::shared_ptr<IFaceNetworks>> LoadFaceNetworks(const std::string& folder) const override
    {
        return Guarded<std::shared_ptr<IFaceNetworks>>([&] { return MakeFaceNetworks(folder); });
    }
};

} // namespace

} // namespace orv

const orv::IVision* orv_vision_query()
{
    static const orv::CVision s_vision = (orv::UseLargeMats(), orv::CVision());
    return &s_vision;
}
