#include "Common/PImage/DIBExchange.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"

#include <QBuffer>

#include <gmock/gmock.h>

using namespace orv;

namespace {

TEST(DIBExchange, BringsPicturesBack)
{
    const CDIBPtr picture = FromQImage(MakeTestPicture(13, 7));
    for (const PixelFormat format : {FormatPalette1, FormatPalette4, FormatPalette8, FormatGray8, FormatBGR24,
             FormatBGRA32, FormatRGBA64, FormatGray16}) {
        SCOPED_TRACE(format);
        const CDIBPtr source = IP_ConvertPixelFormat(picture, format);
        const CDIBPtr unpacked = UnpackDIB(PackDIB(source));
        ASSERT_TRUE(unpacked);
        EXPECT_LT(MeanDifference(ToQImage(unpacked), ToQImage(source)), 1);

        if (format == FormatPalette1 || format == FormatPalette4 || format == FormatPalette8)
            continue; // have colours, which saved pixels leave out
        QBuffer file;
        file.open(QIODevice::ReadWrite);
        EXPECT_TRUE(WriteDIB(source, file));
        file.seek(0);
        const CDIBPtr loaded = ReadDIB(file);
        ASSERT_TRUE(loaded);
        EXPECT_EQ(loaded->GetPixelFormat(), format);
        EXPECT_EQ(ToQImage(loaded), ToQImage(source));
        file.buffer().chop(1);
        file.seek(0);
        EXPECT_FALSE(ReadDIB(file)) << "cut short";
    }
}

TEST(DIBExchange, RefusesNonsense)
{
    const QByteArray good = PackDIB(FromQImage(MakeTestPicture(9, 9)));
    for (qsizetype size = 0; size < good.size(); size += 7)
        EXPECT_FALSE(UnpackDIB(good.first(size)));
    for (int at = 0; at < 40; ++at)
        for (const char value : {'\x00', '\x7F', '\xFF'}) {
            QByteArray bytes = good;
            bytes[at] = value;
            const CDIBPtr dib = UnpackDIB(bytes); // whatever comes out lies within the bytes
            EXPECT_TRUE(!dib || dib->GetPackedImageBytes() < size_t(bytes.size()));
        }
}

} // namespace
