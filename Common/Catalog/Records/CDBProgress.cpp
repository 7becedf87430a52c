#include "Common/Catalog/Records/CDBProgress.h"

#include "Common/Catalog/Records/CQueryResultQueue.h"

#include <algorithm>

CDBProgress::CDBProgress(CQueryResultQueue* queue)
    : m_pQueue(queue)
{
}

CDBProgress::~CDBProgress()
{
    Post(static_cast<int>(m_result), 100);
}

bool CDBProgress::Start(int32_t start, int32_t end, int32_t step, const QString& text)
{
    m_position = m_start = start;
    m_end = end == start ? start + 1 : end;
    m_step = step;
    return SetText(text);
}

bool CDBProgress::SetText(const QString& text)
{
    return text == m_text ? !IsCancelled() : SetTextAndStep(text, 0);
}

bool CDBProgress::SetTextAndStep(const QString& text, int32_t steps)
{
    m_text = text;
    m_position += steps * m_step;
    return Report();
}

bool CDBProgress::Step(int32_t steps)
{
    // Steps come by the million, and each report waits for its reader: only those that he would see are sent.
    m_position += steps * m_step;
    return static_cast<int>(GetPercent()) == m_reportedPercent ? !IsCancelled() : Report();
}

bool CDBProgress::SetPosition(int32_t position)
{
    m_position = position;
    return Report();
}

double CDBProgress::GetPercent() const
{
    return std::clamp((m_position - m_start) * 100.0 / (m_end - m_start), 0.0, 100.0);
}

bool CDBProgress::IsCancelled() const
{
    return m_pQueue && !m_pQueue->IsOpen();
}

bool CDBProgress::Report()
{
    m_reportedPercent = static_cast<int>(GetPercent());
    Post(0, m_reportedPercent);
    return !IsCancelled();
}

void CDBProgress::Post(int status, int percent)
{
    if (m_pQueue)
        m_pQueue->Post(m_text.isEmpty() ? std::any() : std::make_shared<QString>(m_text), status, percent);
}
