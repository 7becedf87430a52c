// CMetadataPreviewModel: each file with what one field is going to say. Only rows that are seen are worked out, on a
// worker: it reads the files.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/BatchTools/Metadata/CBatchSetMetadata.h"

#include <QAbstractTableModel>
#include <QTimer>

#include <set>
#include <unordered_map>

class CMetadataPreviewModel : public QAbstractTableModel {
    Q_OBJECT

public:
    CMetadataPreviewModel(const CBatchSetMetadata& settings, CDirRefTable files, QObject* parent);
    ~CMetadataPreviewModel() override;

    void ShowField(METADATA_TAG tag);
    void Refresh(); // a setting has changed

    [[nodiscard]] int rowCount(const QModelIndex& parent = {}) const override;
    [[nodiscard]] int columnCount(const QModelIndex& /*parent*/ = {}) const override { return 2; }
    [[nodiscard]] QVariant data(const QModelIndex& index, int role) const override;
    [[nodiscard]] QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    void WorkOut();

    const CBatchSetMetadata& m_settings;
    const CDirRefTable m_files;
    METADATA_TAG m_field = MDSF_DB_CAPTION;
    std::unordered_map<int, QString> m_texts;
    mutable std::set<int> m_wanted;
    mutable QTimer m_soon; // rows are asked for one by one
    int m_round = 0;       // answers of an earlier one are out of date
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
