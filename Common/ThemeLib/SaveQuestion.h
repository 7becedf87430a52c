// The question before somebody leaves changes behind: Cancel, "Don't save", "Save as" and, where the file can take
// them, "Save".
#pragma once

#include "Common/ThemeLib/MirellMessageBox.h"

enum class SaveAnswer { Cancel, Drop, SaveAs, Save };

SaveAnswer AskToSave(QWidget* owner, const QString& question, bool canReplace, const MessageExtras& extras = {});
