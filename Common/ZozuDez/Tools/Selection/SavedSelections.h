// Selections that are kept under a name, for all pictures of their size: a bitmap file each. For any thread.
//
// The messages of failures are for people.
#pragma once

#include "Common/Base/Result.h"
#include "Common/PImage/CDIBPtr.h"

#include <QSize>
#include <QStringList>

namespace orv {

[[nodiscard]] QString GetSavedSelectionFolder(QSize size);
[[nodiscard]] QString GetSavedSelectionPath(QSize size, const QString& name); // empty for a name that no file can have
[[nodiscard]] QStringList ListSavedSelections(QSize size);                    // sorted

// One that is replaced or deleted goes to the trash.
Result<> SaveSelection(const QString& name, const CDIBPtr& mask);
Result<> DeleteSavedSelection(QSize size, const QString& name);
[[nodiscard]] Result<CDIBPtr> LoadSavedSelection(QSize size, const QString& name);

} // namespace orv
