// CHyperLink: a text that opens a file, a folder or a page of the web with the program that the user has for it.
#pragma once

#include <QLabel>

class CHyperLink : public QLabel {
    Q_OBJECT

public:
    explicit CHyperLink(const QString& text, const QString& address = {});

    void SetAddress(const QString& pathOrUrl); // also the tip

private:
    void OpenAddress();

    QString m_address;
};
