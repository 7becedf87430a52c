// CChoiceButton: looks like a combo box and says what is chosen, but opens something else: a menu with ticks, a dialog.
#pragma once

#include <QComboBox>

#include <functional>

class CChoiceButton : public QComboBox {
public:
    explicit CChoiceButton(std::function<void()> open)
        : m_open(std::move(open))
    {
        setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
        addItem({});
    }

    void SetSummary(const QString& text)
    {
        setItemText(0, text);
        setToolTip(text);
    }

    void showPopup() override
    {
        hidePopup(); // lets go of the pressed look
        QMetaObject::invokeMethod(this, m_open, Qt::QueuedConnection);
    }

private:
    const std::function<void()> m_open;
};
