// CUnfinishedWork: finishes what the last run of the program couldn't, before anybody looks at these files, and what
// stopped because a drive was taken away as soon as it is back.
//
// Each kind of work derives a service from it that says how, by what its CBatchJournal has.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Products/Mirell/Shell/Broadcasts.h"

class IApplication;

class CUnfinishedWork : private CNewsListener {
public:
    struct Outcome {
        QString text; // for people; with "%1" for the files that are left out
        QStringList leftOut = {};
        CDirRefTable changed = {};  // pictures with other pixels
        CDirRefTable toSelect = {}; // if the person wants it
    };
    // On a worker. None: there was nothing to do, or it has to wait.
    using Resume = std::function<std::optional<Outcome>(CDataManager&, const orv::CThreadStore::CQuitThread& quit)>;

protected:
    CUnfinishedWork(IApplication& application, Resume resume);
    ~CUnfinishedWork() = default;

private:
    void OnVolumeChanged(const orv::Volume& volume, bool isThere) override;
    void Start();
    static void Tell(IApplication& application, const Outcome& outcome);

    IApplication& m_application;
    const Resume m_resume;
    orv::CThreadStore m_threads;
};
