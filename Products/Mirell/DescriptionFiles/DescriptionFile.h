// DescriptionFile: what other file managers know about the files of a folder, in its "descript.ion".
//
// One line for each file: its name, in quotes when it has a blank, a blank, and the description. Old ones have the
// letters of a Windows code page; we write UTF-8.
#pragma once

#include "Common/Base/Result.h"

#include <QSet>

#include <map>

class DescriptionFile {
public:
    [[nodiscard]] static orv::Result<DescriptionFile> Read(const QString& path);
    [[nodiscard]] static DescriptionFile Parse(const QByteArray& contents);

    // Letter case counts only where two names differ in nothing else. Empty: it has none. `files`: all that the folder
    // has, so that none gets what is said of another one.
    [[nodiscard]] QString GetDescription(const QString& name, const QSet<QString>& files = {}) const;
    [[nodiscard]] static bool CanName(const QString& name); // there are names that would be read as another file's
    void SetDescription(const QString& name, const QString& description);
    [[nodiscard]] bool IsEmpty() const { return m_lines.empty(); }

    [[nodiscard]] QByteArray ToBytes() const;

private:
    struct Name {
        QString small, exact; // in small letters: as other programs sort them
        bool operator>(const Name& other) const { return std::tie(small, exact) > std::tie(other.small, other.exact); }
    };
    std::map<Name, QString, std::greater<>> m_lines;
};
