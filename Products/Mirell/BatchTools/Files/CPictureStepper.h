// CPictureStepper: goes through the pictures of a batch one by one, and loads each in the size of a preview.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

#include <QImage>
#include <QWidget>

class QLabel;
class QToolButton;

class CPictureStepper : public QWidget {
    Q_OBJECT

public:
    CPictureStepper(CDirRefTable pictures, int previewSize);
    ~CPictureStepper() override;

    [[nodiscard]] int GetIndex() const { return m_index; }
    void GoTo(int index); // also to the one that is shown: it is loaded again

Q_SIGNALS:
    void Leaving();
    void Arrived();
    void Loaded(const orv::CDIBPtr& picture, int pageCount); // an empty one can't be read

private:
    const CDirRefTable m_pictures;
    const int m_previewSize;
    int m_index = 0;
    QToolButton *m_back, *m_next;
    QLabel* m_name;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};

// A picture in the middle of its room, never enlarged.
class CPicturePreview : public QWidget {
    Q_OBJECT

public:
    explicit CPicturePreview(const QString& name);
    void SetPicture(const orv::CDIBPtr& picture);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QImage m_picture;
};
