#include "Common/Metadata/FileMetadata.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/CRotateCommand.h"
#include "Products/Mirell/FileOperations/FileNames.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QClipboard>
#include <QLineEdit>
#include <QMimeData>
#include <QPushButton>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

class FileCommands : public testing::Test {
protected:
    void SetUp() override
    {
        m_window.show();
        ASSERT_TRUE(m_window.Browse(m_pictures.Path()));
    }

    void Select(const QString& name)
    {
        const int row = static_cast<int>(m_window.Rows().indexOf(name));
        ASSERT_GE(row, 0) << qPrintable(name);
        m_window.List().SelectOnly(row);
    }
    bool WaitForRows(const QStringList& rows)
    {
        return QTest::qWaitFor([&] { return m_window.Rows() == rows; });
    }
    // Presses this button of the next question.
    void Answer(const QString& text)
    {
        QTimer::singleShot(50, &m_window, [this, text] {
            if (QWidget* question = QApplication::activeModalWidget())
                for (QPushButton* button : question->findChildren<QPushButton*>())
                    if (button->text().remove(u'&') == text)
                        return button->click();
            Answer(text); // not there yet
        });
    }

    TestPictures m_pictures;
    TestWindow m_window;
};

TEST_F(FileCommands, RenamesInPlaceAndKeepsTheSelection)
{
    Select(QStringLiteral("blue.jpg"));
    m_window.Run(Cmd::Rename);
    auto* edit = m_window.List().findChild<QLineEdit*>();
    ASSERT_TRUE(edit);
    EXPECT_EQ(edit->selectedText(), u"blue") << "the extension stays";
    QTest::keyClicks(edit, QStringLiteral("zebra"));
    QTest::keyClick(edit, Qt::Key_Return);

    ASSERT_TRUE(QTest::qWaitFor([this] { return QFile::exists(m_pictures.Path(QStringLiteral("zebra.jpg"))); }));
    EXPECT_TRUE(QTest::qWaitFor([this] { return m_window.Selected() == QStringList(QStringLiteral("zebra.jpg")); }));
}

TEST_F(FileCommands, FolderNameThatIsTakenIsAskedForAgain)
{
    Select(QStringLiteral("Holidays"));
    m_window.Run(Cmd::Rename);
    Answer(QStringLiteral("OK"));
    QTest::keyClicks(m_window.List().findChild<QLineEdit*>(), QStringLiteral("red.jpg"));
    QTest::keyClick(m_window.List().findChild<QLineEdit*>(), Qt::Key_Return);
    ASSERT_FALSE(m_window.List().IsEditingLabel());
    EXPECT_TRUE(QTest::qWaitFor([this] { return m_window.List().GetEditedRow() == 0; }));
    EXPECT_TRUE(QFile::exists(m_pictures.Path(QStringLiteral("Holidays"))));
}

TEST_F(FileCommands, CutAndPastedFilesMove)
{
    Select(QStringLiteral("green.jpg"));
    m_window.Run(Cmd::Cut);
    EXPECT_TRUE(m_window.m_fileList.IsCut(2));
    Select(QStringLiteral("Holidays"));
    m_window.Run(Cmd::PasteIntoFolder);
    EXPECT_TRUE(
        QTest::qWaitFor([this] { return QFile::exists(m_pictures.Path(QStringLiteral("Holidays/green.jpg"))); }));
    EXPECT_FALSE(QFile::exists(m_pictures.Path(QStringLiteral("green.jpg"))));
    EXPECT_TRUE(WaitForRows({"Holidays", "blue.jpg", "red.jpg"}));
}

TEST_F(FileCommands, WhatAnotherProgramCutIsPastedOnce)
{
    auto* const cut = new QMimeData;
    cut->setUrls({QUrl::fromLocalFile(m_pictures.Path(QStringLiteral("green.jpg")))});
    cut->setData(QStringLiteral("x-special/gnome-copied-files"), "cut");
    QClipboard* const clipboard = QApplication::clipboard();
    clipboard->setMimeData(cut);
    Select(QStringLiteral("Holidays"));
    m_window.Run(Cmd::PasteIntoFolder);
    Q_EMIT clipboard->dataChanged(); // as when a question was answered under Wayland
    EXPECT_TRUE(QTest::qWaitFor([=] { return !clipboard->mimeData()->hasUrls(); }));
    EXPECT_FALSE(clipboard->mimeData()->formats().isEmpty()) << "desktops would bring back what was cut";
}

TEST_F(FileCommands, WhatWasCutWaitsOnAfterARefusal)
{
    Select(QStringLiteral("Holidays"));
    m_window.Run(Cmd::Cut);
    Answer(QStringLiteral("OK"));
    m_window.Run(Cmd::PasteIntoFolder); // into itself
    ASSERT_TRUE(QTest::qWaitFor([this] { return !m_window.findChild<CFileOperation*>(); }));
    EXPECT_TRUE(m_window.m_fileList.IsCut(0));
    EXPECT_TRUE(QApplication::clipboard()->mimeData()->hasUrls());

    QApplication::clipboard()->setText(QStringLiteral("something else"));
    EXPECT_FALSE(m_window.m_fileList.IsCut(0));
}

TEST(FileNames, OnlyThoseThatTravelWell)
{
    const struct {
        QString name, oldName;
        bool isValid;
    } cases[] = {
        {"no dot", "", true},
        {"a.b.jpg", "", true},
        {"  ", "", false},
        {"..", ".a", false},
        {".jpg", "a.jpg", false},
        {".b", ".a", true},
        {"12:30.jpg", "a.jpg", false},
        {"12:30 beach.jpg", "12:30.jpg", true},
        {"../a.jpg", "a.jpg", false},
        {QString(128, u'é'), "", false},
    };
    for (const auto& [name, oldName, isValid] : cases)
        EXPECT_EQ(ValidateFileName(nullptr, name, oldName), isValid) << qPrintable(name);
}

TEST_F(FileCommands, PastedTwiceBothAreKept)
{
    Select(QStringLiteral("red.jpg"));
    m_window.Run(Cmd::Copy);
    m_window.Run(Cmd::Paste); // into its own folder
    EXPECT_TRUE(QTest::qWaitFor([this] { return m_window.Rows().size() == 5; }));
    EXPECT_EQ(QDir(m_pictures.Path()).entryList({"red*"}).size(), 2);
}

TEST_F(FileCommands, DeletesAfterTheQuestionOnly)
{
    Select(QStringLiteral("red.jpg"));
    Answer(QStringLiteral("Cancel"));
    m_window.Run(Cmd::Delete);
    EXPECT_TRUE(QFile::exists(m_pictures.Path(QStringLiteral("red.jpg"))));

    Answer(QStringLiteral("Delete"));
    m_window.Run(Cmd::Delete);
    EXPECT_TRUE(WaitForRows({"Holidays", "blue.jpg", "green.jpg"}));
    EXPECT_FALSE(QFile::exists(m_pictures.Path(QStringLiteral("red.jpg"))));
    EXPECT_EQ(m_window.Selected(), QStringList(QStringLiteral("green.jpg"))) << "the neighbour takes over";
}

TEST_F(FileCommands, TurnedPicturesShowTurned)
{
    Select(QStringLiteral("red.jpg"));
    m_window.Run(Cmd::TurnRight);
    EXPECT_TRUE(QTest::qWaitFor(
        [this] {
            const QImage picture = m_window.m_fileList.GetThumbnail({0, 3});
            return picture.height() > picture.width();
        },
        20'000));
}

TEST_F(FileCommands, TurningThereAndBackDoesntTakeBackStoringUpright)
{
    const QString path = m_pictures.Path(QStringLiteral("red.jpg"));
    ASSERT_TRUE(QImage(320, 160, QImage::Format_RGB32).save(path));
    ExifMetadata exif;
    exif.Add(ExifMetadataItem::Short(274, 8)); // the camera was held upright
    ASSERT_TRUE(WriteFileMetadata(path, {.exif = &exif}));
    const auto turn = [this](const QString& name, int degrees) {
        const DirEntryRefCountPtr picture = m_window.GetDataManager()->GetEntryForPath(m_pictures.Path(name));
        CRotateCommand::Rotate(m_window, CDirRefTable({picture}), degrees);
    };
    turn(QStringLiteral("green.jpg"), 90); // the other one waits
    for (const int degrees : {0, 90, 270})
        turn(QStringLiteral("red.jpg"), degrees);
    EXPECT_TRUE(QTest::qWaitFor([&] { return ReadPictureSummary(path)->orientation == 1; }, 20'000));
}

TEST_F(FileCommands, APictureIsTurnedThoughItsWindowCloses)
{
    const QString path = m_pictures.Path(QStringLiteral("large.png"));
    ASSERT_TRUE(QImage(3000, 2000, QImage::Format_RGB32).save(path));
    CRotateCommand::Rotate(m_window, CDirRefTable({m_window.GetDataManager()->GetEntryForPath(path)}), 90);
    delete m_window.findChild<CRotateCommand*>();
    EXPECT_EQ(QImage(path).size(), QSize(2000, 3000));
}

TEST_F(FileCommands, ThoseThatWaitAreTurnedThoughTheirWindowCloses)
{
    orv::CThreadStore smallWork;
    const QScopedValueRollback rollback(CModeFrameWnd::s_smallWork, &smallWork);
    const QStringList paths{
        m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"green.jpg"_s), m_pictures.Path(u"blue.jpg"_s)};
    CDirRefTable pictures;
    for (const QString& path : paths) {
        ASSERT_TRUE(QImage(320, 160, QImage::Format_RGB32).save(path));
        pictures.Add(m_window.GetDataManager()->GetEntryForPath(path));
    }
    CRotateCommand::Rotate(m_window, pictures, 90);
    CRotateCommand::Rotate(m_window, CDirRefTable({pictures[0]}), 90); // it is in work, and waits again
    delete m_window.findChild<CRotateCommand*>();
    EXPECT_TRUE(smallWork.AwaitAll(20s));
    EXPECT_EQ(QImage(paths[0]).size(), QSize(320, 160));
    EXPECT_EQ(QImage(paths[1]).size(), QSize(160, 320));
    EXPECT_EQ(QImage(paths[2]).size(), QSize(160, 320));
}

TEST_F(FileCommands, APictureChosenWithALinkToItIsTurnedOnce)
{
    orv::CThreadStore smallWork;
    const QScopedValueRollback rollback(CModeFrameWnd::s_smallWork, &smallWork);
    const QString path = m_pictures.Path(u"red.jpg"_s), link = m_pictures.Path(u"link.jpg"_s);
    ASSERT_TRUE(QImage(320, 160, QImage::Format_RGB32).save(path) && QFile::link(path, link));
    CDirRefTable both;
    for (const QString& name : {path, link})
        both.Add(m_window.GetDataManager()->GetEntryForPath(name));
    CRotateCommand::Rotate(m_window, both, 90);
    delete m_window.findChild<CRotateCommand*>();
    EXPECT_TRUE(smallWork.AwaitAll(20s));
    EXPECT_EQ(QImage(path).size(), QSize(160, 320));
}

} // namespace
