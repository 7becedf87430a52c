// CPeopleService: the people of the program's catalog, for every window that shows them.
//
//     if (auto* const service = Service<CPeopleService>())
//         service->People()->Persons().GetAllPersonNames();
//
// Finds faces from its start on; each window's status bar tells how many pictures wait, and can cancel them all.
// User-interface thread only; workers keep the pointer of People().
#pragma once

#include "Common/Faces/CCatalogPeople.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

#include <QPointer>
#include <QTimer>

#include <map>

class CMirellStatusBarAnimation;
class CModeFrameWnd;
class IApplication;

class CPeopleService : public QObject {
public:
    explicit CPeopleService(IApplication& application);
    ~CPeopleService() override;

    [[nodiscard]] const std::shared_ptr<CCatalogPeople>& People() const { return m_people; }
    void CancelDetection();

    void SetPaused(bool paused);
    void OnOptionsSaved();

private:
    void ShowProgress();

    IApplication& m_application;
    const std::shared_ptr<CCatalogPeople> m_people;

    QTimer m_progressTimer; // only while there is work
    size_t m_total = 0;     // of this run: the most that waited
    bool m_isCancelling = false;
    std::map<CModeFrameWnd*, QPointer<CMirellStatusBarAnimation>> m_progress;

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
