// CBackgroundEngine: the program's queue of long jobs, one of each type at a time.
//
//     if (auto* engine = CBackgroundEngine::Instance())
//         engine->AddRIPGenerationTask(picture);
//
// Pictures that wait to be developed are written down in the catalog's folder as they come and go, so the next run
// finishes what this one didn't. Any thread may call everything; nothing here waits, except where it says so.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/Background/CBackgroundTask.h"

#include <QObject>

#include <optional>
#include <stop_token>

struct BackgroundTaskInfo {
    BackgroundTaskType type = BackgroundTaskType::RipGeneration;
    QString description;
    BackgroundTaskStatus status = BackgroundTaskStatus::Waiting;
    int percent = 0;
    bool canCancel = true;
    QString error; // of a failed one
};

class CBackgroundEngine : public QObject {
    Q_OBJECT
public:
    [[nodiscard]] static CBackgroundEngine* Instance(); // null in small programs, and while the program starts and ends

    explicit CBackgroundEngine(CDataManager& dataManager);
    ~CBackgroundEngine() override;
    void RestoreTasks(); // of the last run; once, when the catalog can be asked

    int AddTask(std::shared_ptr<CBackgroundTask> task); // its id
    // In place of one that the picture has already.
    bool AddRIPGenerationTask(const DirEntryRefCountPtr& picture);
    // Of the developed camera files among them that have no preview, such as those from another computer. Asks the
    // disk.
    int AddMissingPreviews(const CDirRefTable& files, const std::stop_token& quit);
    void DuplicateRIPTask(const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& copy); // if there is one

    void CancelTask(int id);                                // a failed one leaves the list
    void CancelAllTasks();                                  // not imports, nor what can't be cancelled
    void CancelTasksOfEntries(const CDirRefTable& deleted); // and of what lay in the folders among them. Asks the disk
    void RestartRIPTaskForEntries(const CDirRefTable& changed);
    void RefreshDescription(const DirEntryRefCountPtr& renamed);

    // No picture is developed in between. These don't count: callers pause many times and resume once.
    void Pause();
    void Resume();
    [[nodiscard]] bool IsPaused() const;

    // The same for as long as the object lives, whatever others pause and resume. Its constructor waits until the
    // picture in work is let go, unless it is on the window's thread.
    class CHold {
    public:
        explicit CHold(CBackgroundEngine* engine = Instance());
        ~CHold();
        CHold(const CHold&) = delete;
        CHold& operator=(const CHold&) = delete;

        // Develops at once those of the pictures that still wait: for work that needs their pixels. Waits.
        orv::Result<> FinishTasksOf(const CDirRefTable& pictures, const orv::Progress& progress = {});

    private:
        struct Held;
        const std::shared_ptr<Held> m_held;
    };

    [[nodiscard]] std::vector<int> GetTaskIds(std::optional<BackgroundTaskType> type = {}) const; // in their order
    [[nodiscard]] std::optional<BackgroundTaskInfo> GetTaskInfo(int id) const;
    [[nodiscard]] int GetTaskId(const DirEntryRefCountPtr& picture) const;          // -1: it waits for nothing
    [[nodiscard]] bool HasTasks(std::optional<BackgroundTaskType> type = {}) const; // that will run
    bool ActivateTask(int id);

Q_SIGNALS:
    void TasksChanged(); // or their progress; one for many changes

private:
    struct State;
    const std::shared_ptr<State> m_state; // workers share it
};
