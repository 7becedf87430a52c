#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/Files.h"
#include "Products/Mirell/Baskets/BasketFile.h"
#include "Products/Mirell/Baskets/CImageBasket.h"
#include "Products/Mirell/Baskets/CImageBasketGroup.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QSignalSpy>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

class Baskets : public testing::Test {
protected:
    void SetUp() override { Open(); }

    void Open()
    {
        m_baskets.reset(); // which writes
        m_baskets = std::make_unique<CImageBasketGroup>(m_window.m_dataManager, m_folder.path());
        m_failures = std::make_unique<QSignalSpy>(m_baskets.get(), &CImageBasketGroup::Failed);
        ASSERT_TRUE(QTest::qWaitFor([&] { return m_baskets->GetCount() > 0; }));
    }
    CDirRefTable Entries(std::initializer_list<const char*> names)
    {
        CDirRefTable entries;
        for (const char* const name : names)
            entries.Add(m_window.m_dataManager.GetEntryForPath(m_pictures.Path(QString::fromUtf8(name))));
        return entries;
    }
    [[nodiscard]] QString Names(int basket) const
    {
        QStringList names;
        for (const auto& entry : m_baskets->GetItems(basket))
            names << entry->GetName().chopped(4);
        return names.join(u' ');
    }

    TestPictures m_pictures;
    QTemporaryDir m_folder;
    TestWindow m_window;
    std::unique_ptr<CImageBasketGroup> m_baskets;
    std::unique_ptr<QSignalSpy> m_failures;
};

TEST_F(Baskets, ComeBackWithTheirTitlesAndOrder)
{
    m_baskets->Add(Entries({"red.jpg", "blue.jpg", "Holidays"})); // folders are no pictures
    m_baskets->Add(Entries({"blue.jpg", "green.jpg"}));
    m_baskets->NewBasket();
    m_baskets->Rename(1, u"  For\nMum "_s);
    m_baskets->Add(Entries({"green.jpg"}));
    m_baskets->NewBasket();
    m_baskets->Delete(2);
    Open();
    ASSERT_EQ(m_baskets->GetCount(), 2);
    EXPECT_EQ(Names(0), u"red blue green");
    EXPECT_EQ(Names(1), u"green");
    EXPECT_EQ(m_baskets->GetTitle(1), u"For Mum");
    EXPECT_EQ(m_baskets->GetActive(), 1);
    EXPECT_TRUE(m_failures->isEmpty());
}

TEST_F(Baskets, WhatIsntThereStaysUntilPeopleTakeItOut)
{
    const QString drive = u"/media/nobody/stick/far.jpg"_s, lineBreak = m_pictures.Path(u"a\nb.jpg"_s);
    CDirRefTable items = Entries({"red.jpg", "blue.jpg"});
    for (const QString& path : {drive, lineBreak})
        items.Add(m_window.m_dataManager.GetEntryForPath(path));
    m_baskets->SetItems(0, items);
    ASSERT_TRUE(orv::DeleteFile(m_pictures.Path(u"blue.jpg"_s)));
    Open();
    ASSERT_EQ(m_baskets->GetItems(0).GetCount(), 4);
    EXPECT_EQ(m_baskets->GetItems(0)[2]->GetPath(), drive);
    EXPECT_EQ(m_baskets->GetItems(0)[3]->GetPath(), lineBreak);

    m_baskets->LookForMissing();
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return m_baskets->GetMissing().gone == 2 && m_baskets->GetMissing().away == 1; }));
    m_baskets->RemoveGone();
    EXPECT_TRUE(QTest::qWaitFor([&] { return Names(0) == u"red far"; }));
}

TEST_F(Baskets, WhatIsPrivateIsForgottenWithThisRun)
{
    CDirRefTable items = Entries({"red.jpg"});
    items.Add(m_window.m_dataManager.GetEntryForPath(CPrivateFolderRoot::GetDataFolder() + u"/1/0.zip/secret.jpg"_s));
    m_baskets->SetItems(0, items);
    EXPECT_EQ(Names(0), u"red secret");
    Open();
    EXPECT_EQ(Names(0), u"red");
}

TEST_F(Baskets, ADamagedOneIsNamedAndLeftAlone)
{
    m_baskets->Add(Entries({"red.jpg"}));
    m_baskets->NewBasket();
    m_baskets->Add(Entries({"green.jpg"}));
    m_baskets.reset();
    QFile first(m_folder.filePath(u"001.basket"_s));
    const QByteArray damaged("\x89PNG\r\n\x1a\n");
    ASSERT_TRUE(first.open(QIODevice::WriteOnly) && first.write(damaged) == damaged.size());
    first.close();
    Open();
    EXPECT_EQ(Names(0), u"green");
    ASSERT_TRUE(QTest::qWaitFor([&] { return !m_failures->isEmpty(); }));
    EXPECT_TRUE(m_failures->front()[0].toString().contains(u"001.basket"));
    m_baskets->NewBasket();
    m_baskets.reset();
    ASSERT_TRUE(first.open(QIODevice::ReadOnly));
    EXPECT_EQ(first.readAll(), damaged);
}

TEST_F(Baskets, TheListAndItsBasketAreOne)
{
    CImageBasket list(m_window, *m_baskets, &m_window);
    m_baskets->Add(Entries({"red.jpg", "green.jpg", "blue.jpg"}));
    EXPECT_EQ(list.GetItemCount(), 3);
    list.GetListCtrl()->SetSelection({0}, 0);
    list.MoveSelectionTo(3);
    EXPECT_EQ(Names(0), u"green blue red");
    list.InsertEntries(0, Entries({"blue.jpg"}));
    EXPECT_EQ(Names(0), u"green blue red") << "each stands there once";
    EXPECT_EQ(list.GetSelection()[0]->GetName(), u"blue.jpg");
    list.RemoveSelected();
    EXPECT_EQ(Names(0), u"green red");
    list.ActivateSelection();
    EXPECT_EQ(m_window.m_opened.GetCount(), 2);

    m_baskets->NewBasket();
    EXPECT_EQ(list.GetItemCount(), 0);
    m_baskets->SetActive(0);
    EXPECT_EQ(list.GetItemCount(), 2);
    delete list.GetListCtrl();
}

} // namespace
