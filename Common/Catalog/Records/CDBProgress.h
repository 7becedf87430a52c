// CDBProgress: tells whoever waits at a result queue how far a long operation on a catalog is.
//
// Each report carries the present text as a std::shared_ptr<QString>, when there is one. The last one is sent when the
// object goes, with the result. The operations answer false when the reader has closed the queue: the work should stop.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"

#include <QString>

#include <cstdint>

class CQueryResultQueue;

class CDBProgress {
public:
    explicit CDBProgress(CQueryResultQueue* queue); // null: nobody listens
    ~CDBProgress();
    CDBProgress(const CDBProgress&) = delete;
    CDBProgress& operator=(const CDBProgress&) = delete;

    bool Start(int32_t start, int32_t end, int32_t step, const QString& text);
    bool SetText(const QString& text);
    bool SetTextAndStep(const QString& text, int32_t steps = 1);
    bool Step(int32_t steps = 1);
    bool SetPosition(int32_t position);
    bool Finish() { return SetPosition(m_end); }
    void SetResultCode(CatalogResult result) { m_result = result; }

    [[nodiscard]] double GetPercent() const;
    [[nodiscard]] bool IsCancelled() const;

private:
    bool Report();
    void Post(int status, int percent);

    CQueryResultQueue* m_pQueue;
    int32_t m_start = 0;
    int32_t m_end = 1;
    int32_t m_step = 1;
    int32_t m_position = 0;
    QString m_text;
    CatalogResult m_result = CatalogResult::Done;
    int m_reportedPercent = -1;
};
