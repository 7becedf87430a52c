// What an export preset may have done to its new files: recorded actions. Their feature sets them at its start; without
// it the export window doesn't offer any.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

#include <QStringList>

class IExportActions {
public:
    [[nodiscard]] virtual QStringList GetNames() const = 0; // of those that can be played without a person
    // Changes the file. Called by one of the export's threads at a time; a failure is a sentence for people.
    virtual orv::Result<> Play(const QString& name, const DirEntryRefCountPtr& file) = 0;

protected:
    ~IExportActions() = default;
};

void SetExportActions(IExportActions* actions);
[[nodiscard]] IExportActions* GetExportActions(); // null: there are none
