// CBatchFileList: the files of a batch process, which can still be added and removed. The current one is previewed.
#pragma once

#include "Common/Catalog/Browse/CImageCache.h"
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Threads/MessageTarget.h"

#include <QWidget>

class IBrowser;
class QListWidget;
class QPushButton;

class CBatchFileList
    : public QWidget
    , private orv::MessageTarget {
    Q_OBJECT

public:
    CBatchFileList(CDirRefTable& files, IBrowser& browser);
    ~CBatchFileList() override;

    [[nodiscard]] DirEntryRefCountPtr GetCurrent() const;
    [[nodiscard]] bool CanStep(int direction) const;
    void Step(int direction);

Q_SIGNALS:
    void CurrentChanged();
    void FilesChanged();

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    class Rows;

    void WantThumbnails();
    void Fill(int current);
    void AddFiles();
    void RemoveSelected();

    CDirRefTable& m_files;
    IBrowser& m_browser;
    QListWidget* m_list;
    QPushButton* m_remove;
    orv::UiPort m_port{this};
    CImageCache m_thumbnails{{*this, m_port}};
};
