// CStatisticsFrameWnd: the Dashboard: what the catalog holds, on four pages of figures and charts.
//
// It counts whenever somebody comes here.
#pragma once

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/Modes.h"

class CMirellMultiToggleButton;
class CStatisticsDataManager;
class QScrollArea;
class QStackedWidget;

class CStatisticsFrameWnd
    : public CModeFrameWnd
    , public IBrowser
    , public IModeFrame {
    Q_OBJECT

public:
    CStatisticsFrameWnd(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options);
    ~CStatisticsFrameWnd() override;

    // IModeFrame
    AppMode GetFrameMode() const override { return AppMode::Dashboard; }
    void TakeOver(const ModeHandOver& handOver) override;

    // IBrowser
    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return CModeFrameWnd::GetOptions(); }
    CDataManager* GetDataManager() override;
    void Refresh() override;

protected:
    void CreateFrame() override;
    void closeEvent(QCloseEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void CreatePages();
    void CreateTopBar();
    void TakeCommands();
    void ShowPage(int page);
    void ShowFigures();
    void ShowStatus();

    std::unique_ptr<CStatisticsDataManager> m_figures;
    CMirellMultiToggleButton* m_switch = nullptr;
    QStackedWidget* m_pages = nullptr;
};
