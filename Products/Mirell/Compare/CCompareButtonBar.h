// CCompareButtonBar: the buttons below a compared picture. Each makes its pane the one that is used, and then is the
// window's command.
#pragma once

#include <QWidget>

#include <functional>

class CommandActions;

class CCompareButtonBar : public QWidget {
    Q_OBJECT

public:
    CCompareButtonBar(CommandActions& actions, std::function<void()> activatePane, QWidget* parent);
};
