#include "Products/Mirell/Background/CBackgroundTask.h"

#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Utils/ResourceLibrary.h"

orv::Result<> CRIPGenerationTask::Run(const orv::Progress& progress)
{
    return CImageProxyUtil::CreateProxy(GetEntry(), progress);
}

QString CRIPGenerationTask::GetDescription() const
{
    return orv::Str(4041, "Developing ") + GetEntry()->GetDisplayName();
}

bool CRIPGenerationTask::CanCancel() const
{
    return !GetEntry()->CanSave();
}
