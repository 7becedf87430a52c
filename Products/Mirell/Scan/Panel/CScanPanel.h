// CScanPanel: the window that scanner drivers here don't have: a preview with the area to scan, and what the scanner
// can be told. Its rows are made of what the driver says.
#pragma once

#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Devices/Scanners/CTwainConnection.h"

#include <QWidget>

#include <deque>

class CFormPage;
class CScanArea;
class QLabel;
class QProgressBar;
class QPushButton;
class QScrollArea;
class QVBoxLayout;

class CScanPanel : public QWidget {
    Q_OBJECT

public:
    explicit CScanPanel(std::shared_ptr<CTwainConnection> scanner);
    ~CScanPanel() override;

    // All pages of the feeder, or what lies on the glass. `take` gets each on a worker; what it fails with ends the
    // scan. `ended` comes back here; no error: all went well.
    using TakePage = std::function<orv::Result<>(const orv::CDIBPtr& page)>;
    using Ended = std::function<void(const std::optional<orv::Error>& error)>;
    void Scan(TakePage take, Ended ended);
    void Stop();
    [[nodiscard]] bool IsScanning() const { return m_isScanning; }
    [[nodiscard]] bool IsReady() const { return m_isReady && !m_isScanning; }

Q_SIGNALS:
    void StateChanged();
    void ScanWanted(); // its button

private:
    using Task = std::function<void()>;
    void Do(Task onWorker);
    void DoNext();

    void LoadAgain(); // as the person had it the last time
    void LoadSettings();
    void TakeSettings(const orv::Result<ScannerSettings>& settings);
    void ShowSettings();
    void AddRow(CFormPage& form, const ScannerSetting& setting, const QString& title);
    QWidget* MakeField(const ScannerSetting& setting);
    void Set(const ScannerSetting& setting, const QVariant& value);
    void Remember() const;

    void Preview();
    void ShowWork(const QString& text);
    void ShowProgress(uint64_t done, uint64_t total);
    [[nodiscard]] std::vector<std::pair<ScannerSetting, double>> GetAreaSettings(const QRectF& area) const;

    const std::shared_ptr<CTwainConnection> m_scanner;
    ScannerSettings m_settings;
    bool m_isReady = false, m_isScanning = false, m_showsMore = false;

    CScanArea* m_area;
    QVBoxLayout* m_options;
    QWidget* m_form = nullptr;
    QLabel* m_state;
    QProgressBar* m_progress;
    QPushButton *m_preview, *m_scan, *m_stop;

    orv::UiPort m_port{this};
    std::shared_ptr<std::atomic<bool>> m_isStopped = std::make_shared<std::atomic<bool>>(false);
    std::deque<Task> m_tasks; // one at a time, in their order
    bool m_isWorking = false;
};
