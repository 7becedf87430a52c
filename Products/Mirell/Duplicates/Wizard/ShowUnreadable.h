// Files that took no part in a search.
#pragma once

class CDFinder;
class QWidget;

void ShowUnreadable(QWidget* owner, const CDFinder& finder); // nothing when all could be read
