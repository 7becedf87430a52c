// CPrintSession: what the print dialog works on. Its groups write into the setup and tell the others.
#pragma once

#include "Products/Mirell/Print/Pages/CPrintImage.h"
#include "Products/Mirell/Print/Pages/PrintSetup.h"

#include <QObject>

class CPrintSession : public QObject {
    Q_OBJECT

public:
    CPrintSession(const PrintJobInfo& job, CPrintImages images, const CPrintStore& store)
        : job(job)
        , images(std::move(images))
        , store(store)
    {
    }

    const PrintJobInfo& job;
    const CPrintImages images;
    const CPrintStore& store;
    PrintSetup setup;
    bool isMetric = true;
    int pageCount = 0; // of the last layout; 0: there is no room
    int mostColumns = 1000, mostRows = 1000;

    // After the setup was changed, by a person or because a preset or another format was chosen.
    void Touch() { Q_EMIT Changed(); }

Q_SIGNALS:
    void Changed();
    void LaidOut();
    void Written(); // the files, where they should lie
};
