// The program works with one catalog; another one is opened by starting again.
#pragma once

#include <QString>

class IManageHost;
class QMenu;

void MakeCatalog(IManageHost& host);
void ChooseCatalog(IManageHost& host);
void FillRecentCatalogs(QMenu& menu, IManageHost& host); // the newest first
