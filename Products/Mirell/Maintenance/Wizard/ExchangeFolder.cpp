#include "Products/Mirell/Maintenance/Wizard/ExchangeFolder.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"

using namespace Qt::StringLiterals;

namespace {

orv::RegKey Settings()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\DBMaint"_s};
}

} // namespace

QString GetExchangeFolder(const QString& catalogPath)
{
    return Settings().GetString(u"ExportPath"_s, orv::PathCombine(orv::GetParentPath(catalogPath), u"Export"_s));
}

void RememberExchangeFolder(const QString& folder)
{
    Settings().SetString(u"ExportPath"_s, folder);
}
