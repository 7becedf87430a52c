// What can be done with the faces of whole files, from Manage and from View.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <functional>

class CCatalogPeople;
class CDBIDVector;
class CModeFrameWnd;
class CommandTarget;

// The command asks first when there are several files, shows its progress, can be cancelled, and says what it couldn't
// do.
void RunFaceCommand(int command, CModeFrameWnd& frame, const CDirRefTable& files);

// Forgets names that were given automatically, and suggestions, and looks for matching ones among the faces that have a
// name. What isn't reached when it is cancelled stays as it was. On a worker. False: the catalog refused.
bool RecognizeAgain(CCatalogPeople& people, CDataManager& dataManager, const CDBIDVector& descriptorIDs,
    const std::function<bool(int done)>& goOn);
