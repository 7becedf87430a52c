#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/ToQImage.h"

#include <gmock/gmock.h>

#include <atomic>
#include <thread>

using namespace orv;

namespace {

CDIBFactory& Factory()
{
    return *CDIBFactory::GetInstance();
}

TEST(DIB, HasTheLayoutOfItsFormat)
{
    struct {
        int width, bits;
        bool gray;
        size_t stride;
        int format;
    } const cases[] = {
        {3, 32, false, 16, FormatBGRA32},
        {5, 32, false, 32, FormatBGRA32},
        {1, 24, false, 4, FormatBGR24},
        {3, 64, false, 24, FormatRGBA64},
        {3, 16, true, 8, FormatGray16},
        {3, 16, false, 8, FormatRGB555},
        {5, 8, false, 8, FormatGray8},
        {5, 8, true, 8, FormatGray8},
        {33, 1, false, 8, FormatGray1},
        {33, 1, true, 8, FormatGray1},
    };
    for (const auto& [width, bits, gray, stride, format] : cases) {
        SCOPED_TRACE(format);
        const CDIBPtr dib = Factory().GetDIB(width, 2, bits, 0, nullptr, nullptr, gray);
        ASSERT_TRUE(dib);
        EXPECT_EQ(dib->GetStride(), stride);
        EXPECT_EQ(dib->GetPixelFormat(), format);
    }
}

// Four different corners through every format, there and back: catches rows or channels that change places.
TEST(DIB, KeepsCornersThroughQImage)
{
    const std::array corners{qRgb(255, 0, 0), qRgb(0, 255, 0), qRgb(0, 0, 255), qRgb(255, 255, 255)};
    QImage picture(5, 3, QImage::Format_RGB32);
    picture.fill(Qt::black);
    picture.setPixel(0, 0, corners[0]);
    picture.setPixel(4, 0, corners[1]);
    picture.setPixel(0, 2, corners[2]);
    picture.setPixel(4, 2, corners[3]);

    for (const auto format : {QImage::Format_RGB32, QImage::Format_ARGB32, QImage::Format_RGBA64,
             QImage::Format_Indexed8, QImage::Format_RGB888}) {
        SCOPED_TRACE(format);
        const CDIBPtr dib = FromQImage(picture.convertToFormat(format));
        ASSERT_TRUE(dib);
        const QImage back = ToQImage(dib);
        const std::array points{QPoint(0, 0), QPoint(4, 0), QPoint(0, 2), QPoint(4, 2)};
        for (size_t i = 0; i < points.size(); ++i) {
            EXPECT_EQ(back.pixel(points[i]), corners[i]);
            const ColorQuad pixel = dib->GetPixelBGRA(points[i].x(), points[i].y());
            EXPECT_EQ(qRgba(pixel.red, pixel.green, pixel.blue, pixel.reserved), corners[i]);
        }
        EXPECT_EQ(WrapAsQImage(dib).pixel(0, 2), corners[0]) << "the wrapped picture stands on its head";
    }
}

// Who asks for grey pixels reads brightness, whatever order the greys of a palette have.
TEST(DIB, KeepsTonesOfAPaletteOfGreys)
{
    QImage picture(2, 1, QImage::Format_Indexed8);
    picture.setColorTable({qRgb(200, 200, 200), qRgb(10, 10, 10)});
    picture.setPixel(0, 0, 0);
    picture.setPixel(1, 0, 1);
    const CDIBPtr coloured = IP_ConvertPixelFormat(FromQImage(picture), FormatBGR24);
    for (const CDIBPtr& source : {FromQImage(picture), IP_ConvertPixelFormat(coloured, FormatPalette8)}) {
        const CDIBPtr grey = IP_ConvertPixelFormat(source, FormatGray8);
        ASSERT_TRUE(grey);
        EXPECT_EQ(grey->GetScanLine(0)[0], 200);
        EXPECT_EQ(grey->GetScanLine(0)[1], 10);
    }
}

TEST(DIB, ViewsShareTheirParentsPixels)
{
    CDIBPtr parent = Factory().GetGrayDIB(8, 4);
    std::fill_n(parent->GetBits(), parent->GetImageBytes(), uint8_t(7));
    const CDIBPtr same = Factory().GetDIB(8, 4, 8, 0, nullptr, parent->GetBits());
    EXPECT_EQ(same, parent);
    const CDIBPtr other = Factory().GetDIB(4, 8, 8, 0, nullptr, parent->GetBits());
    ASSERT_TRUE(other);
    EXPECT_NE(other, parent) << "the same size in bytes isn't the same shape";
    parent.Reset();
    EXPECT_EQ(other->GetScanLine(7)[3], 7);
}

TEST(DIB, RefusesWhatTheMachineCantHold)
{
    Factory().ClearAllocationFailed();
    EXPECT_TRUE(Factory().GetDIB(260'000, 260'000, 64).IsEmpty());
    EXPECT_TRUE(Factory().GetAllocationFailed());
    Factory().ClearAllocationFailed();
}

TEST(DIB, LookUpsNeverReviveABufferThatIsBeingFreed)
{
    std::atomic<uint8_t*> pixels = nullptr;
    std::atomic<bool> stop = false;
    std::thread finder([&] {
        while (!stop)
            if (uint8_t* at = pixels.exchange(nullptr)) {
                const CDIBPtr copy = Factory().FindDIB(at);
                EXPECT_TRUE(!copy || copy->GetWidth() == 16);
            }
    });
    for (int i = 0; i < 20'000; ++i) {
        const CDIBPtr dib = Factory().GetGrayDIB(16, 16);
        pixels = dib->GetBits();
    }
    stop = true;
    finder.join();
}

} // namespace
