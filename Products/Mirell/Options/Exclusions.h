// The folders and kinds of drives whose pictures stay out of the catalog.
#pragma once

class IBrowser;
class QWidget;

// Each change acts at once, and all windows follow when the dialog closes.
void AskForExclusions(QWidget* owner, IBrowser& browser);
