// CDBMaintenance: work on the whole catalog, from whichever window asks for it.
//
// Meanwhile the program does nothing else with the catalog. User-interface thread.
#pragma once

class CModeFrameWnd;
class IManageHost;

namespace CDBMaintenance {

void RunBackup(CModeFrameWnd& frame);
// Also when the catalog is lost or can't be opened. After a restore the program starts again.
void RunRestore(IManageHost& host);

} // namespace CDBMaintenance
