// The Dashboard joins the program.
#include "Products/Mirell/Dashboard/CStatisticsFrameWnd.h"

void JoinDashboard()
{
    AddMode<CStatisticsFrameWnd>(AppMode::Dashboard);
}
