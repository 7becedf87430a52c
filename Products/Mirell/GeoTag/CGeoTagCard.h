// CGeoTagCard: lies over the map beside a marker, and pages through the pictures that stand there.
#pragma once

#include "Common/Catalog/Browse/CImageCache.h"
#include "Common/Threads/MessageTarget.h"

#include <QFrame>

class CGeoTagController;
class QLabel;
class QToolButton;

class CGeoTagCard
    : public QFrame
    , public orv::MessageTarget {
    Q_OBJECT

public:
    CGeoTagCard(CGeoTagController& controller, QWidget* map);
    ~CGeoTagCard() override;

    void Open(const CDirRefTable& files, QPoint marker); // in the map's pixels
    [[nodiscard]] const CDirRefTable& GetFiles() const { return m_files; }
    void ShowFile(); // again: its place may be another one

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void Step(int direction);
    void ShowThumbnail();
    void ShowFacts(const QStringList& lines);

    CGeoTagController& m_controller;
    CDirRefTable m_files;
    int m_index = 0;
    QLabel *m_picture, *m_name, *m_facts, *m_count;
    QToolButton *m_previous, *m_next, *m_save, *m_discard;
    orv::UiPort m_port{this};
    CImageCache m_thumbnails{{*this, m_port}};
};
