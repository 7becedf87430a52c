// CFaceListSource: keeps a list up to date with the catalog.
//
//     m_source.Show([personID](const FaceQuery& query) { return ListPersonFaces(query, personID, PersonFaces::Named);
//     });
//
// It asks on a worker: at once for other content, and again soon after each piece of news. While news keep coming, as
// during a search for faces, it leaves the machine three times as long as it took.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Products/Mirell/People/CPeopleModeDocument.h"
#include "Products/Mirell/People/FaceQueries.h"

#include <QTimer>

class CFaceListSource : public QObject {
    Q_OBJECT

public:
    using Query = std::function<bool(const FaceQuery&)>;

    explicit CFaceListSource(CPeopleModeDocument& document);
    ~CFaceListSource() override;

    void Show(Query query);   // in place of what was shown
    void Resume(Query query); // the same as was shown before the last Stop
    void Stop();              // nobody looks any more
    void Reload();            // at once: the person who looks has changed something
    [[nodiscard]] bool IsLoading() const { return m_isLoading; }

Q_SIGNALS:
    void Begun(); // other content is on its way
    void Delivered(const SharedFaceListItems& items);
    void Ended(bool succeeded);

private:
    void Load();
    void OnEnded(bool succeeded, std::chrono::milliseconds took);

    CPeopleModeDocument& m_document;
    Query m_query;         // none: stopped
    bool m_isFirst = true; // nothing of this content has come yet
    bool m_isLoading = false, m_isOutdated = false;
    int m_round = 0; // answers of earlier ones are dropped
    QTimer m_pause;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last
};
