#include "Products/Mirell/Chrome/SmallWork.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"

void LeaveSmallWork(orv::CThreadStore& workers)
{
    if (CModeFrameWnd::s_smallWork)
        workers.LeaveTo(*CModeFrameWnd::s_smallWork);
}
