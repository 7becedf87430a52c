// FileListHeader: the column headings of the file list's detail views. Columns are metadata fields.
#pragma once

#include <QHeaderView>

struct FileListColumn {
    int field = 0;
    int width = 100;
    bool operator==(const FileListColumn&) const = default;
};

class FileListHeader : public QHeaderView {
    Q_OBJECT

public:
    explicit FileListHeader(QWidget* parent);

    // In the order in which they are shown; the first one is the name.
    void SetColumns(const std::vector<FileListColumn>& columns);
    [[nodiscard]] std::vector<FileListColumn> GetColumns() const;
    void SetSort(int field, bool descending);    // -1: by hand
    void FitColumn(int field, int contentWidth); // never narrower than its heading

    [[nodiscard]] int FieldAt(int visualIndex) const;
    [[nodiscard]] int FindColumn(int field) const; // its visual index; -1 without one

Q_SIGNALS:
    void SortRequested(int field);
    void ColumnsChanged(); // the person moved one or changed its width

private:
    class Model;
    Model* m_model;
    bool m_filling = false;
};
