// CRenamePreview: the names of the files now and then. New ones are made on a worker, for the rows that are seen.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/BatchRename/CBatchFileRenameController.h"

#include <QAbstractTableModel>

class CRenamePreview : public QAbstractTableModel {
    Q_OBJECT

public:
    CRenamePreview(std::shared_ptr<const CBatchFileRenameController> files, QObject* parent);
    ~CRenamePreview() override;

    void SetParams(const CBatchFileRenameParams& params); // old names stay until the new ones are there

    [[nodiscard]] int rowCount(const QModelIndex& parent = {}) const override;
    [[nodiscard]] int columnCount(const QModelIndex&) const override { return 2; }
    [[nodiscard]] QVariant data(const QModelIndex& index, int role) const override;
    [[nodiscard]] QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    using Names = std::vector<std::pair<int, QString>>;
    void StartWorker();
    void Take(const Names& names, int version);

    const std::shared_ptr<const CBatchFileRenameController> m_files;
    std::shared_ptr<const CBatchFileRenameParams> m_params;
    int m_version = 0; // of the rules
    struct Known {
        QString name;
        int version;
    };
    mutable QHash<int, Known> m_known;
    mutable std::vector<int> m_wanted; // rows
    bool m_isWorking = false;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
