#include "Products/Mirell/Print/PrintJobInfo.h"

// The dialog comes with the next change. No command leads here yet.
bool PrintJobInfo::PrintFiles(const CDirRefTable& /*entries*/) const
{
    return false;
}

bool PrintJobInfo::PrintImages(const std::vector<PictureToPrint>& /*pictures*/) const
{
    return false;
}

void JoinPrint() { }
