// CBackgroundEngineDlg: the tasks of the background engine, which can be cancelled here. People leave it open beside
// their work.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

#include <QAbstractTableModel>
#include <QBasicTimer>

class CBackgroundEngine;
class QTreeView;

// Not imports: they have windows of their own.
class CBackgroundTaskList : public QAbstractTableModel {
    Q_OBJECT

public:
    CBackgroundTaskList(CBackgroundEngine& engine, QObject* parent);

    [[nodiscard]] int GetId(int row) const { return m_ids[size_t(row)]; }

    [[nodiscard]] int rowCount(const QModelIndex& parent = {}) const override;
    [[nodiscard]] int columnCount(const QModelIndex&) const override { return 3; }
    [[nodiscard]] QVariant data(const QModelIndex& index, int role) const override;
    [[nodiscard]] QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

Q_SIGNALS:
    void Refreshed();

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    void Refresh();

    CBackgroundEngine& m_engine;
    std::vector<int> m_ids;
    QBasicTimer m_gate; // progress may come very often
};

class CBackgroundEngineDlg final : public CMirellDialog {
    Q_OBJECT

public:
    static void Open(QWidget* owner, CBackgroundEngine& engine); // there is one

private:
    CBackgroundEngineDlg(QWidget* owner, CBackgroundEngine& engine);
    void CancelSelected();
    void UpdateButtons();

    CBackgroundEngine& m_engine;
    CBackgroundTaskList* m_tasks;
    QTreeView* m_list;
    QPushButton *m_cancel, *m_cancelAll;
};
