#include "Common/Pdf/PDFExport.h"

#include <QDir>
#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

class PDFExportTest : public testing::Test {
protected:
    // To the writer it is only bytes.
    PDFSlide Jpeg(int width, int height, const QByteArray& bytes = "jpeg\n\r")
    {
        QFile file(m_folder.filePath(u"%1 ✿.jpg"_s.arg(++m_count)));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
        return {.width = width, .height = height, .path = file.fileName()};
    }
    std::string Export(PDFExport& document)
    {
        const Result<> written = document.Export(m_path);
        EXPECT_TRUE(written) << written.error().message;
        return Read();
    }
    std::string Read()
    {
        QFile file(m_path);
        return file.open(QIODevice::ReadOnly) ? file.readAll().toStdString() : std::string();
    }

    const QTemporaryDir m_folder;
    const QString m_path = m_folder.filePath(u"album.pdf"_s);
    int m_count = 0;
};

// Where each object lies, by the table at the end.
std::vector<int> FindObjects(const std::string& text)
{
    const size_t table = std::stoul(text.substr(text.rfind("startxref\r\n") + 11));
    EXPECT_EQ(text.substr(table, 6), "xref\r\n");
    std::vector<int> places;
    for (size_t line = text.find('\n', table + 6) + 1 + 20; text.substr(line + 10, 8) == " 00000 n"; line += 20)
        places.push_back(std::stoi(text.substr(line, 10)));
    for (size_t i = 0; i < places.size(); ++i)
        EXPECT_EQ(text.find(std::to_string(i + 1) + " 0 obj\r\n", size_t(places[i])), size_t(places[i]));
    return places;
}

TEST_F(PDFExportTest, APictureIsAPageOfItsSize)
{
    PDFImageExport document;
    document.AddImage(Jpeg(640, 480));
    const std::string text = Export(document);
    EXPECT_EQ(FindObjects(text).size(), 6U);
    EXPECT_EQ(FindObjects(text)[0], 21);
    for (const char* part : {"xref\r\n0 7\r\n0000000000 65535 f\r\n0000000021 00000 n\r\n",
             "<</Size 7 /Info 1 0 R /Root 2 0 R>>\r\n", "/Kids [5 0 R ]", "/MediaBox [0 0 640 480]",
             "/Length 38\r\n>>\r\nstream\r\nq\r\n640 0  0 480 0 0 cm\r\n/Image60 "
             "Do\r\nQ\r\nendstream\r\nendobj\r\n\r\n"})
        EXPECT_THAT(text, HasSubstr(part));
    EXPECT_THAT(text, HasSubstr(std::string("/Length 6\r\n>>\r\nstream\r\njpeg\n\r\r\nendstream")));
    EXPECT_THAT(text, Not(HasSubstr("FullScreen")));

    document.Clear();
    document.AddImage(Jpeg(30'000, 3'000)); // a page of that size is shown by no viewer
    EXPECT_THAT(Export(document), AllOf(HasSubstr("/MediaBox [0 0 14400 1440]"), HasSubstr("/Width 30000\r\n")));
}

TEST_F(PDFExportTest, AShowTurnsItsPages)
{
    PDFSlideExport show;
    show.background = MakeColorRef(255, 128, 0);
    PDFSlide first = Jpeg(10, 20), second = Jpeg(30, 40);
    first.transition = PDFTransition::Glitter;
    first.displaySeconds = 7;
    second.transitionSeconds = 0;
    second.transition = PDFTransition::Split;
    show.AddSlide(first);
    show.AddSlide(second);
    show.SetOrder(PDFSlideExport::Reversed);
    show.SetOrder(3);
    std::string text = Export(show);
    const std::vector<int> places = FindObjects(text);
    ASSERT_EQ(places.size(), 11U);
    const std::vector order{places[0], places[3], places[4], places[1], places[2], places[5]};
    EXPECT_TRUE(std::ranges::is_sorted(order));
    EXPECT_LT(text.find("[0 0 30 40]"), text.find("[0 0 10 20]"));
    EXPECT_THAT(text, HasSubstr("/Trans <</Type /Trans /S /Glitter /D 2 /Dm /H /Di 0>>\r\n/Dur 7\r\n"));
    EXPECT_THAT(text, Not(HasSubstr("/S /Split")));
    EXPECT_THAT(text, HasSubstr("app.fs.backgroundColor = [\"RGB\", 1, 0.501961, 0];\r\napp.fs.loop = false;\r\n"));

    show.manual = true;
    text = Export(show);
    EXPECT_THAT(text, AllOf(HasSubstr("/S /Glitter"), HasSubstr("app.fs.useTimer = false;"), Not(HasSubstr("/Dur"))));
}

TEST_F(PDFExportTest, AFailureLeavesTheFormerDocument)
{
    PDFImageExport document;
    EXPECT_EQ(document.Export(m_path).error().code, EINVAL);
    document.AddImage(Jpeg(10, 10));
    const std::string before = Export(document);
    document.AddImage({.width = 10, .height = 10, .path = m_folder.filePath(u"gone.jpg"_s)});
    const Result<> missing = document.Export(m_path);
    ASSERT_FALSE(missing);
    EXPECT_THAT(missing.error().message, HasSubstr("gone.jpg"));
    document.Clear();
    document.AddImage(Jpeg(10, 10));
    EXPECT_EQ(document.Export(m_path, [](int, int) { return false; }).error().code, ECANCELED);
    EXPECT_EQ(Read(), before);
    EXPECT_EQ(QDir(m_folder.path()).entryList({u"*.tmp"_s}, QDir::Files | QDir::Hidden), QStringList());
}

} // namespace
