#include "Products/Mirell/FileList/FileListHeader.h"

#include "Common/Metadata/CMetadataFieldDefn.h"

#include <QAbstractTableModel>

class FileListHeader::Model : public QAbstractTableModel {
public:
    using QAbstractTableModel::QAbstractTableModel;

    void SetFields(std::vector<int> fields)
    {
        beginResetModel();
        m_fields = std::move(fields);
        endResetModel();
    }
    [[nodiscard]] int FieldAt(int column) const { return m_fields.at(static_cast<size_t>(column)); }
    [[nodiscard]] int Find(int field) const
    {
        const auto found = std::find(m_fields.begin(), m_fields.end(), field);
        return found == m_fields.end() ? -1 : static_cast<int>(found - m_fields.begin());
    }

    int rowCount(const QModelIndex&) const override { return 0; }
    int columnCount(const QModelIndex&) const override { return static_cast<int>(m_fields.size()); }
    QVariant data(const QModelIndex&, int) const override { return {}; }
    QVariant headerData(int section, Qt::Orientation, int role) const override
    {
        if (role == Qt::DisplayRole)
            return CMetadataFieldDefn::GetBuiltIn(FieldAt(section)).GetDisplayName();
        if (role == Qt::TextAlignmentRole)
            return static_cast<int>(
                Qt::AlignVCenter | (GetFieldInfo(FieldAt(section)).IsRightAligned() ? Qt::AlignRight : Qt::AlignLeft));
        return {};
    }

private:
    std::vector<int> m_fields;
};

FileListHeader::FileListHeader(QWidget* parent)
    : QHeaderView(Qt::Horizontal, parent)
    , m_model(new Model(this))
{
    viewport()->setObjectName(QStringLiteral("FileListHeader"));
    setModel(m_model);
    setSectionsMovable(true);
    setSectionsClickable(true);
    setSortIndicatorShown(true);
    setStretchLastSection(false);
    setMinimumSectionSize(40);
    setTextElideMode(Qt::ElideRight);
    connect(this, &QHeaderView::sectionClicked, this,
        [this](int section) { Q_EMIT SortRequested(m_model->FieldAt(section)); });
    const auto changed = [this] {
        if (!m_filling)
            Q_EMIT ColumnsChanged();
    };
    connect(this, &QHeaderView::sectionResized, this, changed);
    connect(this, &QHeaderView::sectionMoved, this, changed);
}

void FileListHeader::SetColumns(const std::vector<FileListColumn>& columns)
{
    if (columns == GetColumns())
        return;
    m_filling = true;
    std::vector<int> fields;
    for (const FileListColumn& column : columns)
        fields.push_back(column.field);
    m_model->SetFields(std::move(fields));
    for (int i = 0; i < count(); ++i)
        resizeSection(i, columns[static_cast<size_t>(i)].width);
    m_filling = false;
}

std::vector<FileListColumn> FileListHeader::GetColumns() const
{
    std::vector<FileListColumn> columns;
    for (int i = 0; i < count(); ++i)
        columns.push_back({FieldAt(i), sectionSize(logicalIndex(i))});
    return columns;
}

void FileListHeader::SetSort(int field, bool descending)
{
    setSortIndicatorShown(field >= 0);
    setSortIndicator(m_model->Find(field), descending ? Qt::DescendingOrder : Qt::AscendingOrder);
}

void FileListHeader::FitColumn(int field, int contentWidth)
{
    constexpr int widest = 800;
    if (const int section = m_model->Find(field); section >= 0)
        resizeSection(section, std::max(sectionSizeHint(section), std::min(contentWidth, widest)));
}

int FileListHeader::FieldAt(int visualIndex) const
{
    return m_model->FieldAt(logicalIndex(visualIndex));
}

int FileListHeader::FindColumn(int field) const
{
    return visualIndex(m_model->Find(field));
}
