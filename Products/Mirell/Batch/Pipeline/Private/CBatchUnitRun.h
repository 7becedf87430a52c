// CBatchUnitRun: carries out one unit of the plan: decodes each page once, has it changed for every file, writes them.
#pragma once

#include "Common/Catalog/Model/CKeptVersions.h"
#include "Common/Threads/CMemoryGate.h"
#include "Products/Mirell/Batch/Pipeline/Private/BatchPlan.h"
#include "Products/Mirell/Batch/Pipeline/Private/CRunOriginals.h"

#include <atomic>
#include <set>

// What all threads of a run share.
struct BatchRunState {
    CDataManager& dataManager;
    const BatchJob& job;
    IBatchHost& host;
    const CRunDrives& drives;
    CRunOriginals originals;
    CKeptVersions versions;
    orv::CMemoryGate memory;
    std::atomic<bool> hasToEnd = false; // nothing more can be written
};

class CBatchUnitRun {
public:
    struct Outcome {
        std::vector<IndexedLine> log;
        FileChanges changes;
        QStringList written;
        QString stoppedBy;
    };

    CBatchUnitRun(BatchUnit unit, BatchRunState& run);
    Outcome Run();

private:
    using Part = PlannedFile::Part;

    struct Picture { // beside each source of the unit
        orv::FileInfo info;
        uint32_t format = 0;
        int pageCount = 1;
        std::set<int> savedPages;
        bool isWhole = true; // nothing of it is damaged, failed or was left out
    };
    struct File { // beside each file of the plan
        std::unique_ptr<orv::ImageSaver> saver = {};
        int pages = 0;
        bool hasFailed = false;
        bool isSafe = false;      // with what the catalog says of it
        bool isOwnWork = false;   // the tool has written it
        bool wasReadOnly = false; // the file that had the name
        orv::FileTime modified = orv::FileTime::None;
        QSize sizeBefore = {}, size = {}; // of the first page
        QTransform moved = {};            // its points
    };

    void RunInTurn(int source);
    void RunSource(int source);
    void RunPages(int source, orv::Image& image);
    struct Wish; // of a part: pages of the picture
    void RunPage(int source, orv::Image& image, int page, int area, const std::vector<const Wish*>& wanting);
    void RunOwnWork(size_t file, const Part& part);
    void WritePart(size_t file, const Part& part, orv::Image& image, orv::PageToSave ready, int page, QSize fullSize);
    int Write(size_t file, const Part& part, BatchPicture& picture, orv::PageToSave& page, bool hasOtherColours);
    int Open(size_t file);
    int MakeFolder(const QString& path);
    void Finish(size_t file);
    orv::Result<> BeforeReplacing(size_t file);
    void Arrive(size_t file);
    void RemoveSources();

    [[nodiscard]] bool MustStop() const { return m_run.hasToEnd || m_run.host.IsCancelled(); }
    [[nodiscard]] bool IsUnchanged(int source) const;
    [[nodiscard]] QString FindLostFolder(size_t file, int source) const; // whose drive was taken away
    [[nodiscard]] uint32_t FormatOf(const Part& part) const;
    [[nodiscard]] std::vector<int> PagesOf(const Part& part) const;
    [[nodiscard]] bool LosesPages(const Part& part) const;
    [[nodiscard]] static orv::ImageSaver::Existing ExistingFor(PlannedFile::Place place);
    [[nodiscard]] orv::IOriginalsController* OriginalsFor(const PlannedFile& file);

    void Log(int source, BatchLogLine::Result result, const QString& message, const QString& step = {},
        const QString& output = {});
    void LogStop(int source);
    void LogRest();
    [[nodiscard]] bool HasFailed(size_t file, const Part& part) const;
    void GiveUp(size_t file, const Part& part);
    void Fail(size_t file, const Part& part, const QString& message, const QString& step = {});
    void Skip(size_t file, const Part& part, const QString& message, const QString& step = {});
    void EndRun(const QString& reason);
    void FailWith(size_t file, const Part& part, int error); // a PlugInError
    void FailSource(int source, int error);

    BatchUnit m_unit; // our own: a picture may get another name
    BatchRunState& m_run;
    Outcome m_outcome;
    std::vector<Picture> m_pictures;
    std::vector<File> m_files;
    std::set<const Part*> m_failedParts;
};
