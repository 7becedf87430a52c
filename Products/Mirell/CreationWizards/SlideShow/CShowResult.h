// CShowResult: what can be done with a finished show: starting it, and a screen saver can be installed.
#pragma once

#include "Products/Mirell/CreationWizards/SlideShow/CGaldenoOptions.h"

#include <QWidget>

class QCheckBox;
class QPushButton;

class CShowResult : public QWidget {
public:
    CShowResult();
    void SetShow(const QString& path, ShowKind kind); // an empty path: there is none

private:
    void Start();
    void Install();

    QString m_path;
    bool m_isSaver = false;
    QPushButton *m_start, *m_install;
    QCheckBox* m_isCurrent;
};
