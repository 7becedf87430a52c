// A real catalog over a real folder of pictures.
#pragma once

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Platform/FileName.h"

#include <QImage>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

#include <filesystem>
#include <thread>

using namespace Qt::StringLiterals;

// While another program has the catalog alone for a moment.
inline void AskWhileBusy(const CDatabaseAccess& database, const std::function<void()>& ask)
{
    CDBConnection other;
    ASSERT_TRUE(QTest::qWaitFor([&] { // what else this program asks ends first
        CConnectionManager::Get().CloseCatalog(database.GetPath());
        return other.Connect(database.GetPath(), CatalogAccess::Exclusive) == CatalogResult::Success;
    }));
    const std::jthread leaving([&other] {
        QTest::qSleep(100);
        EXPECT_EQ(other.Disconnect(), CatalogResult::Success);
    });
    ask();
}

class CatalogTest : public testing::Test {
protected:
    CatalogTest() { std::filesystem::create_directories(Pictures("below")); }
    ~CatalogTest() override
    {
        Close();
        std::filesystem::remove_all(home.path().toStdString());
    }

    [[nodiscard]] std::string Pictures(const std::string& name) const
    {
        return home.path().toStdString() + "/pictures/" + name;
    }
    void WritePicture(const std::string& name, int width = 60) const
    {
        QImage picture(width, 40, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        ASSERT_TRUE(picture.save(home.path() + u"/a.jpg"_s));
        std::filesystem::rename(home.path().toStdString() + "/a.jpg", Pictures(name));
    }

    void Open()
    {
        data = std::make_unique<CDataManager>(DataManagerInit{home.path() + u"/catalog"_s});
        ASSERT_TRUE(data->ConnectCatalog()) << data->GetConnectError().toStdString();
        manager = std::make_unique<CBrowseAndScanManager>(*data);
    }
    void Close()
    {
        manager.reset();
        data.reset();
    }
    [[nodiscard]] DirEntryRefCountPtr Entry(const std::string& name) const
    {
        return data->GetEntryForPath(orv::FromFileBytes(Pictures(name)));
    }

    void Scan(const std::string& folder = "", const CScanParam& scan = {}) { Scan(Entry(folder), scan); }
    void Scan(const DirEntryRefCountPtr& folder, const CScanParam& scan = {})
    {
        CBrowseParam param;
        param.entries.Add(folder);
        param.withSubfolders = true;
        const auto job = manager->BrowseAndScan({param}, scan, {});
        ASSERT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Finished; }, 20'000));
        EXPECT_EQ(job->GetFault().toStdString(), "");
    }
    std::set<std::string> Find(const CatalogQuery& query) const
    {
        std::set<std::string> names;
        EXPECT_EQ(RunCatalogQuery(*data, query, {},
                      [&](const CDirRefTable& found) {
                          for (const DirEntryRefCountPtr& entry : found)
                              names.insert(orv::ToFileBytes(entry->GetName()));
                          return true;
                      }),
            CatalogResult::Done);
        return names;
    }

    QTemporaryDir home;
    std::unique_ptr<CDataManager> data;
    std::unique_ptr<CBrowseAndScanManager> manager;
};
