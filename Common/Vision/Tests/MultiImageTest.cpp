#include "Common/PImage/Convert.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Vision/MultiImageProcessing.h"

#include <QPainter>
#include <QRandomGenerator>

#include <gtest/gtest.h>

using namespace orv;
using namespace orv::MultiImageProcessing;

namespace {

constexpr QRect Frame(20, 20, 480, 320), Inner(16, 16, 448, 288);

// Things of all sizes, a little larger than the frame.
QImage MakeScene(quint32 seed = 1)
{
    QImage scene(520, 360, QImage::Format_RGB32);
    scene.fill(Qt::gray);
    QRandomGenerator dice(seed);
    QPainter painter(&scene);
    painter.setPen(Qt::NoPen);
    for (int thing = 0; thing < 3000; ++thing) {
        const int size = 2 + 600 / (10 + thing / 10), tone = dice.bounded(50, 190);
        painter.setBrush(QColor(tone + dice.bounded(20), tone, tone - dice.bounded(20)));
        painter.drawEllipse(QPoint(dice.bounded(520), dice.bounded(360)), size, size);
    }
    return scene;
}

double Psnr(const QImage& one, const QImage& other, const QRect& area)
{
    double sum = 0;
    for (int y = area.top(); y <= area.bottom(); ++y)
        for (int x = area.left(); x <= area.right(); ++x)
            sum += std::pow(qGray(one.pixel(x, y)) - qGray(other.pixel(x, y)), 2);
    return 10 * std::log10(255. * 255 * area.width() * area.height() / std::max(sum, 1.));
}

TEST(MultiImage, AShiftedStackThatIsSharpInDifferentThirdsBecomesSharpAllOver)
{
    const QImage scene = MakeScene(), sharp = scene.copy(Frame);
    const QImage soft = scene.scaled(scene.size() / 4, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                            .scaled(scene.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    std::vector<CDIBPtr> stack;
    double bestInput = 0;
    for (const QPoint shift : {QPoint(0, 0), QPoint(5, -3), QPoint(-4, 6)}) {
        QImage shot = soft;
        const QRect third(int(stack.size()) * 174, 0, 174, 360);
        QPainter(&shot).drawImage(third, scene, third);
        bestInput = std::max(bestInput, Psnr(shot.copy(Frame), sharp, sharp.rect()));
        stack.push_back(FromQImage(shot.copy(Frame.translated(shift))));
    }
    stack[1] = IP_ConvertPixelFormat(stack[1], FormatRGBA64);

    const auto aligned = AlignImages(stack, AlignMethod::Homography);
    ASSERT_TRUE(aligned) << aligned.error().message;
    EXPECT_TRUE(aligned->doubtful.empty());
    EXPECT_EQ(qAlpha(ToQImage(aligned->images[1]).pixel(1, 100)), 0);
    const auto blended = BlendImages(aligned->images, BlendMethod::Focus);
    ASSERT_TRUE(blended);
    EXPECT_EQ((*blended)->GetPixelFormat(), FormatRGBA64);
    EXPECT_TRUE(IP_IsOpaque(*blended));
    EXPECT_GT(Psnr(ToQImage(*blended), sharp, sharp.rect()), bestInput + 6);
}

TEST(MultiImage, ABracketIsShiftedToItsMiddlePictureAndCropped)
{
    const QImage scene = MakeScene();
    const auto exposed = [&](QPoint shift, double gain) {
        QImage shot = scene.copy(Frame.translated(shift));
        for (uchar& value : std::span(shot.bits(), size_t(shot.sizeInBytes())))
            value = value == 255 ? value : uchar(std::min(value * gain, 255.));
        return shot;
    };
    const std::vector bracket{
        FromQImage(exposed({9, -4}, .5)), FromQImage(exposed({}, 1)), FromQImage(exposed({-2, 13}, 1.5))};
    const auto aligned = AlignImages(bracket, AlignMethod::Exposure);
    ASSERT_TRUE(aligned);
    EXPECT_GT(Psnr(ToQImage(aligned->images[0]), exposed({}, .5), Inner), 90);
    EXPECT_GT(Psnr(ToQImage(aligned->images[2]), exposed({}, 1.5), Inner), 90);

    const auto cropped = AlignImages(bracket, AlignMethod::Exposure, AlignEdges::Cropped);
    ASSERT_TRUE(cropped);
    EXPECT_EQ(cropped->images[1]->GetSize(), Frame.size() - QSize(11, 17));
    EXPECT_TRUE(std::ranges::all_of(cropped->images, IP_IsOpaque));
    const auto merged = BlendImages(cropped->images, BlendMethod::HDR);
    ASSERT_TRUE(merged);
    EXPECT_TRUE(IP_IsOpaque(*merged));
}

TEST(MultiImage, APictureOfSomethingElseIsNamedAndLeftWhereItIs)
{
    const QImage other = MakeScene(2);
    const auto aligned = AlignImages({FromQImage(MakeScene()), FromQImage(other)}, AlignMethod::Homography);
    ASSERT_TRUE(aligned);
    EXPECT_EQ(aligned->doubtful, std::vector{1});
}

TEST(MultiImage, FlatAndTinyPicturesStayAsTheyAre)
{
    for (const QSize size : {QSize(1, 1), QSize(5, 3), QSize(64, 1), QSize(64, 48)}) {
        QImage flat(size, QImage::Format_Grayscale8);
        flat.fill(90);
        for (const auto& [align, blend] :
            {std::pair(AlignMethod::Homography, BlendMethod::Focus), {AlignMethod::Exposure, BlendMethod::HDR}}) {
            SCOPED_TRACE(testing::Message() << size.width() << " by " << size.height() << ", " << int(blend));
            const auto aligned = AlignImages({FromQImage(flat), FromQImage(flat)}, align);
            ASSERT_TRUE(aligned);
            EXPECT_TRUE(std::ranges::all_of(aligned->images, IP_IsOpaque));
            const auto blended = BlendImages(aligned->images, blend);
            ASSERT_TRUE(blended);
            EXPECT_EQ(ToQImage(*blended).pixel(0, 0), qRgb(90, 90, 90));
        }
    }
}

TEST(MultiImage, RefusesWhatDoesNotFitAndCanBeStopped)
{
    const CDIBPtr scene = FromQImage(MakeScene()), smaller = FromQImage(MakeScene().copy(Frame));
    EXPECT_EQ(BlendImages({scene}, BlendMethod::Focus).error().code, Refused);
    EXPECT_EQ(AlignImages({scene, smaller}, AlignMethod::Exposure).error().code, Refused);
    const Progress stopsSoon = [](int done, int) { return done < 2; };
    EXPECT_EQ(BlendImages({scene, scene}, BlendMethod::HDR, stopsSoon).error().code, Stopped);
    EXPECT_EQ(
        AlignImages({scene, scene}, AlignMethod::Homography, AlignEdges::Transparent, stopsSoon).error().code, Stopped);
}

} // namespace
