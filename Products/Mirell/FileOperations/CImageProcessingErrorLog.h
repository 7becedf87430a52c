// CImageProcessingErrorLog: what went wrong with single files of a long work, told together at its end.
#pragma once

#include <QString>

#include <vector>

class QWidget;

class CImageProcessingErrorLog {
public:
    struct Entry {
        QString name;    // of the file
        QString problem; // "The file is read-only"
        QString outcome; // "The file wasn't rotated"
    };
    void AddEntry(Entry entry) { m_entries.push_back(std::move(entry)); }

    void Show(QWidget* owner, const QString& title) const; // nothing when all went well

private:
    std::vector<Entry> m_entries;
};
