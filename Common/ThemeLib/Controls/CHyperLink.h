// CHyperLink: a text that opens a file, a folder or a page of the web with the program that the user has for it.
#pragma once

#include <QLabel>

// What a click on such a text does, also for buttons. When nothing can open it, the person is told.
void OpenOrTell(QWidget* owner, const QString& pathOrUrl);

class CHyperLink : public QLabel {
    Q_OBJECT

public:
    explicit CHyperLink(const QString& text, const QString& address = {});

    void SetAddress(const QString& pathOrUrl); // also the tip

private:
    QString m_address;
};
