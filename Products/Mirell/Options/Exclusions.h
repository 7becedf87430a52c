// The folders and kinds of drives whose pictures stay out of the catalog.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

class IBrowser;
class QWidget;

// Each change acts at once, and all windows follow when the dialog closes.
void AskForExclusions(QWidget* owner, IBrowser& browser);

// Leaves these folders out, too, when the person agrees.
void ExcludeFolders(IBrowser& browser, const CDirRefTable& folders);
