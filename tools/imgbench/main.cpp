// imgbench [FILTER]: times the pixel operations on 24 megapixels, as multiples of copying the same bytes.
//
// FILTER: a part of the operations' names. Each line is the best of five runs, so a busy machine hardly matters.
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Effects/Colour/ToneEffects.h"
#include "Common/PImage/Effects/Detail/CD2DEffectGaussianBlur.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Colour/CChannelMixer.h"
#include "Common/PImage/Filters/Colour/CGamma.h"
#include "Common/PImage/Geometry.h"
#include "Common/PImage/Scaling.h"

#include <QCoreApplication>
#include <QElapsedTimer>

#include <opencv2/imgproc.hpp>

#include <cstdio>
#include <cstring>
#include <random>

using namespace orv;

namespace {

double Measure(const std::function<void()>& work)
{
    double best = 1e9;
    for (int run = 0; run < 5; ++run) {
        QElapsedTimer time;
        time.start();
        work();
        best = std::min(best, double(time.nsecsElapsed()) / 1e6);
    }
    return best;
}

CDIBPtr MakePicture(int bits)
{
    const CDIBPtr dib = CDIBFactory::GetInstance()->GetDIB(6000, 4000, 32);
    std::minstd_rand random(1);
    for (int y = 0; y < 4000; ++y) {
        uint8_t* row = dib->GetScanLine(y);
        for (int x = 0; x < 6000; ++x, row += 4) {
            const auto grain = uint8_t(random() >> 8 & 15);
            row[0] = uint8_t(x / 30 + grain);
            row[1] = uint8_t(y / 20 + grain);
            row[2] = uint8_t((x + y) / 60 + grain);
            row[3] = 255;
        }
    }
    return IP_ConvertPixelFormat(dib, bits == 24 ? FormatBGR24 : bits == 64 ? FormatRGBA64 : FormatBGRA32);
}

class CBench {
public:
    explicit CBench(const char* filter)
        : m_filter(filter)
    {
    }

    void operator()(const char* name, const CDIBPtr& picture, double goal, const std::function<void()>& work) const
    {
        if (!std::strstr(name, m_filter))
            return;
        const CDIBPtr copy = CDIBFactory::GetInstance()->Clone(picture);
        const double unit
            = Measure([&] { std::memcpy(copy->GetBits(), picture->GetBits(), picture->GetImageBytes()); });
        const double time = Measure(work);
        std::printf("%-38s %7.1f ms  %6.1f times a copy", name, time, time / unit);
        std::printf(goal > 0 ? "  (goal %g)\n" : "\n", goal);
    }

private:
    const char* m_filter;
};

std::shared_ptr<CPixelEffect> MakeEffects(const CDIBPtr& picture, int count)
{
    std::shared_ptr<CPixelEffect> last = std::make_shared<CDIBSource>(picture);
    for (int i = 0; i < count; ++i) {
        auto effect = std::make_shared<CD2DEffectExposure>();
        effect->SetExposure(0.1F);
        effect->SetInput(0, last);
        last = effect;
    }
    return last;
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const CBench bench(argc > 1 ? argv[1] : "");
    const CDIBPtr bgr = MakePicture(24), bgra = MakePicture(32), deep = MakePicture(64);

    CGammaParams gamma;
    gamma.m_gamma = 1.2;
    bench("table per channel, 8 bits", bgra, 6, [&] { (void)CGamma().Apply(bgra, gamma); });
    bench("table per channel, 16 bits", deep, 6, [&] { (void)CGamma().Apply(deep, gamma); });
    bench("channel mixer", bgra, 3, [&] { (void)CChannelMixer().Apply(bgra, CChannelMixerParams()); });
    bench("24 to 32 bits", bgr, 0, [&] { (void)IP_ConvertPixelFormat(bgr, FormatBGRA32); });
    bench("quarter turn", bgr, 0, [&] { (void)IP_Rotate90(bgr, 90); });

    bench("one effect", bgra, 7, [&] { (void)RenderEffectToDIB(*MakeEffects(bgra, 1), *bgra); });
    bench("five effects", bgra, 11, [&] { (void)RenderEffectToDIB(*MakeEffects(bgra, 5), *bgra); });
    bench("five effects, a view of 1920 x 1080", bgra, 0, [&] {
        (void)RenderEffect(*MakeEffects(bgra, 5), bgra->GetRect(), {2000, 1500, 1920, 1080}, [](const EffectTile&) {});
    });

    for (const float deviation : {2.0F, 20.0F}) {
        auto blur = std::make_shared<CD2DEffectGaussianBlur>();
        blur->SetInput(0, MakeEffects(bgra, 0));
        blur->SetStandardDeviation(deviation);
        bench(deviation < 8 ? "blur effect, deviation 2" : "blur effect, deviation 20", bgra, deviation < 8 ? 0 : 35,
            [&] { (void)RenderEffectToDIB(*blur, *bgra); });
    }

    bench("reduce to a half, Lanczos, 24 bits", bgr, 8, [&] { (void)IP_Resample(bgr, {3000, 2000}); });
    bench("reduce to a half, Lanczos, 32 bits", bgra, 8, [&] { (void)IP_Resample(bgra, {3000, 2000}); });
    bench("the same by OpenCV, which skips pixels", bgra, 0, [&] {
        cv::Mat half;
        cv::resize(cv::Mat(4000, 6000, CV_8UC4, bgra->GetBits(), bgra->GetStride()), half, {3000, 2000}, 0, 0,
            cv::INTER_LANCZOS4);
    });
    bench("reduce to 1920 x 1280, averages", bgr, 0, [&] { (void)IP_Resize(bgr, {1920, 1280}, ResizeKind::Average); });
    bench("enlarge to 9000 x 6000, crisp edges", bgr, 0, [&] { (void)IP_Resample(bgr, {9000, 6000}, IPR_SORVANE); });

    for (const float radius : {3.0F, 40.0F}) {
        CGaussianBlurParams blur;
        blur.m_radius = radius;
        bench(radius < 10 ? "blur, radius 3" : "blur, radius 40", bgr, 35,
            [&] { (void)CGaussianBlur().Apply(bgr, blur); });
    }
    const QString srgb = GetColorProfilePath(QString::fromUtf16(StandardProfileName));
    const QString wide = GetColorProfilePath(QStringLiteral("AdobeRGB1998.icc"));
    bench("colour profile", bgra, 30, [&] { (void)ConvertDIBBetweenProfiles(bgra, wide, srgb); });
    return 0;
}
