// CMetadataWriter: writes what people type into their pictures, one job after the other, behind their back.
//
// Nothing that was handed over is lost: the destructor waits until all is written, and CWriteNote outlives a kill. A
// picture that fails keeps its old file, the others go on, and the whole list is told at the end. Who closes a window
// waits for that before.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/ThreadLib.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Properties/CWriteNote.h"

#include <QObject>
#include <QScopedValueRollback>

#include <atomic>
#include <deque>

class QWidget;

class CMetadataWriter : public QObject {
    Q_OBJECT
public:
    using Job = MetadataJob;
    struct Failures {
        Job job;                 // the same edits for those that failed: hand it over again to try again
        QStringList reasons;     // one for each entry
        bool areChanged = false; // some of them by others, since this was typed
    };

    explicit CMetadataWriter(CDataManager& dataManager, QObject* parent = nullptr);
    ~CMetadataWriter() override;

    void Write(Job job);
    void WriteLeft(std::shared_ptr<CWriteNote> note, Job job); // by a program that was killed
    // Pictures that are not begun keep what they have; what is handed over later is written.
    void Cancel();
    void LeaveForNextStart(); // the same, but the next start of the program writes them
    void FinishSoon();        // waits some seconds, and leaves the rest

    struct State {
        int done, total; // of everything that waits; both 0: nothing does
    };
    [[nodiscard]] State GetState() const { return {m_done, m_total}; } // any thread
    bool TellFailures(); // those that nobody has answered yet, at once; false: there are none, or the session ends
    // As long as the answer lives, only TellFailures tells of them.
    [[nodiscard]] QScopedValueRollback<bool> HoldFailures() { return QScopedValueRollback(m_isHolding, true); }

Q_SIGNALS:
    void Progress(int done, int total); // of everything that waits; both 0 at the end
    void Failed(const CMetadataWriter::Failures& failures);

private:
    struct Waiting {
        Job job;
        std::shared_ptr<CWriteNote> note;
        int order = 0; // among those of all windows
    };
    void Add(Waiting waiting);
    void Work();
    void LeaveOutChanged(Waiting& waiting);
    void Run(const Waiting& waiting, int number);
    void WriteFiles(const CDirRefTable& files, const Waiting& waiting, const std::function<bool()>& isCancelled);
    void AddFailures(Failures failures);
    void LeaveFailures();
    void TellProgress();

    CDataManager& m_dataManager;
    orv::UiPort m_port{this};
    bool m_isHolding = false; // failures

    std::mutex m_lock; // guards the next four
    std::condition_variable m_changed;
    std::deque<Waiting> m_jobs;
    std::deque<Failures> m_untold;
    int m_begun = 0; // jobs, which are numbered from 1
    bool m_ends = false;

    std::atomic<int> m_done = 0, m_total = 0;
    std::atomic<int> m_lastCancelled = 0, m_lastLeft = 0; // this job and those before it
    orv::ThreadId m_thread = 0;
    orv::CThreadStore m_noting;
};

// One picture of those that the note keeps, for who has a window of his own. On workers, several at a time.
orv::Result<> WriteNoted(const DirEntryRefCountPtr& file, CWriteNote& note, std::vector<FieldEdit> edits, int number);

// Names them and says why. True: the person wants to try again.
[[nodiscard]] bool AskToWriteAgain(QWidget* owner, const CMetadataWriter::Failures& failures);
