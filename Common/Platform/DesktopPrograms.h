// DesktopPrograms: the programs that the desktop offers for a kind of file, and how they are started with many files.
#pragma once

#include "Common/Base/Result.h"

#include <QString>
#include <QStringList>

#include <vector>

namespace orv {

struct DesktopProgram {
    QString name; // in the user's language
    // The program and its arguments. An argument "%F" stands for all files, "%f" for a single one; without either the
    // files come last.
    QStringList command;
    QStringList mimeTypes = {};
    QString id = {}; // the name of its desktop entry; empty for one that the user typed

    [[nodiscard]] bool TakesSeveral() const { return !command.contains(QStringLiteral("%f")); }
    bool operator==(const DesktopProgram&) const = default;
};

// All that are installed, by name. Reads hundreds of small files: on a worker.
[[nodiscard]] std::vector<DesktopProgram> ReadDesktopPrograms();

// "gimp --new-instance": as in a desktop entry, with quotes around what has blanks. Empty when a quote isn't closed.
[[nodiscard]] QStringList SplitCommand(const QString& line);
[[nodiscard]] QString JoinCommand(const QStringList& command);

// Each file is an argument of its own, whatever its name holds; no shell sees them. The program goes on by itself.
Result<> StartProgramWithFiles(const DesktopProgram& program, const QStringList& paths);

} // namespace orv
