// CMapCommands: the commands of the map, which Manage and View share.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/Observable.h"
#include "Products/Mirell/Chrome/CommandTarget.h"

#include <QObject>
#include <QPointer>
#include <QTimer>

class CDirRefTable;
class CGeoTagMapBar;
class IBrowser;

class CMapCommands
    : public QObject
    , public CommandTarget
    , private orv::Observer {
    Q_OBJECT

public:
    CMapCommands(IBrowser& browser, int paneId);
    ~CMapCommands() override;

    [[nodiscard]] QWidget* MakeContent();                      // of the pane
    [[nodiscard]] CGeoTagMapBar* Bar() const { return m_bar; } // null until the pane was seen
    void ShowOnMap(const CDirRefTable& files);
    void OnSelectionChanged();

private:
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    CGeoTagMapBar& OpenPane();
    void LookAtSelection();

    IBrowser& m_browser;
    const int m_paneId;
    QPointer<CGeoTagMapBar> m_bar;
    bool m_isLooking = false, m_areAllPlaced = false, m_canPlaceAll = false; // of the selection; a worker looks
    QTimer m_settles;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner;
};
