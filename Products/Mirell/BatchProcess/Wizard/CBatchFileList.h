// CBatchFileList: the files of a batch process, which can still be added and removed. The current one is previewed.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <QWidget>

class CDataManager;
class QListWidget;
class QPushButton;

class CBatchFileList : public QWidget {
    Q_OBJECT

public:
    CBatchFileList(CDirRefTable& files, CDataManager* dataManager);

    [[nodiscard]] DirEntryRefCountPtr GetCurrent() const;
    [[nodiscard]] bool CanStep(int direction) const;
    void Step(int direction);

Q_SIGNALS:
    void CurrentChanged();
    void FilesChanged();

private:
    void Fill(int current);
    void AddFiles();
    void RemoveSelected();

    CDirRefTable& m_files;
    CDataManager* m_pDataManager;
    QListWidget* m_list;
    QPushButton* m_remove;
};
