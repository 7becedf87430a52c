// CBatchFolderForm: the rows of a batch dialog for where its files go, and what happens to one that has the name.
#pragma once

#include "Products/Mirell/Batch/Pipeline/BatchFolder.h"

#include <QObject>

class CFormPage;
class QCheckBox;
class QComboBox;
class QRadioButton;
class QToolButton;
class QWidget;

class CBatchFolderForm : public QObject {
    Q_OBJECT

public:
    using Values = BatchTarget;

    enum Rows : unsigned { WithOriginals = 1, WithExisting = 2, SubfoldersOnlyBeside = 4 };
    explicit CBatchFolderForm(CFormPage& page, unsigned rows = WithExisting);

    void Set(const Values& values);
    [[nodiscard]] Values Get() const;

Q_SIGNALS:
    void Changed();

private:
    void EnableFields();

    const unsigned m_rows;
    QRadioButton *m_originals = nullptr, *m_beside, *m_inFolder;
    QComboBox* m_folder; // the last ones are there to choose from
    QToolButton* m_browse;
    QCheckBox* m_subfolder;
    QComboBox* m_subfolderName; // so are these
    QComboBox* m_existing = nullptr;
};

// When the action is pressed: makes a missing folder after a question. False: the person knows what is wrong.
[[nodiscard]] bool CheckBatchTarget(QWidget* owner, const BatchTarget& target);
