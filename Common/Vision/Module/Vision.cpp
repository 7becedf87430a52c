// The module's one door.
#include "Common/Vision/Module/Faces/FaceNetworks.h"
#include "Common/Vision/Module/ImageFusion.h"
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
            cv::Mat fused = Fuse(pictures, steps), result = ToMat(target);
            if (method == BlendMethod::HDR) {
                cv::threshold(fused, fused, 0, 0, cv::THRESH_TOZERO);
                cv::threshold(fused, fused, 1, 0, cv::THRESH_TRUNC);
                fused = MapTones(fused);
            }
            fused.convertTo(fused, CV_8U, 255);
            cv::mixChannels(fused, result, std::vector{0, 0, 1, 1, 2, 2});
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
    static const orv::CVision s_vision;
    return &s_vision;
}
