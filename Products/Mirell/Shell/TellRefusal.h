// Tells that what people have said about pictures couldn't be stored.
#pragma once

#include <QStringList>

class IDirEntry;
class QWidget;

// Why the catalog hasn't taken what was said about the file. On a worker: disks are asked.
[[nodiscard]] QString ExplainRefusal(const IDirEntry& file);

// All that have refused one change, for a single message.
class CRefusals {
public:
    void Add(const IDirEntry& entry); // on a worker
    [[nodiscard]] bool IsEmpty() const { return m_count == 0; }
    [[nodiscard]] QString GetText() const;

private:
    int m_count = 0;
    QStringList m_names, m_reasons; // of the first of them
};

// When the program is ended before anybody has read the message, the next start names the work.
void TellRefusal(QWidget& owner, const QString& message, const QString& work);
