#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Settings/COnlineOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Browser/COnlineSyncFolderDlg.h"
#include "Products/Mirell/Online/Browser/COnlineSyncManageDlg.h"
#include "Products/Mirell/Online/Model/COnlineAccountInfo.h"
#include "Products/Mirell/Online/Model/COnlineFolder.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"
#include "Products/Mirell/OnlineClient/Tests/TestService.h"

#include <QApplication>
#include <QCheckBox>
#include <QImage>
#include <QLineEdit>
#include <QProcess>
#include <QPushButton>
#include <QTest>
#include <QTimer>
#include <QTreeWidget>

using enum OnlineTransferState;

class OnlineStorage : public COnlineServiceTest {
protected:
    static void SetUpTestSuite() { COnlineFolder::Join(); }
    void SetUp() override
    {
        COnlineServiceTest::SetUp();
        SetOnlineAddress(m_service.api.ToText());
        SetOnlineCertificateFile(m_service.certificateFile);
        s_makeOnlineStorage = [this](COnlineAccountInfo& account) {
            auto model = std::make_unique<COnlineModel>(account, m_data);
            m_arePairsRead = false;
            QObject::connect(model.get(), &COnlineModel::SyncListChanged, [this] { m_arePairsRead = true; });
            return model;
        };
        Begin();
    }
    void TearDown() override
    {
        m_account.reset();
        s_makeOnlineStorage = {};
        COnlineServiceTest::TearDown();
    }

    void Begin()
    {
        m_account = std::make_unique<COnlineAccountInfo>(std::make_shared<orv::COptions>());
        ASSERT_TRUE(m_account->SignIn(u"ann"_s, u"correct horse"_s, false));
        ASSERT_TRUE(QTest::qWaitFor([this] { return m_account->IsSignedIn() && m_arePairsRead; }, 30'000));
        QObject::connect(&Model(), &COnlineModel::Failed, [this](const QString& why) { m_failures << why; });
        Load(Model().GetRoot());
    }
    [[nodiscard]] COnlineModel& Model() const { return *static_cast<COnlineModel*>(m_account->Storage()); }
    [[nodiscard]] DirEntryRefCountPtr Item(const QString& name) const
    {
        return name.isEmpty() ? Model().GetRoot() : m_data.GetEntryForPath(Model().GetRoot()->GetPath() + u'/' + name);
    }
    void Load(const DirEntryRefCountPtr& folder) const
    {
        Model().Refresh(folder);
        EXPECT_TRUE(QTest::qWaitFor([&] { return Model().IsLoaded(folder) && !Model().IsLoading(folder); }, 30'000));
    }
    [[nodiscard]] QStringList Names(const QString& folder = {}) const
    {
        QStringList names;
        for (const DirEntryRefCountPtr& child : Model().GetChildren(Item(folder)))
            names << child->GetName();
        return names;
    }
    [[nodiscard]] bool Waits(const std::function<bool()>& until) const { return QTest::qWaitFor(until, 60'000); }
    [[nodiscard]] bool WaitsFor(TransferKind kind, OnlineTransferState state) const
    {
        return Waits([&] {
            const auto all = Model().Transfers().GetAll(kind);
            return !all.empty() && std::ranges::all_of(all, [&](const auto& each) { return each.state == state; });
        });
    }

    QString MakePicture(const QString& name, int size = 400)
    {
        const QString path = m_folder.filePath(u"here/"_s + name);
        QDir().mkpath(QFileInfo(path).path());
        QImage picture(size, size, QImage::Format_RGB32);
        for (int y = 0; y < size; ++y) // noise: its file has a few blocks
            for (int x = 0; x < size; ++x)
                picture.setPixel(x, y, m_noise = m_noise * 1664525 + 1013904223);
        EXPECT_TRUE(picture.save(path, "JPG", 95));
        return path;
    }
    void MakePictureOfYesterday(const QString& name, int size = 400)
    {
        QFile file(MakePicture(name, size));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite)
            && file.setFileTime(QDateTime::currentDateTime().addDays(-1), QFileDevice::FileModificationTime));
    }
    [[nodiscard]] DirEntryRefCountPtr Here(const QString& name) const
    {
        return m_data.GetEntryForPath(m_folder.filePath(u"here/"_s + name));
    }

    // Somebody who answers every question about a file by the button with this text.
    [[nodiscard]] static std::unique_ptr<QTimer> AnswerWith(int text, int& questions)
    {
        auto person = std::make_unique<QTimer>();
        QObject::connect(person.get(), &QTimer::timeout, [text, &questions] {
            if (const QWidget* const question = QApplication::activeModalWidget())
                for (QPushButton* const button : question->findChildren<QPushButton*>())
                    if (button->text() == orv::Str(text) && question->findChild<QCheckBox*>()) {
                        ++questions;
                        return button->click();
                    }
        });
        person->start(100);
        return person;
    }

    mutable CDataManager m_data{{}};
    std::unique_ptr<COnlineAccountInfo> m_account;
    QStringList m_failures;
    bool m_arePairsRead = false; // they take the place of those that are added before
    unsigned m_noise = 1;
};

TEST_F(OnlineStorage, BringsAFolderUpAndDownTheSame)
{
    const QStringList names{u"Trip/a & b.jpg"_s, u"Trip/день.jpg"_s, u"Trip/deep/c.jpg"_s};
    for (const QString& name : names)
        MakePicture(name);
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"Trip"_s)}), Model().GetRoot());
    EXPECT_EQ(Names(), QStringList(u"Trip"_s)); // at once
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    ASSERT_TRUE(Waits([&] { return Model().GetItem(Item(u"Trip"_s)).folderId != 0; }));
    Load(Item(u"Trip"_s));
    EXPECT_EQ(Names(u"Trip"_s), QStringList({u"a & b.jpg"_s, u"deep"_s, u"день.jpg"_s}));
    EXPECT_EQ(Model().GetChildren(Item(u"Trip"_s))[0]->GetWidth(), 400);

    QDir().mkpath(m_folder.filePath(u"here/back"_s));
    Model().DownloadEntries(nullptr, CDirRefTable({Item(u"Trip"_s)}), Here(u"back"_s));
    ASSERT_TRUE(WaitsFor(TransferKind::Download, Finished));
    for (const QString& name : names)
        EXPECT_EQ(Read(m_folder.filePath(u"here/back/"_s + name)), Read(m_folder.filePath(u"here/"_s + name)));
    EXPECT_EQ(m_failures, QStringList());
    EXPECT_TRUE(Control()[u"problems"].toArray().isEmpty());
}

TEST_F(OnlineStorage, AsksAboutAFileThatAnotherComputerHasPutThere)
{
    for (const char* const name : {"hill.jpg", "lake.jpg", "sea.jpg"})
        MakePicture(QString::fromLatin1(name), 40);
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"hill.jpg"_s)}), Item({}));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    Load(Item({}));
    Control(R"({"copy": {"lake.jpg": "hill.jpg"}})");

    QWidget owner;
    int questions = 0;
    const auto person = AnswerWith(17421, questions); // "Cancel"
    Model().UploadEntries(&owner, CDirRefTable({Here(u"lake.jpg"_s)}), Item({}));
    EXPECT_EQ(questions, 1);
    EXPECT_EQ(Model().Transfers().GetAll(TransferKind::Upload).size(), 1U);

    m_process.kill(); // without the service, it waits for its turn
    m_process.waitForFinished();
    Model().UploadEntries(&owner, CDirRefTable({Here(u"sea.jpg"_s)}), Item({}));
    EXPECT_EQ(Model().Transfers().GetAll(TransferKind::Upload).size(), 2U);
}

TEST_F(OnlineStorage, ACameraFileComesBesideTheSidecarOfAJpeg)
{
    m_account->Options().Get<orv::COnlineOptions>()->uploadType = int(UploadType::Original);
    MakePicture(u"lake.NEF"_s);
    MakePicture(u"back/lake.jpg"_s);
    ASSERT_TRUE(orv::ReplaceFile(m_folder.filePath(u"here/back/lake.xmp"_s), "of the JPEG"));
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"lake.NEF"_s)}), Item({}));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    Model().DownloadEntries(nullptr, CDirRefTable({Item(u"lake.NEF"_s)}), Here(u"back"_s));
    ASSERT_TRUE(WaitsFor(TransferKind::Download, Finished));
    EXPECT_EQ(Read(m_folder.filePath(u"here/back/lake_2.NEF"_s)), Read(m_folder.filePath(u"here/lake.NEF"_s)));
    EXPECT_EQ(Read(m_folder.filePath(u"here/back/lake.xmp"_s)), "of the JPEG");
}

TEST_F(OnlineStorage, PicturesOfOneNameFromSeveralFoldersComeBesideEachOther)
{
    MakePicture(u"a/lake.jpg"_s);
    MakePicture(u"b/lake.jpg"_s);
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"a"_s), Here(u"b"_s)}), Item({}));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    for (const QString& folder : {u"a"_s, u"b"_s})
        Load(Item(folder));

    QDir().mkpath(m_folder.filePath(u"here/back"_s));
    for (const QString& name : {u"a/lake.jpg"_s, u"b/lake.jpg"_s}) // which is chosen while the first is on its way
        Model().DownloadEntries(nullptr, CDirRefTable({Item(name)}), Here(u"back"_s));
    ASSERT_TRUE(WaitsFor(TransferKind::Download, Finished));
    EXPECT_EQ(
        QDir(m_folder.filePath(u"here/back"_s)).entryList(QDir::Files), QStringList({u"lake.jpg"_s, u"lake_2.jpg"_s}));
    EXPECT_EQ(Read(m_folder.filePath(u"here/back/lake.jpg"_s)), Read(m_folder.filePath(u"here/a/lake.jpg"_s)));
    EXPECT_EQ(Read(m_folder.filePath(u"here/back/lake_2.jpg"_s)), Read(m_folder.filePath(u"here/b/lake.jpg"_s)));
}

TEST_F(OnlineStorage, GoesOnAfterARestart)
{
    MakePicture(u"large.jpg"_s, 3000);
    const auto countBlocks
        = [this] { return std::ranges::count(Control()[u"requests"].toArray(), QJsonValue(u"UploadBlock"_s)); };
    Control(R"({"delay": 0.05})");
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"large.jpg"_s)}), Model().GetRoot());
    ASSERT_TRUE(Waits([&] { return countBlocks() > 10; }));
    m_account.reset(); // the program ends
    Control(R"({"delay": 0})");
    Begin();
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Paused));
    const OnlineTransfer paused = Model().Transfers().GetAll(TransferKind::Upload)[0];
    EXPECT_GE(paused.doneBytes, 9 * 65'536); // two are on their way
    Model().Transfers().Apply(TransferKind::Upload, {1}, TransferAction::Resume);
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    EXPECT_LT(countBlocks(), paused.totalBytes / 65'536 + 10); // none of them twice, but for those on their way
}

TEST_F(OnlineStorage, GoesBesideAFileThatHasComeWhileItWaited)
{
    MakePictureOfYesterday(u"sea.jpg"_s);
    MakePicture(u"hill.jpg"_s, 40);
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"hill.jpg"_s)}), Item({}));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    Control(R"({"delay": 0.5})");
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"sea.jpg"_s)}), Item({}));
    m_account.reset(); // the program ends
    Control(R"({"delay": 0, "copy": {"sea.jpg": "hill.jpg"}})");
    Begin();
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Paused));
    Model().Transfers().Apply(TransferKind::Upload, {1}, TransferAction::Resume);
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    Load(Item({}));
    EXPECT_EQ(Names(), QStringList({u"hill.jpg"_s, u"sea 2.jpg"_s, u"sea.jpg"_s}));
    EXPECT_EQ(Model().GetItem(Item(u"sea.jpg"_s)).size, Model().GetItem(Item(u"hill.jpg"_s)).size);
}

TEST_F(OnlineStorage, GoesBesideAFileThatHasComeWhileItTravelled)
{
    m_account->Options().Get<orv::COnlineOptions>()->allowUploadOfAllFileTypes = true;
    for (const QString& kind : {u".jpg"_s, u".txt"_s}) { // the service has no small picture of a document
        const QString sea = u"sea"_s + kind, hill = u"hill"_s + kind;
        MakePictureOfYesterday(sea, 2000);
        MakePicture(hill, 40);
        Model().UploadEntries(nullptr, CDirRefTable({Here(hill)}), Item({}));
        ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
        Control(R"({"delay": 0.1})");
        Model().UploadEntries(nullptr, CDirRefTable({Here(sea)}), Item({}));
        ASSERT_TRUE(Waits([&] { return Model().Transfers().GetAll(TransferKind::Upload).back().doneBytes > 0; }));
        Control(uR"({"delay": 0, "copy": {"%1": "%2"}})"_s.arg(sea, hill).toUtf8());
        ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
        Load(Item({}));
        EXPECT_TRUE(Names().contains(u"sea 2"_s + kind)) << Names().join(u' ').toStdString();
        EXPECT_EQ(Model().GetItem(Item(sea)).size, Model().GetItem(Item(hill)).size);
    }
}

// Uploads arrive beside their places: in a folder, or as a file when the account may have no more folders.
class OnlineArrival
    : public OnlineStorage
    , public testing::WithParamInterface<int> {
protected:
    void SetUp() override
    {
        OnlineStorage::SetUp();
        Control(QByteArray(R"({"account": {"folders": )") + QByteArray::number(GetParam()) + "}}");
        m_account.reset(); // who signs in hears of it
        Begin();
    }
};
INSTANTIATE_TEST_SUITE_P(MostFolders, OnlineArrival, testing::Values(1000, 0));

// What comes while its last block travels is safe, too.
TEST_P(OnlineArrival, ReplacesOnlyWhatThePersonHasSeen)
{
    m_account->Options().Get<orv::COnlineOptions>()->uploadType = int(UploadType::Original);
    MakePictureOfYesterday(u"sea.jpg"_s);
    MakePicture(u"hill.jpg"_s, 40);
    MakePicture(u"lake.jpg"_s, 80);
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"hill.jpg"_s), Here(u"lake.jpg"_s)}), Item({}));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));

    QWidget owner;
    int questions = 0;
    const auto person = AnswerWith(122052, questions); // "Replace"
    const auto count
        = [this] { return std::ranges::count(Control()[u"requests"].toArray(), QJsonValue(u"CreateUpload"_s)); };
    const auto upload = [&](const QString& fromOthers) {
        Control(R"({"slow": {"CreateUpload": 1.5}})");
        const auto before = count();
        Model().UploadEntries(&owner, CDirRefTable({Here(u"sea.jpg"_s)}), Item({}));
        EXPECT_TRUE(Waits([&] { return count() > before; }));
        if (!fromOthers.isEmpty())
            Control(uR"({"copy": {"sea.jpg": "%1"}})"_s.arg(fromOthers).toUtf8());
        EXPECT_TRUE(WaitsFor(TransferKind::Upload, Finished));
        Load(Item({}));
        return QFileInfo(m_folder.filePath(u"here/"_s + (fromOthers.isEmpty() ? u"sea.jpg"_s : fromOthers))).size();
    };
    const auto size = [this] { return int64_t(Model().GetItem(Item(u"sea.jpg"_s)).size); };
    EXPECT_EQ(upload(u"hill.jpg"_s), size());
    EXPECT_EQ(questions, 0);
    EXPECT_EQ(upload(u"lake.jpg"_s), size()); // the person has agreed to replace the other one
    EXPECT_EQ(upload({}), size());
    EXPECT_EQ(questions, 2);
    EXPECT_EQ(Names(), QStringList({u"hill.jpg"_s, u"lake.jpg"_s, u"sea 2.jpg"_s, u"sea 3.jpg"_s, u"sea.jpg"_s}));

    EXPECT_TRUE(Waits([this] { // nothing is left of the way there
        std::promise<size_t> items;
        m_account->Client().GetStorage().GetAssetsAndSubFolders(
            GetOnlineRootPath(m_account->Client().GetLogin().GetUserId()), [&items](const COSAccessResults& results) {
                items.set_value(results.assets.size() + results.folders.size());
            });
        return items.get_future().get() == 5;
    }));
}

TEST_P(OnlineArrival, WhatHasOnlyArrivedTakesItsPlaceAfterARestart)
{
    MakePicture(u"sea.jpg"_s);
    Control(R"({"refuse": ["MoveMultiOnlineAssets", "RenameOnlineAsset"]})");
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"sea.jpg"_s)}), Item({}));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Failed));
    m_account.reset(); // the program ends
    Control(R"({"refuse": ["UploadBlock"]})");
    Begin();
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Failed));
    EXPECT_EQ(Names(), QStringList());
    Model().Transfers().Apply(TransferKind::Upload, {1}, TransferAction::Retry);
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    Load(Item({}));
    EXPECT_EQ(Names(), QStringList(u"sea.jpg"_s));
}

// The name was free again for the second one while the first had failed.
TEST_P(OnlineArrival, TwoOfOneNameThatHaveOnlyArrivedBothStay)
{
    m_account->Options().Get<orv::COnlineOptions>()->uploadType = int(UploadType::Original);
    MakePictureOfYesterday(u"a/sea.jpg"_s, 40);
    MakePicture(u"b/sea.jpg"_s, 80);
    Control(R"({"refuse": ["MoveMultiOnlineAssets", "RenameOnlineAsset"]})");
    for (const QString& name : {u"a/sea.jpg"_s, u"b/sea.jpg"_s}) {
        Model().UploadEntries(nullptr, CDirRefTable({Here(name)}), Item({}));
        ASSERT_TRUE(WaitsFor(TransferKind::Upload, Failed));
    }
    Control(R"({"refuse": [], "slow": {"GetAssetsAndSubFolders": 1}})"); // these don't know yet what arrives meanwhile
    Model().Transfers().Apply(TransferKind::Upload, {1, 2}, TransferAction::Retry);
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    Load(Item({}));
    EXPECT_EQ(Names(), QStringList({u"sea 2.jpg"_s, u"sea.jpg"_s}));
    EXPECT_NE(Model().GetItem(Item(u"sea.jpg"_s)).size, Model().GetItem(Item(u"sea 2.jpg"_s)).size);
}

// The service says no in the middle, and the person gives up.
TEST_P(OnlineArrival, WhatIsReplacedIsNeverMissing)
{
    m_account->Options().Get<orv::COnlineOptions>()->uploadType = int(UploadType::Original);
    MakePictureOfYesterday(u"a/sea.jpg"_s, 40);
    MakePicture(u"b/sea.jpg"_s, 80);
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"a/sea.jpg"_s)}), Item({}));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    Load(Item({}));
    const uint64_t size = Model().GetItem(Item(u"sea.jpg"_s)).size;

    QWidget owner;
    int questions = 0;
    const auto person = AnswerWith(122052, questions); // "Replace"
    const auto count = [this](const QString& operation) {
        return std::ranges::count(Control()[u"requests"].toArray(), QJsonValue(operation));
    };
    const auto countSteps = [&] { return count(u"RenameOnlineAsset"_s) + count(u"MoveMultiOnlineAssets"_s); };
    const auto before = countSteps();
    Control(R"({"slow": {"RenameOnlineAsset": 1.5}, "refuse": ["MoveMultiOnlineAssets"]})");
    Model().UploadEntries(&owner, CDirRefTable({Here(u"b/sea.jpg"_s)}), Item({}));
    ASSERT_TRUE(Waits([&] { return countSteps() > before; }));
    Control(R"({"refuse": ["MoveMultiOnlineAssets", "RenameOnlineAsset"]})");
    ASSERT_TRUE(Waits([&] { return Model().Transfers().GetAll(TransferKind::Upload).back().state == Failed; }));
    Model().Transfers().Apply(TransferKind::Upload, {2}, TransferAction::Cancel);
    Load(Item({}));
    ASSERT_EQ(Names().size(), 1);
    EXPECT_EQ(Model().GetItem(Item(Names()[0])).size, size);
}

// Pages about a folder are asked for by its number.
TEST_F(OnlineStorage, FoldersThatWereMadeOrCopiedGetTheirNumbers)
{
    MakePicture(u"year/month/day/a.jpg"_s, 40);
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"year"_s)}), Item({}));
    const auto number = [this](const QString& folder) { return Model().GetItem(Item(folder)).folderId; };
    ASSERT_TRUE(Waits([&] { return number(u"year"_s) > 0 && number(u"year/month/day"_s) > 0; }));
    Model().CopyOrMove(nullptr, CDirRefTable({Item(u"year/month/day"_s)}), Item({}), false);
    ASSERT_TRUE(Waits([&] { return number(u"day"_s) > 0; }));
    EXPECT_NE(number(u"day"_s), number(u"year/month/day"_s));
}

TEST_F(OnlineStorage, ChangesOnlyWhatTheServiceAgreesTo)
{
    for (const char* const name : {"a.jpg", "b.jpg", "c.jpg"})
        MakePicture(QString::fromLatin1(name), 40);
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"a.jpg"_s), Here(u"b.jpg"_s), Here(u"c.jpg"_s)}), Item({}));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    const auto done = [this](const QString& problem) {
        if (!problem.isEmpty())
            m_failures << problem;
    };
    const auto rename
        = [&](const DirEntryRefCountPtr& item, const QString& name) { Model().Rename(item->GetPath(), name, done); };
    Model().CreateFolder(Item({})->GetPath() + u"/Trip"_s, done);
    ASSERT_TRUE(Waits([&] { return Names().contains(u"Trip"_s) && !Model().IsLoading(Item({})); }));
    const DirEntryRefCountPtr a = Item(u"a.jpg"_s);
    rename(a, u"new & old.jpg"_s);
    ASSERT_TRUE(Waits([&] { return a->GetName() == u"new & old.jpg"; })); // it is the same entry
    Model().CopyOrMove(nullptr, CDirRefTable({a, Item(u"b.jpg"_s)}), Item(u"Trip"_s), true);
    ASSERT_TRUE(Waits([&] { return Names() == QStringList({u"Trip"_s, u"c.jpg"_s}); }));
    EXPECT_TRUE(Waits([&] { return a->GetParent() == Item(u"Trip"_s); }));
    Model().CopyOrMove(nullptr, CDirRefTable({Item(u"c.jpg"_s)}), Item(u"Trip"_s), false);
    ASSERT_TRUE(Waits([&] { return Names(u"Trip"_s).size() == 3; }));

    Control(R"({"refuse": ["DeleteMultiOnlineAssets", "RenameOnlineAsset"]})");
    Model().Delete({Item(u"c.jpg"_s)->GetPath()}, done);
    ASSERT_TRUE(Waits([&] { return m_failures.size() == 1; }));
    EXPECT_TRUE(m_failures[0].contains(u"c.jpg"));
    rename(Item(u"c.jpg"_s), u"d.jpg"_s);
    ASSERT_TRUE(Waits([&] { return m_failures.size() == 2; }));
    rename(Item(u"c.jpg"_s), u"c.png"_s); // not even asked for
    rename(Item(u"Trip"_s), QString(101, u'x'));
    EXPECT_EQ(m_failures.size(), 4);
    EXPECT_EQ(Names(), QStringList({u"Trip"_s, u"c.jpg"_s}));
    Control(R"({"refuse": []})");
    Model().Delete({Item(u"Trip"_s)->GetPath()}, done);
    ASSERT_TRUE(Waits([&] { return Names() == QStringList(u"c.jpg"_s); }));
    Load(Item({}));
    EXPECT_EQ(Names(), QStringList(u"c.jpg"_s)); // the service says the same

    Control(R"({"refuse": ["RenameOnlineAsset"], "copy": {"sea.jpg": "c.jpg"}})"); // another computer was there
    rename(Item(u"c.jpg"_s), u"d.jpg"_s);
    EXPECT_TRUE(Waits([&] { return Names().contains(u"sea.jpg"_s); }));
    rename(Item(u"gone.jpg"_s), u"d.jpg"_s);
    EXPECT_TRUE(m_failures.last().contains(orv::Str(295506)));
}

TEST_F(OnlineStorage, UploadsStayTogetherWhenTheirFolderGetsAnotherName)
{
    for (const char* const name : {"Trip/a.jpg", "Trip/b.jpg", "Trip/c.jpg", "Trip/d.jpg", "Trip/e.jpg", "Trip/f.jpg"})
        MakePicture(QString::fromLatin1(name), 40);
    const auto rename = [&] {
        Model().Rename(Item(u"Trip"_s)->GetPath(), u"Journey"_s, [this](const QString& problem) {
            if (!problem.isEmpty())
                m_failures << problem;
        });
    };
    Control(R"({"delay": 0.3})");
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"Trip"_s)}), Item({}));
    const auto count = [this](OnlineTransferState state) {
        return std::ranges::count(Model().Transfers().GetAll(TransferKind::Upload), state, &OnlineTransfer::state);
    };
    ASSERT_TRUE(Waits([&] { return count(Finished) > 0; }));
    rename(); // while others travel
    EXPECT_EQ(m_failures.size(), 1);
    Control(R"({"delay": 0, "refuse": ["UploadBlock"]})");
    ASSERT_TRUE(Waits([&] { return count(Finished) + count(Failed) == 6; }));
    EXPECT_GT(count(Failed), 0);
    Control(R"({"refuse": []})");
    rename();
    const auto isInJourney = [](const OnlineTransfer& each) { return each.onlinePath.startsWith(u"Journey/"); };
    ASSERT_TRUE(
        Waits([&] { return std::ranges::all_of(Model().Transfers().GetAll(TransferKind::Upload), isInJourney); }));
    Model().Transfers().Apply(TransferKind::Upload, {1, 2, 3, 4, 5, 6}, TransferAction::Retry);
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    Load(Item({}));
    Load(Item(u"Journey"_s));
    EXPECT_EQ(Names(), QStringList(u"Journey"_s));
    EXPECT_EQ(Names(u"Journey"_s).size(), 6);
}

TEST_F(OnlineStorage, OfSeveralWithOneNameOnlyOneReplaces)
{
    for (const char* const name : {"a/lake.jpg", "b/lake.jpg", "c/lake.jpg"})
        MakePicture(QString::fromLatin1(name), 40);
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"a"_s), Here(u"b"_s), Here(u"c"_s)}), Item({}));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    for (const QString& folder : {u"a"_s, u"b"_s, u"c"_s})
        Load(Item(folder));

    const DirEntryRefCountPtr first = Item(u"a/lake.jpg"_s), replaced = Item(u"c/lake.jpg"_s);
    CDirRefTable gone;
    BrowseHostCallbacks windows;
    windows.OnDirEntriesDeleted = [&gone](const CDirRefTable& entries) { gone.MergeNew(entries); };
    InstallBrowseHostCallbacks(windows);
    QWidget owner;
    int questions = 0;
    const auto person = AnswerWith(122052, questions); // "Replace"
    Model().CopyOrMove(&owner, CDirRefTable({first, Item(u"b/lake.jpg"_s)}), Item(u"c"_s), true);
    ASSERT_TRUE(Waits([&] { return m_failures.size() == 1; }));
    EXPECT_EQ(questions, 1);
    for (const QString& folder : {u"a"_s, u"b"_s, u"c"_s})
        Load(Item(folder));
    EXPECT_EQ(Names(u"a"_s) + Names(u"b"_s) + Names(u"c"_s), QStringList({u"lake.jpg"_s, u"lake.jpg"_s}));
    EXPECT_EQ(first->GetParent(), Item(u"c"_s));
    EXPECT_GE(gone.Find(replaced), 0); // lists don't show it any more
    InstallBrowseHostCallbacks({});
}

TEST_F(OnlineStorage, SynchronisesTwiceAndSendsNothingTheSecondTime)
{
    MakePicture(u"pair/a.jpg"_s);
    MakePicture(u"pair/deep/b.jpg"_s);
    MakePicture(u"pair/[Developed]/a.jpg"_s); // made of its picture
    MakePicture(u"pair/old.jpg"_s);
    ASSERT_TRUE(QFile::rename(m_folder.filePath(u"here/pair/old.jpg"_s), m_folder.filePath(u"here/pair/old.mov"_s)));
    const int id = Model().GetSyncList().Add({.localPath = m_folder.filePath(u"here/pair"_s),
        .onlinePath = u"New/Pair"_s, // is made
        .direction = COnlineSyncFolderRec::Direction::Both});
    const auto sync = [&] {
        bool isDone = false;
        const auto ended = QObject::connect(&Model(), &COnlineModel::SyncEnded, [&](bool done) { isDone = done; });
        EXPECT_TRUE(Model().StartSync({id}));
        EXPECT_TRUE(Waits([&] { return !Model().IsSyncing(); }));
        QObject::disconnect(ended);
        return isDone;
    };
    const auto countTransfers = [this] {
        const QJsonArray requests = Control()[u"requests"].toArray();
        return std::ranges::count(requests, QJsonValue(u"CreateUpload"_s))
            + std::ranges::count(requests, QJsonValue(u"CreateDownload"_s));
    };
    EXPECT_TRUE(sync());
    EXPECT_EQ(countTransfers(), 2);
    ASSERT_EQ(m_failures.size(), 1); // the film stays here, which is told once
    EXPECT_TRUE(m_failures.takeFirst().contains(u"old.mov"));
    Load(Item(u"New"_s));
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"pair/[Developed]"_s)}), Item(u"New/Pair"_s));
    ASSERT_TRUE(Waits([&] { return countTransfers() == 3; }) && WaitsFor(TransferKind::Upload, Finished));
    EXPECT_TRUE(sync()); // what somebody has put there doesn't replace what is here
    EXPECT_EQ(countTransfers(), 3);
    ASSERT_TRUE(QFile::remove(m_folder.filePath(u"here/pair/a.jpg"_s)));
    EXPECT_TRUE(sync());
    EXPECT_TRUE(QFile::exists(m_folder.filePath(u"here/pair/a.jpg"_s)));
    EXPECT_EQ(m_failures, QStringList());

    // What may not go up any more isn't missing here.
    const QString notes = m_folder.filePath(u"here/pair/notes.txt"_s);
    ASSERT_TRUE(QFile::copy(m_folder.filePath(u"here/pair/a.jpg"_s), notes));
    auto& takesAll = m_account->Options().Get<orv::COnlineOptions>()->allowUploadOfAllFileTypes;
    const auto before = countTransfers();
    for (const bool takes : {true, false}) {
        takesAll = takes;
        EXPECT_TRUE(sync());
        EXPECT_EQ(countTransfers(), before + 1);
    }

    // Who develops a camera file changes what lies beside it.
    const QString cameraFile = m_folder.filePath(u"here/pair/a.dng"_s);
    ASSERT_EQ(QProcess::execute(
                  u"../../../../tools/make-camera-file"_s, {u"xc:#c03030"_s, cameraFile, u"--size"_s, u"300x200"_s}),
        0);
    EXPECT_TRUE(sync());
    QFile sidecar(m_folder.filePath(u"here/pair/a.xmp"_s));
    ASSERT_TRUE(sidecar.open(QFile::WriteOnly)
        && sidecar.setFileTime(QDateTime::currentDateTime().addSecs(5), QFileDevice::FileModificationTime));
    sidecar.close();
    for (int i = 0; i < 2; ++i) {
        const auto sent = countTransfers();
        EXPECT_TRUE(sync());
        EXPECT_EQ(countTransfers(), sent + (i == 0));
    }
}

TEST_F(OnlineStorage, TheFirstSynchronisationAsksBeforeItReplacesWhatIsOnline)
{
    MakePictureOfYesterday(u"Trip/a.jpg"_s, 40); // of another camera
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"Trip"_s)}), Item({}));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    const QString picture = MakePicture(u"mine/a.jpg"_s, 60);
    MakePicture(u"mine/b.jpg"_s, 40);
    const int id = Model().GetSyncList().Add({.localPath = m_folder.filePath(u"here/mine"_s), .onlinePath = u"Trip"_s});
    const auto getWidth = [&] {
        Load(Item(u"Trip"_s));
        return Model().GetItem(Item(u"Trip/a.jpg"_s)).pixels.width();
    };
    const auto sync = [&](int answer) {
        int questions = 0;
        const auto person = AnswerWith(answer, questions);
        EXPECT_TRUE(Model().StartSync({id}));
        EXPECT_TRUE(Waits([&] { return !Model().IsSyncing(); }));
        return questions;
    };
    EXPECT_EQ(sync(17421), 1); // "Cancel"
    EXPECT_EQ(Names(u"Trip"_s), QStringList(u"a.jpg"_s));
    EXPECT_EQ(m_failures, QStringList());
    EXPECT_EQ(sync(122053), 1); // "Skip"
    EXPECT_EQ(getWidth(), 40);
    EXPECT_EQ(Names(u"Trip"_s), QStringList({u"a.jpg"_s, u"b.jpg"_s}));
    ASSERT_EQ(m_failures.size(), 1);
    EXPECT_TRUE(m_failures.takeFirst().contains(u"a.jpg"));
    const auto setTime = [](const QString& path, int seconds) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite)
            && file.setFileTime(QDateTime::currentDateTime().addSecs(seconds), QFileDevice::FileModificationTime));
    };
    setTime(MakePicture(u"mine/b.jpg"_s, 80), 5);
    EXPECT_EQ(sync(122052), 1); // "Replace" only what was skipped: the other one was changed here
    EXPECT_EQ(getWidth(), 60);
    EXPECT_EQ(Model().GetItem(Item(u"Trip/b.jpg"_s)).pixels.width(), 80);

    // From then on, what was changed here goes up, also to the folder's new name.
    Model().Rename(Item(u"Trip"_s)->GetPath(), u"Rome"_s, [](const QString&) {});
    ASSERT_TRUE(Waits([&] { return Model().GetSyncList().Get(id).onlinePath == u"Rome"; }));
    MakePicture(u"mine/a.jpg"_s, 80);
    setTime(picture, 5);
    EXPECT_EQ(sync(122052), 0);
    Load(Item(u"Rome"_s));
    EXPECT_EQ(Model().GetItem(Item(u"Rome/a.jpg"_s)).pixels.width(), 80);
    EXPECT_EQ(m_failures, QStringList());

    // What is compared now says nothing of a folder that the pair gets meanwhile.
    ASSERT_TRUE(Model().StartSync({id}));
    Model().GetSyncList().Update(id, {.localPath = m_folder.filePath(u"here/mine"_s), .onlinePath = u"Paris"_s});
    ASSERT_TRUE(Waits([&] { return !Model().IsSyncing(); }));
    EXPECT_EQ(Model().GetSyncList().Get(id).lastUploadType, 0);
}

TEST_F(OnlineStorage, TheFirstSynchronisationAsksBeforeItReplacesWhatIsHere)
{
    MakePicture(u"Trip/a.jpg"_s, 40);
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"Trip"_s)}), Item({}));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    MakePictureOfYesterday(u"mine/a.jpg"_s, 60); // of another camera
    const int id = Model().GetSyncList().Add({.localPath = m_folder.filePath(u"here/mine"_s),
        .onlinePath = u"Trip"_s,
        .direction = COnlineSyncFolderRec::Direction::Both});
    for (const auto& [answer, width] : {std::pair(122053, 60), std::pair(122052, 40)}) { // "Skip", "Replace"
        int questions = 0;
        const auto person = AnswerWith(answer, questions);
        EXPECT_TRUE(Model().StartSync({id}));
        EXPECT_TRUE(Waits([&] { return !Model().IsSyncing(); }));
        EXPECT_EQ(questions, 1);
        EXPECT_EQ(QImage(m_folder.filePath(u"here/mine/a.jpg"_s)).width(), width);
    }
}

TEST_F(OnlineStorage, ProposesAnOnlineFolderThatNoOtherPairHas)
{
    Model().GetSyncList().Add({.localPath = u"/2024/Trip"_s, .onlinePath = u"Trip"_s});
    const COnlineSyncFolderDlg dialog(nullptr, Model(), {.localPath = u"/2025/trip"_s}, true);
    EXPECT_EQ(dialog.findChild<QLineEdit*>(u"SyncOnlineFolder"_s)->text(), u"trip 2"_s);
}

TEST_F(OnlineStorage, TheListOfPairsFollowsWhenASessionIsRenewed)
{
    COnlineSyncList& pairs = Model().GetSyncList();
    for (const QString& name : {u"Rome"_s, u"Bern"_s})
        pairs.Add({.localPath = u"/here/"_s + name, .onlinePath = name});
    pairs.Remove(1);
    Model().SaveSyncList();
    COnlineSyncManageDlg dialog(nullptr, Model());
    const auto* const list = dialog.findChild<QTreeWidget*>();
    list->topLevelItem(0)->setSelected(true);
    Model().OnSignedIn();
    ASSERT_TRUE(Waits([&] { return pairs.GetIds() == std::vector{1}; })); // they count from 1 again
    ASSERT_EQ(list->topLevelItemCount(), 1);
    EXPECT_NO_THROW(list->topLevelItem(0)->setSelected(true));
    EXPECT_EQ(list->topLevelItem(0)->text(1), u"Bern");
}

TEST_F(OnlineStorage, MirrorsFoldersThatAreGoneAndNamesThatAreTooLong)
{
    const QString longName = QString(120, u'x') + u".jpg"_s, shortened = QString(100, u'x') + u".jpg"_s;
    MakePicture(u"pair/"_s + longName, 40);
    MakePicture(u"pair/deep/er/b.jpg"_s, 40);
    MakePicture(u"pair/12:30\\.jpg"_s, 40); // the service can't keep a backslash
    COnlineSyncFolderRec pair{.localPath = m_folder.filePath(u"here/pair"_s),
        .onlinePath = u"Pair"_s,
        .direction = COnlineSyncFolderRec::Direction::Up,
        .mirrors = true,
        .uploadType = int(UploadType::Original)};
    const int id = Model().GetSyncList().Add(pair);
    const auto sync = [&] {
        EXPECT_TRUE(Model().StartSync({id}));
        EXPECT_TRUE(Waits([&] { return !Model().IsSyncing(); }));
    };
    sync();
    ASSERT_EQ(m_failures.size(), 1);
    EXPECT_TRUE(m_failures[0].contains(u"12:30"));
    EXPECT_EQ(Names(u"Pair"_s), QStringList({u"deep"_s, shortened}));
    ASSERT_TRUE(QDir(m_folder.filePath(u"here/pair/deep"_s)).removeRecursively());
    sync();
    EXPECT_EQ(Names(u"Pair"_s), QStringList(shortened));

    pair.direction = COnlineSyncFolderRec::Direction::Down; // the same file, by two names
    Model().GetSyncList().Update(id, pair);
    MakePicture(u"pair/alone.jpg"_s, 40);
    sync();
    EXPECT_EQ(QDir(pair.localPath).entryList(QDir::Files).size(), 2);

    const auto countRequests = [this] { return Control()[u"requests"].toArray().size(); };
    Control(R"({"slow": {"GetAssetsAndSubFolders": 1}})");
    const auto before = countRequests();
    Model().Refresh(Item(u"Pair"_s)); // it doesn't know yet what another computer puts there
    ASSERT_TRUE(Waits([&] { return countRequests() > before; }));
    Control(R"({"copy": {"Pair/new.jpg": "Pair/)" + shortened.toLatin1() + R"("}})");
    sync();
    EXPECT_TRUE(QFile::exists(pair.localPath + u"/new.jpg"_s));
}

TEST_F(OnlineStorage, NamesWhatFailsAndGoesOnWithTheRest)
{
    for (const char* const name : {"full.jpg", "gone.jpg", "good.jpg"})
        MakePicture(QString::fromLatin1(name));
    const auto state = [this](const QString& name) {
        for (const OnlineTransfer& transfer : Model().Transfers().GetAll(TransferKind::Upload))
            if (transfer.name == name)
                return std::pair(transfer.state, transfer.message.isEmpty());
        return std::pair(New, true);
    };
    Control(R"({"account": {"space": 1000}})");
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"full.jpg"_s)}), Item({}));
    ASSERT_TRUE(Waits([&] { return state(u"full.jpg"_s) == std::pair(Failed, false); }));
    EXPECT_EQ(Names(), QStringList());
    Control(R"({"account": {"space": 100000000}})");
    Model().Transfers().Apply(TransferKind::Upload, {1}, TransferAction::Pause); // means nothing now
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"gone.jpg"_s)}), Item({}));
    Model().Transfers().Apply(TransferKind::Upload, {2}, TransferAction::Pause);
    ASSERT_TRUE(Waits([&] { return state(u"gone.jpg"_s).first == Paused; }));
    ASSERT_TRUE(QFile::remove(m_folder.filePath(u"here/gone.jpg"_s)));
    Model().Transfers().Apply(TransferKind::Upload, {2}, TransferAction::Resume);
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"good.jpg"_s), Here(u"full.jpg"_s)}), Item({}));
    ASSERT_TRUE(Waits([&] { return state(u"gone.jpg"_s) == std::pair(Failed, false); }));
    ASSERT_TRUE(
        Waits([&] { return state(u"good.jpg"_s).first == Finished && state(u"full.jpg"_s).first == Finished; }));
    EXPECT_EQ(Model().Transfers().GetAll(TransferKind::Upload).size(), 3U); // the second wish took up the first
}

TEST_F(OnlineStorage, TellsWhatFailsAfterARestart)
{
    const QString picture = MakePicture(u"gone.jpg"_s);
    Control(R"({"delay": 0.5})");
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"gone.jpg"_s)}), Item({}));
    m_account.reset(); // the program ends
    ASSERT_TRUE(QFile::remove(picture));
    Control(R"({"delay": 0})");
    Begin();
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Paused));
    Model().Transfers().Apply(TransferKind::Upload, {1}, TransferAction::Resume);
    ASSERT_TRUE(Waits([&] { return m_failures.size() == 1; }));
    EXPECT_TRUE(m_failures[0].contains(u"gone.jpg"));
}

TEST_F(OnlineStorage, KeepsWhatIsKnownWhenAnswersAreBad)
{
    MakePicture(u"a.jpg"_s, 40);
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"a.jpg"_s)}), Item({}));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished));
    Load(Item({}));
    int changes = 0;
    QObject::connect(&Model(), &COnlineModel::FoldersChanged, [&changes] { ++changes; });
    for (const char* const bad : {"cut", "html", "garble", "drop", "bomb"}) {
        m_failures.clear();
        Control(QByteArray("{\"") + bad + "\": [\"GetAssetsAndSubFolders\"]}");
        Model().Refresh(Item({}));
        EXPECT_TRUE(Waits([&] { return m_failures.size() == 1; }))
            << bad << ": " << m_failures.join(u' ').toStdString();
        EXPECT_EQ(Names(), QStringList(u"a.jpg"_s)) << bad;
        Control(QByteArray("{\"") + bad + "\": []}");
    }
    EXPECT_EQ(changes, 0) << "trees would ask again and again";
}

TEST_F(OnlineStorage, WaitsForALostServiceAndANewSession)
{
    MakePicture(u"large.jpg"_s, 3000);
    Control(R"({"delay": 0.05})");
    Model().UploadEntries(nullptr, CDirRefTable({Here(u"large.jpg"_s)}), Model().GetRoot());
    const auto now = [this] { return Model().Transfers().GetAll(TransferKind::Upload).at(0); };
    ASSERT_TRUE(Waits([&] { return now().doneBytes > 0; }));
    m_process.kill();
    m_process.waitForFinished();
    ASSERT_TRUE(QTest::qWaitFor([&] { return now().state == Failed; }, 180'000));
    EXPECT_FALSE(now().message.isEmpty());
    bool hasExpired = false;
    QObject::connect(m_account.get(), &COnlineAccountInfo::SessionExpired, [&] { hasExpired = true; });
    StartService({u"--port"_s, QString::number(m_service.api.port)}); // it doesn't know anybody any more
    ASSERT_TRUE(QTest::qWaitFor([&] { return hasExpired; }, 180'000));
    ASSERT_TRUE(m_account->SignIn(u"ann"_s, u"correct horse"_s, false));
    ASSERT_TRUE(WaitsFor(TransferKind::Upload, Finished)); // by itself
}
