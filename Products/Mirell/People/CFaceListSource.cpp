#include "Products/Mirell/People/CFaceListSource.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Faces/TestSettings.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

CFaceListSource::CFaceListSource(CPeopleModeDocument& document)
    : m_document(document)
{
    m_pause.setSingleShot(true);
    m_pause.setInterval(100ms);
    connect(&m_pause, &QTimer::timeout, this, &CFaceListSource::Load);
    connect(&document, &CPeopleModeDocument::PeopleChanged, this, [this] {
        m_isOutdated = true;
        if (m_query && !m_isLoading && !m_pause.isActive())
            m_pause.start();
    });
    connect(&document, &CPeopleModeDocument::FolderFilterChanged, this, [this] {
        if (m_query)
            Show(m_query);
    });
}

CFaceListSource::~CFaceListSource()
{
    m_port.Close();
}

void CFaceListSource::Show(Query query)
{
    m_query = std::move(query);
    m_isFirst = true;
    Q_EMIT Begun();
    Load();
}

void CFaceListSource::Resume(Query query)
{
    m_query = std::move(query);
    Load();
}

void CFaceListSource::Stop()
{
    m_query = nullptr;
    m_isLoading = false;
    ++m_round;
    m_pause.stop();
    m_runner.Cancel();
}

void CFaceListSource::Reload()
{
    if (m_query)
        Load();
}

void CFaceListSource::Load()
{
    m_pause.stop();
    m_isLoading = true;
    m_isOutdated = false;
    m_runner.Run([this, round = ++m_round, port = m_port, query = m_query, people = m_document.People(),
                     &data = m_document.GetDataManager(), folders = m_document.GetFolderFilter(),
                     isFirst = m_isFirst](const std::stop_token& stop) {
        const CReadWhileWanted reading(stop);
        const auto began = Clock::now();
        DelayForTesting(QStringLiteral("PeopleModeApplyTestingDelay"));
        const std::function<void(FaceListItems)> deliver = [&](FaceListItems items) {
            port.Post([this, round, items = std::make_shared<const FaceListItems>(std::move(items))] {
                if (round != m_round)
                    return;
                m_isFirst = false;
                Q_EMIT Delivered(items);
            });
        };
        CDatabaseAccess* const database = data.GetDatabase();
        const bool succeeded = database && query({*people, *database, folders, stop, deliver, isFirst});
        const auto took = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - began);
        port.Post([this, round, succeeded, took] {
            if (round == m_round)
                OnEnded(succeeded, took);
        });
    });
}

void CFaceListSource::OnEnded(bool succeeded, std::chrono::milliseconds took)
{
    m_isLoading = false;
    // Others may hold the catalog: it is asked until it answers.
    m_pause.setInterval(succeeded ? std::max<std::chrono::milliseconds>(100ms, 3 * took) : 2s);
    if (m_isOutdated || !succeeded)
        m_pause.start();
    Q_EMIT Ended(succeeded);
}
