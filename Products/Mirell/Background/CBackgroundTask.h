// CBackgroundTask: a long job that nobody waits for. CBackgroundEngine runs it.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Threads/Parallel.h"

#include <QString>

enum class BackgroundTaskType { RipGeneration = 1, Import = 2 };
enum class BackgroundTaskStatus { Waiting, Running, Paused, Completed = 4, Cancelled = 6, Failed };

class CBackgroundTask {
public:
    explicit CBackgroundTask(BackgroundTaskType type, DirEntryRefCountPtr entry = {})
        : m_type(type)
        , m_entry(std::move(entry))
    {
    }
    virtual ~CBackgroundTask() = default;
    CBackgroundTask(const CBackgroundTask&) = delete;
    CBackgroundTask& operator=(const CBackgroundTask&) = delete;

    [[nodiscard]] BackgroundTaskType GetType() const { return m_type; }
    [[nodiscard]] const DirEntryRefCountPtr& GetEntry() const { return m_entry; } // that it works on; may be empty

    // On a worker. Ends with ECANCELED when `progress` answers false; a task that was only paused runs again from its
    // beginning. Errors are sentences for people.
    virtual orv::Result<> Run(const orv::Progress& progress) = 0;

    [[nodiscard]] virtual QString GetDescription() const = 0;
    [[nodiscard]] virtual bool CanCancel() const { return true; }
    virtual bool Activate() { return false; } // brings its window forward, if it has one

private:
    const BackgroundTaskType m_type;
    const DirEntryRefCountPtr m_entry;
};

// Develops a picture whose settings have changed, and stores the pixels.
class CRIPGenerationTask final : public CBackgroundTask {
public:
    explicit CRIPGenerationTask(DirEntryRefCountPtr picture)
        : CBackgroundTask(BackgroundTaskType::RipGeneration, std::move(picture))
    {
    }
    orv::Result<> Run(const orv::Progress& progress) override;
    [[nodiscard]] QString GetDescription() const override;
    [[nodiscard]] bool CanCancel() const override; // else its settings and its pixels would say different things
};
