#include "Common/Faces/TestSettings.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/FaceEntries.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"

#include <QDateTime>
#include <QFile>

#include <chrono>
#include <thread>

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;

namespace {

orv::RegKey Settings()
{
    return orv::RegKey(orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath));
}

} // namespace

void DelayForTesting(const QString& setting)
{
    if (const uint32_t milliseconds = Settings().GetDWORD(setting, 0); milliseconds > 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

bool IsTestSettingOn(const QString& setting)
{
    return Settings().GetDWORD(setting, 0) != 0;
}

CAssignmentReport::CAssignmentReport()
{
    if (const QString folder = Settings().GetString(u"ReportAssignmentDistances"_s, {}); !folder.isEmpty())
        m_path = orv::PathCombine(
            folder, u"AssignmentDistances-%1.log"_s.arg(QDateTime::currentDateTime().toString(u"yyyy-MM-dd HH-mm-ss")));
}

void CAssignmentReport::Write(
    CDataManager& dataManager, const QString& name, int64_t named, const DistanceDescriptorIDVector& assigned) const
{
    if (m_path.isEmpty() || !dataManager.GetDatabase())
        return;
    QString lines;
    for (const SimilarDescriptor& face : assigned) {
        CDBIDVector assets;
        if (!CFaceCatalog(*dataManager.GetDatabase())
                 .Read(Request::GetAssetIDsByDescriptorID, assets, face.descriptorID))
            continue;
        for (const int64_t assetID : assets)
            if (const DirEntryRefCountPtr picture = FindEntryOfAsset(dataManager, assetID))
                lines += u"Face assignment-- Name: %1 distance: %2 descripID: %3 file: %4\r\n"_s.arg(
                    name, QString::number(face.distance, 'f', 6), QString::number(named), picture->GetPath());
    }
    QFile file(m_path);
    if (!file.open(QIODevice::Append) || file.write(lines.toUtf8()) < 0)
        qWarning("the report of named faces can't be written");
}
