// COnlineFrameStartingView: what stands in the Online window while neither pages nor folders can: why, and what to do.
#pragma once

#include <QWidget>

class QVBoxLayout;

class COnlineFrameStartingView : public QWidget {
    Q_OBJECT
public:
    COnlineFrameStartingView();

    void ShowNothing();                            // something comes in a moment
    void ShowAddressField(const QString& address); // there is none yet, or the person wants another
    void ShowOpenElsewhere();
    void ShowUnavailable(const QString& why); // with ways to try again, and to another address

Q_SIGNALS:
    void AddressTyped(const QString& address);
    void RetryWanted();
    void OtherAddressWanted();
    void OtherWindowWanted();

private:
    void Show(QWidget* content, QWidget* focus);

    QVBoxLayout* m_room;
    QWidget* m_content = nullptr;
};
