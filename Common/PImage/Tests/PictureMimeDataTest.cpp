#include "Common/PImage/CPictureMimeData.h"

#include <QImage>

#include <gtest/gtest.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

TEST(PictureMimeData, GivesOthersAFileOrSaysThatItCant)
{
    for (const auto format : {QImage::Format_RGB32, QImage::Format_BGR888, QImage::Format_ARGB32,
             QImage::Format_Indexed8, QImage::Format_Grayscale16, QImage::Format_RGBA64}) {
        QImage picture(301, 201, QImage::Format_RGBA64);
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                picture.setPixelColor(x, y, QRgba64::fromRgba64(x * 217, y * 325, x * y, 65535 - x % 7 * 999));
        picture.convertTo(format);
        CPictureMimeData data;
        data.setImageData(picture);
        for (const QString& kind : {u"image/png"_s, u"application/x-qt-image"_s})
            EXPECT_EQ(QImage::fromData(data.data(kind)).convertToFormat(QImage::Format_RGBA64),
                picture.convertToFormat(QImage::Format_RGBA64))
                << format;
    }

    QImage hidden(40, 30, QImage::Format_ARGB32);
    hidden.fill(QColor(200, 0, 0, 0));
    CPictureMimeData erased;
    erased.setImageData(hidden);
    for (const QString& kind : {u"image/bmp"_s, u"image/jpeg"_s})
        EXPECT_EQ(QImage::fromData(erased.data(kind)).pixel(20, 15), qRgb(255, 255, 255)) << kind.toStdString();

    int failures = 0;
    CPictureMimeData::s_onFailure = [&] { ++failures; };
    CPictureMimeData data;
    data.setImageData(QImage()); // as without memory
    EXPECT_FALSE(data.data(u"image/png"_s).isEmpty());
    EXPECT_EQ(failures, 1);
    CPictureMimeData::s_onFailure = {};
}

} // namespace
