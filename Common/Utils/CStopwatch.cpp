#include "Common/Utils/CStopwatch.h"

#include "Common/Utils/FileLog.h"

#include <QLoggingCategory>

#include <numeric>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

Q_LOGGING_CATEGORY(logTimes, "orv.times", QtWarningMsg)

constexpr const char16_t* s_marks[] = {u"<total>", u"<intervals>", u"<average>"};

void WriteLine(const QString& line)
{
    WriteFileLog(GetLogPath(u"timer_output.tsv"_s), line);
}

bool IsUsable(const QString& text)
{
    int found = 0;
    for (const char16_t* mark : s_marks) {
        const qsizetype count = text.count(QStringView(mark));
        if (count > 1)
            return false;
        found += static_cast<int>(count);
    }
    return found > 0;
}

} // namespace

CStopwatch::CStopwatch(const QString& lineTemplate, Run run)
    : m_template(IsUsable(lineTemplate) ? lineTemplate : QString())
    , m_runsNow(run == Run::Now)
{
    m_intervals.reserve(100);
    if (m_runsNow)
        Start();
}

CStopwatch::~CStopwatch()
{
    if (!m_runsNow)
        return;
    Lap();
    Write();
}

// The log also tells of what began and never ended.
void CStopwatch::Start()
{
    WriteLine(u"Begin timing in format: "_s + m_template);
    m_start = Clock::now();
}

std::chrono::nanoseconds CStopwatch::Lap()
{
    m_intervals.push_back(Clock::now() - m_start);
    return m_intervals.back();
}

QString CStopwatch::Line() const
{
    const Clock::duration sum = std::accumulate(m_intervals.begin(), m_intervals.end(), Clock::duration());
    const double total = std::chrono::duration<double, std::milli>(sum).count();
    const size_t count = m_intervals.size();
    const auto milliseconds = [](double value) { return QString::number(value, 'f', 6) + u"ms"_s; };
    QString line = m_template;
    line.replace(QStringView(s_marks[0]).toString(), milliseconds(total));
    line.replace(QStringView(s_marks[1]).toString(), QString::number(count));
    line.replace(QStringView(s_marks[2]).toString(), milliseconds(count ? total / static_cast<double>(count) : 0));
    return line;
}

void CStopwatch::Write() const
{
    const QString line = Line();
    qCInfo(logTimes).noquote() << line;
    WriteLine(line);
}

} // namespace orv
