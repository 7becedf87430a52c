// CStatisticsCard: a box on a page of the Dashboard: its heading, and what belongs to it.
#pragma once

#include <QWidget>

class QHBoxLayout;

class CStatisticsCard : public QWidget {
public:
    CStatisticsCard(const QString& title, QWidget* content);

    void AddBeside(QWidget* control); // right of the heading

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QHBoxLayout* m_head;
};
