// CBatchPreview: what a profile makes of one picture, by the operations of the run and in their order.
//
// It works on a reduced copy that is as sharp as the view needs, and, once no newer request has come, on a larger one
// where a part was magnified. An operation whose predecessors haven't changed starts from what they left.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/BatchProcess/Profile/CBatchProfile.h"

#include <QObject>

class CBatchPreview : public QObject {
    Q_OBJECT

public:
    enum class Stage { Original, Operation, Result };

    struct Request {
        DirEntryRefCountPtr file; // empty: nothing is shown
        CBatchProfile profile;
        Stage stage = Stage::Result;
        BatchOperationId operation{}; // that is being set
        QSize room;                   // of the view, in pixels of the screen
        double zoom = 0;              // pixels of the screen for each of the result; 0: it fits
    };

    struct Side {
        orv::CDIBPtr picture; // may be reduced
        QSize fullSize;
    };
    struct Pictures {
        Side before, after;                 // of the operation, or of all
        QByteArray profile;                 // what the colours mean
        QString problem = {};               // why there is no `after`
        bool isSharp = false;               // the same again, in a larger size
        QString text = {}, filledText = {}; // of the text overlay, as written and with this picture's metadata
    };

    CBatchPreview();
    ~CBatchPreview() override;

    void Show(const Request& request);

Q_SIGNALS:
    void Rendered(const CBatchPreview::Pictures& pictures);
    void ProgressChanged(const QString& step); // of work that takes longer; empty: it is done

private:
    struct Worker;

    std::shared_ptr<Worker> m_pWorker;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last: its tasks end first
};
