// CDevelopSettingsBar: a pane that lists what was done in Develop to the selected picture, in Manage and View.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/Observable.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Controls/CPropertyList.h"

#include <QBasicTimer>

class IBrowser;
class QLabel;
class QStackedWidget;

class CDevelopSettingsBar final
    : public CMirellDockingControlBar
    , public orv::Observer {
    Q_OBJECT
public:
    CDevelopSettingsBar(IBrowser& browser, int id);
    ~CDevelopSettingsBar() override;

    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;

private:
    void OnFirstShow() override;
    void showEvent(QShowEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    [[nodiscard]] QWidget* MakeButtons();
    void Read();
    void Tell(const QString& text);

    IBrowser& m_browser;
    QStackedWidget* m_pages = nullptr;
    mirell::CPropertyList* m_list = nullptr;
    QLabel* m_message = nullptr;
    QBasicTimer m_delay;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
