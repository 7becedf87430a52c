// DescriptionFile: what other file managers know about the files of a folder, in its "descript.ion".
//
// One line for each file: its name, in quotes when it has a blank, a blank, and the description. Old ones have the
// letters of a Windows code page; we write UTF-8.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

#include <map>

class DescriptionFile {
public:
    [[nodiscard]] static orv::Result<DescriptionFile> Read(const QString& path);
    [[nodiscard]] static DescriptionFile Parse(const QByteArray& contents);

    [[nodiscard]] QString GetDescription(const QString& name) const; // letter case doesn't count; empty: it has none
    void SetDescription(const QString& name, const QString& description);
    [[nodiscard]] bool IsEmpty() const { return m_lines.empty(); }

    [[nodiscard]] QByteArray ToBytes() const;

private:
    struct Line {
        QString name, description;
    };
    std::map<QString, Line, std::greater<>> m_lines; // by the name in small letters, as other programs sort them
};
