// CImportSession: one import: what was asked for, how far it is, and what came of it.
//
// The dialog fills the first part; from then on only the import and its window know the session.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Products/Mirell/Devices/IImportController.h"
#include "Products/Mirell/FileOperations/CImageProcessingErrorLog.h"
#include "Products/Mirell/Import/Run/ImportSettings.h"
#include "Products/Mirell/Import/Source/ImportSources.h"

#include <condition_variable>
#include <mutex>

class CImportSession {
public:
    explicit CImportSession(CDataManager& dataManager)
        : data(dataManager)
    {
    }

    CDataManager& data;
    ImportSource source;
    std::shared_ptr<IImportController> controller;
    std::vector<ImportItem> items; // the chosen ones
    ImportSettings settings;
    QString namePattern;         // empty: they keep their names
    bool keepsFilmNames = false; // and only pictures are renamed
    PlaceholderStyle placeholders;
    QSet<QString> keptOriginals; // which the rule for deleting spares. Found when the import begins

    [[nodiscard]] bool DeletesOriginal(const ImportItem& item) const
    {
        return settings.deletesOriginals && !keptOriginals.contains(item.path);
    }

    // ---- any thread

    void RequestStop();
    [[nodiscard]] bool IsStopRequested() const;
    void SetPaused(bool isPaused);
    void WaitWhilePaused();

    struct Progress {
        int files = 0, filesDone = 0;
        uint64_t bytes = 0, bytesDone = 0; // read or read back
        DirEntryRefCountPtr current;
        bool hasEnded = false;
    };
    [[nodiscard]] Progress GetProgress() const;
    void Begin();
    void SetCurrent(const DirEntryRefCountPtr& entry);
    void AddBytesDone(uint64_t count);
    void AddFileDone(); // with or without problems
    void SetEnded();

    struct Outcome {
        CDirRefTable imported, thereBefore;
        QStringList folders; // that have them, but for those apart
        std::vector<CImageProcessingErrorLog::Entry> problems;

        [[nodiscard]] const CDirRefTable& GetShown() const { return imported.IsEmpty() ? thereBefore : imported; }
    };
    [[nodiscard]] Outcome GetOutcome() const;
    void AddImported(const DirEntryRefCountPtr& entry, const QString& folder, bool wasThere);
    void AddProblem(const QString& path, const QString& why, const QString& outcome);

private:
    mutable std::mutex m_lock; // guards what follows
    std::condition_variable m_changed;
    bool m_isStopping = false, m_isPaused = false;
    Progress m_progress;
    Outcome m_outcome;
};

[[nodiscard]] QString ExplainImportError(const orv::Error& error);
