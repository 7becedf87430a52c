#include "Common/PImage/Alpha.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Geometry/ResampleKernels.h"
#include "Common/PImage/Geometry.h"
#include "Common/PImage/Scaling.h"
#include "Common/PImage/Tests/AllFilters.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"

#include <gmock/gmock.h>
#include <hwy/highway.h>
#include <tbb/global_control.h>

#include <cstring>
#include <numeric>
#include <set>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr std::array s_formats{FormatRGB555, FormatBGR24, FormatRGBA64, FormatGray1, FormatGray4, FormatGray8,
    FormatGray16, FormatPalette1, FormatPalette4, FormatPalette8, FormatBGRA32};

TEST(Filters, TakeEveryFormatAndGiveItBack)
{
    const CDIBPtr picture = FromQImage(MakeTestPicture(61, 43));
    for (const FilterCase& test : AllFilters()) {
        QImage first;
        for (const PixelFormat format : s_formats) {
            SCOPED_TRACE(testing::Message() << test.name << " " << format);
            const CDIBPtr source = IP_ConvertPixelFormat(picture, format);
            source->AddFlags(4);
            const CDIBPtr result = test.filter->Apply(source, *test.params);
            ASSERT_TRUE(result);
            const bool gainsColour = std::strcmp(test.name, "colorize") == 0 && format == FormatGray8;
            EXPECT_EQ(result->GetBitCount(), gainsColour ? 24 : source->GetBitCount());
            EXPECT_EQ(result->GetSize(), test.filter->GetOutputSize(source, *test.params));
            EXPECT_EQ(result->GetFlags(), 4U);
            if (format == FormatBGR24)
                first = ToQImage(result);
            else if (format == FormatBGRA32 || format == FormatRGBA64) {
                EXPECT_TRUE(IP_IsOpaque(result));
                EXPECT_LT(MeanDifference(first, ToQImage(result)), 1);
            }
        }
        test.params->m_convertFormat = false; // may fail, but not fall
        for (const PixelFormat format : s_formats)
            if (test.family != std::string_view("basic"))
                (void)test.filter->Apply(IP_ConvertPixelFormat(picture, format), *test.params);
        test.params->m_convertFormat = true;
        for (const QSize size : {QSize(1, 1), QSize(161, 1), QSize(2, 70)})
            if (!std::strstr(test.name, "crop"))
                EXPECT_TRUE(test.filter->Apply(FromQImage(MakeTestPicture(size.width(), size.height())), *test.params))
                    << test.name << " " << size.width();

        test.params->m_progress = [](int, int) { return false; };
        const bool isInstant = std::strcmp(test.name, "crop") == 0;
        EXPECT_EQ(test.filter->Apply(picture, *test.params).IsEmpty(), !isInstant) << test.name;
    }
}

TEST(Filters, DontDependOnTheThreads)
{
    const CDIBPtr picture = FromQImage(MakeTestPicture(90, 200));
    for (const FilterCase& test : AllFilters()) {
        const QImage shared = ToQImage(test.filter->Apply(picture, *test.params));
        const tbb::global_control alone(tbb::global_control::max_allowed_parallelism, 1);
        EXPECT_EQ(ToQImage(test.filter->Apply(picture, *test.params)), shared) << test.name;
    }
}

// Presets and actions come from strangers.
TEST(Filters, BearTheEndsOfTheirRanges)
{
    const CDIBPtr picture = FromQImage(MakeTestPicture(37, 23));
    for (const FilterCase& test : AllFilters()) {
        if (test.name == std::string_view("crop")) // lies outside
            continue;
        const FieldList fields = test.params->Fields();
        for (size_t i = 0; i < fields.size(); ++i)
            for (const double end : {fields[i].Low(), fields[i].High()}) {
                const auto extreme = test.params->Clone();
                if (extreme->Fields()[i].SetNumber(end))
                    EXPECT_TRUE(test.filter->Apply(picture, *extreme) || fields[i].Key() == std::string_view("Channel")
                        || test.family == std::string_view("frames"))
                        << test.name << " " << fields[i].Key() << " " << end;
            }
    }
}

// The pictures in Golden/ have been looked at. After a wanted change, look at what this test leaves and put it there.
TEST(Filters, LookAsTheyDid)
{
    const QSize size(128, 86);
    const CDIBPtr picture = FromQImage(MakeTestPicture(size.width(), size.height()));
    std::map<QString, std::vector<QImage>> families;
    for (const FilterCase& test : AllFilters())
        if (test.family != std::string_view("text")) // fonts differ
            families[QString::fromUtf8(test.family)].push_back(ToQImage(test.filter->Apply(picture, *test.params)));
    for (const auto& [family, results] : families) {
        QImage sheet(size.width() * int(results.size()), size.height(), QImage::Format_RGB32);
        sheet.fill(Qt::gray);
        for (size_t i = 0; i < results.size(); ++i)
            QPainter(&sheet).drawImage(size.width() * int(i), 0, results[i]);
        if (MeanDifference(sheet, QImage(u"Golden/%1.png"_s.arg(family))) > 0.05) {
            const QString got = u"%1/got-%2.png"_s.arg(QCoreApplication::applicationDirPath(), family);
            sheet.save(got);
            ADD_FAILURE() << "see " << got.toStdString();
        }
    }
}

TEST(Filters, SeeThroughPixelsDontLendTheirColour)
{
    const CDIBPtr source = CDIBFactory::GetInstance()->GetDIB(400, 400, 32);
    IP_Fill(source, {0, 0, 255}, 0); // invisible red
    const CDIBPtr green = CDIBFactory::GetInstance()->GetDIB(200, 400, 32);
    IP_Fill(green, {0, 255, 0});
    IP_CopyRect(green, green->GetRect(), source, {103, 0});
    const std::set<std::string_view> mixing{"blur", "resample", "rotate", "transform", "bulge", "linear blur",
        "radial blur", "zoom blur", "spread", "lens blur", "tilt-shift", "tilt-shift by a lens"};
    for (const FilterCase& test : AllFilters()) {
        if (!mixing.contains(test.name))
            continue;
        const CDIBPtr result = test.filter->Apply(source, *test.params);
        ASSERT_TRUE(result);
        bool isSoft = false;
        int wrong = 0;
        for (int i = 0; i < result->GetWidth() * result->GetHeight(); ++i) {
            const ColorQuad pixel = result->GetPixelBGRA(i % result->GetWidth(), i / result->GetWidth());
            isSoft |= pixel.reserved > 30 && pixel.reserved < 220;
            const bool isFill = pixel == ColorQuad{0, 0, 0, 255}; // of uncovered corners
            wrong += pixel.reserved > 2 && !isFill && (pixel.red > 7 || pixel.green < 246);
        }
        EXPECT_EQ(wrong, 0) << test.name;
        EXPECT_NE(isSoft, test.family == std::string_view("blurs")) << test.name; // those keep the shape
    }
}

TEST(Filters, WhatMovesPixelsKeepsTheirDepth)
{
    const CDIBPtr ramp = CDIBFactory::GetInstance()->GetDIB(60, 50, 64);
    for (int i = 0; i < 60 * 50; ++i)
        std::fill_n(reinterpret_cast<uint16_t*>(ramp->GetScanLine(i / 60)) + 4 * (i % 60), 4, uint16_t(i * 20 + 3000));
    IP_SetConstantAlpha(ramp, 1);
    for (const FilterCase& test : AllFilters())
        if (test.family == std::string_view("bent")
            || (test.family == std::string_view("places") && std::strcmp(test.name, "disc") != 0)) {
            const CDIBPtr result = test.filter->Apply(ramp, *test.params);
            ASSERT_TRUE(result);
            std::set<uint16_t> greens;
            for (int y = 0; y < result->GetHeight(); ++y)
                for (int x = 0; x < result->GetWidth(); ++x)
                    greens.insert(reinterpret_cast<const uint16_t*>(result->GetScanLine(y))[4 * x + 1]);
            EXPECT_GT(greens.size(), 300U) << test.name;
        }
}

// Takes its picture from a blurred one, as glows and sharpeners do.
class CBlurredTwice : public CImageFilter {
public:
    struct CCountingBlur : CGaussianBlur {
        CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override
        {
            ++runs;
            return CGaussianBlur::Run(source, params);
        }
        int runs = 0;
    };

    CBlurredTwice()
        : CImageFilter({FormatBGR24})
    {
    }
    int GetNameID() const override { return 8124; }
    CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override
    {
        return Intermediate(source, m_blur, params);
    }
    CCountingBlur m_blur;
};

TEST(Filters, KeepWhatASliderNeedsAgain)
{
    const CDIBPtr picture = FromQImage(MakeTestPicture(30, 20)), other = FromQImage(MakeTestPicture(30, 20));
    CBlurredTwice filter;
    CGaussianBlurParams params;
    const auto runsAfter = [&](const CDIBPtr& source, float radius) {
        params.m_radius = radius;
        EXPECT_TRUE(filter.Apply(source, params));
        return filter.m_blur.runs;
    };
    filter.EnableCaching(true);
    EXPECT_EQ(runsAfter(picture, 2), 1);
    EXPECT_EQ(runsAfter(picture, 3), 2);
    EXPECT_EQ(runsAfter(picture, 3), 2) << "from the cache";
    EXPECT_EQ(runsAfter(other, 3), 3) << "another picture";
    filter.EnableCaching(false);
    EXPECT_EQ(runsAfter(other, 3), 4);
    EXPECT_EQ(runsAfter(other, 3), 5);
}

TEST(FilterParams, KnowTheirKind)
{
    CResampleParams size;
    size.m_size = {3, 4};
    const auto copy = size.Clone();
    EXPECT_TRUE(copy->IsEqual(&size));
    size.m_method = IPR_BOX;
    EXPECT_FALSE(copy->IsEqual(&size));
    copy->Reset();
    EXPECT_TRUE(copy->IsEqual(std::make_unique<CResampleParams>().get()));
    EXPECT_FALSE(CGammaParams().IsEqual(copy.get()));
    EXPECT_FALSE(CGammaParams().IsEqual(nullptr));
}

TEST(Resample, WeightsAddUpToOne)
{
    for (int method = IPR_BOX; method <= IPR_HIQH_QUALITY_CUBIC_ON_GPU; ++method)
        for (const auto& [from, to] : {std::pair(100, 37), {100, 250}, {1, 5}, {3, 2}, {7, 7}, {5000, 3}}) {
            SCOPED_TRACE(testing::Message() << method << ": " << from << " to " << to);
            const LineWeights line = MakeLineWeights(KernelOf(method), from, to);
            for (int i = 0; i < to; ++i) {
                const float* weights = &line.weights[size_t(i * line.taps)];
                ASSERT_NEAR(std::accumulate(weights, weights + line.taps, 0.0), 1, 1e-5);
                ASSERT_TRUE(line.first[size_t(i)] >= 0 && line.first[size_t(i)] + line.taps <= from);
            }
        }
}

TEST(Resample, KeepsEverythingInItsPlace)
{
    const QImage picture = MakeTestPicture(400, 300);
    const CDIBPtr source = FromQImage(picture);
    for (int method = IPR_BOX; method <= IPR_HIQH_QUALITY_CUBIC_ON_GPU; ++method)
        for (const QSize size : {QSize(100, 75), QSize(600, 450), QSize(200, 450), QSize(20, 15)}) {
            SCOPED_TRACE(testing::Message() << method << " " << size.width());
            const QImage expected = picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
            EXPECT_LT(MeanDifference(ToQImage(IP_Resample(source, size, method)), expected), 4);
        }
    for (const ResizeKind kind : {ResizeKind::Average, ResizeKind::Sharpened, ResizeKind::Nearest})
        EXPECT_LT(MeanDifference(ToQImage(IP_Resize(source, {133, 99}, kind)),
                      picture.scaled(133, 99, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)),
            4);

    // Masks keep their two values.
    const CDIBPtr mask = CDIBFactory::GetInstance()->GetGrayDIB(9, 9);
    IP_Fill(mask, {});
    mask->GetScanLine(4)[4] = 255;
    const CDIBPtr larger = IP_Resample(mask, {27, 27}, IPR_SELECTION);
    for (int i = 0; i < 27; ++i)
        EXPECT_EQ(larger->GetScanLine(13)[i], i / 9 == 1 && i >= 12 && i < 15 ? 255 : 0);
}

TEST(Resample, FlatAreasStayAsTheyAre)
{
    const CDIBPtr flat = CDIBFactory::GetInstance()->GetDIB(50, 40, 64);
    IP_Fill(flat, {1, 128, 254}, 0x1234);
    for (int method = IPR_BOX; method <= IPR_HIQH_QUALITY_CUBIC_ON_GPU; ++method) {
        const CDIBPtr result = IP_Resample(IP_ConvertPixelFormat(flat, FormatBGR24), {13, 99}, method);
        for (int y = 0; y < 99; ++y)
            EXPECT_EQ(result->GetPixel(y % 13, y), (ColorQuad{1, 128, 254, 0})) << method;
    }
}

TEST(Blur, SpreadsAPointEvenly)
{
    const CDIBPtr source = CDIBFactory::GetInstance()->GetDIB(101, 101, 16, 0, nullptr, nullptr, true);
    IP_Fill(source, {});
    reinterpret_cast<uint16_t*>(source->GetScanLine(50))[50] = 65535;
    CGaussianBlurParams params;
    params.m_radius = 6;
    const CDIBPtr result = CGaussianBlur().Apply(source, params);
    const auto at = [&](int x, int y) { return int(reinterpret_cast<const uint16_t*>(result->GetScanLine(y))[x]); };
    int sum = 0;
    for (int y = 0; y < 101; ++y)
        for (int x = 0; x < 101; ++x) {
            sum += at(x, y);
            ASSERT_NEAR(at(x, y), at(100 - x, y), 1);
            ASSERT_NEAR(at(x, y), at(y, x), 1);
        }
    EXPECT_NEAR(sum, 65535, 100);
    EXPECT_GT(at(50, 50), at(52, 50));
    EXPECT_EQ(at(50, 60), 0);

    // A radius of 0 is the picture itself, and a flat picture stays flat to its corners.
    const CDIBPtr picture = FromQImage(MakeTestPicture(40, 30));
    params.m_radius = 0;
    EXPECT_EQ(ToQImage(CGaussianBlur().Apply(picture, params)), ToQImage(picture));
    IP_Fill(picture, {10, 200, 255});
    for (const bool inside : {true, false})
        for (const float radius : {0.5F, 7.7F, 90.0F}) {
            params.m_radius = radius;
            params.m_stopBlurringAtBorders = inside;
            EXPECT_EQ(ToQImage(CGaussianBlur().Apply(picture, params)), ToQImage(picture)) << radius;
        }
}

// Old and new processors make the same picture.
TEST(Filters, DontDependOnTheProcessor)
{
    const CDIBPtr picture = FromQImage(MakeTestPicture(131, 57));
    std::vector<std::vector<QImage>> results;
    for (int64_t targets = hwy::SupportedTargets(); targets; targets &= targets - 1) {
        hwy::SetSupportedTargetsForTest(targets & -targets);
        hwy::GetChosenTarget().Update(hwy::SupportedTargets());
        results.emplace_back();
        for (const FilterCase& test : AllFilters())
            for (const PixelFormat format : {FormatBGR24, FormatBGRA32, FormatRGBA64})
                results.back().push_back(
                    ToQImage(test.filter->Apply(IP_ConvertPixelFormat(picture, format), *test.params)));
    }
    hwy::SetSupportedTargetsForTest(0);
    hwy::GetChosenTarget().Update(hwy::SupportedTargets());
    EXPECT_GT(results.size(), 1U);
    for (const auto& other : results)
        for (size_t i = 0; i < other.size(); ++i)
            EXPECT_EQ(other[i], results[0][i]) << i;
}

TEST(Geometry, PointsFollowTheirPicture)
{
    const CDIBPtr source = FromQImage(MakeTestPicture(7, 4));
    for (const int degrees : {0, 90, 180, 270, -90, 450}) {
        const CDIBPtr turned = IP_Rotate90(source, degrees);
        EXPECT_EQ(turned->GetSize(), RotatedSize(source->GetSize(), degrees));
        std::array points{QPoint(2, 1)};
        RotatePoints(source->GetSize(), degrees, points);
        EXPECT_EQ(turned->GetPixel(points[0].x(), points[0].y()), source->GetPixel(2, 1)) << degrees;
    }
}

} // namespace
