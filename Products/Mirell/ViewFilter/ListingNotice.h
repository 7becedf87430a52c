#pragma once

class IBrowser;
class QString;

// A sentence in the status bar about what the window shows. It goes when the next listing is asked for.
void ShowListingNotice(IBrowser& browser, const QString& text);
