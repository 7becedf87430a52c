// CMirellStatusBar: the facts about what is shown and chosen, the progress of long work, and a few controls.
#pragma once

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QStatusBar>

class QHBoxLayout;
class QLabel;
class QProgressBar;
class QToolButton;

class CMirellStatusBar : public QStatusBar {
    Q_OBJECT
public:
    explicit CMirellStatusBar(QWidget* parent);

    // The first fact is the one that matters; the others stand behind it more quietly.
    void SetFacts(const QStringList& facts);
    // A sentence that stays for a while, such as what happened at the last start.
    void ShowNotice(const QString& sentence);
    void AddControl(QWidget* control); // at the right end

    // Appears only when the work takes longer than a moment. A total of 0: nobody knows how much there is.
    void SetProgress(const QString& what, int done, int total);
    void EndProgress();

Q_SIGNALS:
    void CancelClicked();

protected:
    void timerEvent(QTimerEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void UpdateProgress();

    QHBoxLayout* m_factsRow;
    std::vector<QLabel*> m_facts;
    QWidget* m_progressArea;
    QLabel* m_progressText;
    QProgressBar* m_progress;
    QBasicTimer m_appear;
    QString m_what;
    int m_done = 0, m_total = 0;
};
