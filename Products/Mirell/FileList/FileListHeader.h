// FileListHeader: the column headings of the file list's detail views. Columns are metadata fields.
#pragma once

#include "Common/Metadata/Fields.h"

#include <QHeaderView>

struct FileListColumn {
    int field = 0;
    int width = 100;
    bool operator==(const FileListColumn&) const = default;
};

// What a new list begins with.
inline constexpr FileListColumn UsualColumns[] = {
    {MDSF_FILE_NAME, 250},
    {MDSF_FILE_SIZETEXT, 80},
    {MDSF_IMAGE_TYPE, 110},
    {MDSF_FILE_MODIFIED, 150},
    {MDSF_IMAGE_DIMENSIONS, 110},
    {MDSF_DB_RATING, 90},
    {MDSF_DB_CAPTION, 160},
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
