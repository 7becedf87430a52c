// CShowResult: what can be done with a finished show: starting it, and a screen saver can be installed.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/CreationWizards/SlideShow/CGaldenoOptions.h"

#include <QWidget>

class QCheckBox;
class QPushButton;

class CShowResult : public QWidget {
public:
    CShowResult();
    ~CShowResult() override;
    void SetShow(const QString& path, ShowKind kind); // an empty path: there is none

private:
    void Start();
    void Install();

    QString m_path;
    bool m_isSaver = false;
    QPushButton *m_start, *m_install;
    QCheckBox* m_isCurrent;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last: the work ends first
};
