// CBatchJournal: what a run is going to do, in the catalog's folder until it is done.
//
// So a program that was killed knows it at its next start: see CUnfinishedWork.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Platform/Files.h"

#include <QJsonArray>
#include <QJsonObject>
#include <QSet>
#include <QStringList>

#include <functional>
#include <optional>

class CDataManager;

class CBatchJournal {
public:
    CBatchJournal(CDataManager& dataManager, QString name); // of this kind of work. Opens the catalog: on a worker

    // A new one beside those that wait for their drives. `folders`: where the files are.
    void Begin(const QSet<QString>& folders);
    // In the place of what it said. Who gives it GetThisProgram as "program" is left alone until that has ended.
    orv::Result<> Write(QJsonObject content) const;
    void Add(const QJsonArray& line) const; // one for each file costs little. Open gives them as "added"
    void End() const;
    [[nodiscard]] bool IsThere() const;

    // How a file is, and whether it is still so. One that keeps its date when it is changed is a new one all the same.
    [[nodiscard]] static QJsonArray Describe(const orv::FileInfo& file, bool keepsTime);
    [[nodiscard]] static bool IsUntouched(const QString& path, const QJsonArray& before);

    // What killed programs have left.
    [[nodiscard]] QStringList FindAll() const;
    [[nodiscard]] std::optional<QJsonObject> Open(const QString& path); // none while one of its drives is away
    [[nodiscard]] static QString GetThisProgram();
    // For work that goes on file by file. `resume` adds the files that are left out, and answers false when it was
    // cancelled: a later start goes on. `givesUp`: one of the files may have ended the program each time.
    using Resume = std::function<bool(const QJsonObject& content, bool givesUp, QStringList& leftOut)>;
    std::optional<QStringList> ResumeAll(const Resume& resume); // none: there was nothing to do, or it has to wait
    // Those of its "files", which begin with their paths, that are still there. The others are left out, and so are
    // those for which `resume` answers false. False: it was cancelled.
    using ResumeFile = std::function<bool(const DirEntryRefCountPtr& file, const QJsonArray& noted)>;
    [[nodiscard]] bool ForEachFile(const QJsonObject& content, const std::function<bool()>& isCancelled,
        QStringList& leftOut, const ResumeFile& resume) const;

private:
    CDataManager& m_dataManager;
    const QString m_folder, m_name;
    QString m_path;
    QStringList m_drives;
};
