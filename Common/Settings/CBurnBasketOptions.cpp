#include "Common/Settings/CBurnBasketOptions.h"

#include "Common/Platform/KnownFolders.h"

#include <QtEndian>

using namespace Qt::StringLiterals;

namespace orv {

CBurnBasketOptions::CBurnBasketOptions(COptions& options)
    : COptionsTemplate(options.GetKeyPath() + u"\\BurnBasket"_s)
{
}

QString CBurnBasketOptions::DefaultTempFolder()
{
    return LocalDataPath(u"Orv Systems/Burn Basket/250Hemlar"_s);
}

QString CBurnBasketOptions::DefaultDocumentsFolder()
{
    return GetKnownFolder(KnownFolder::Documents);
}

LockedRefPtr<CFileListOptions> CBurnBasketOptions::GetFileListOptions()
{
    if (!m_fileList) {
        m_fileList = LockedRefPtr<CFileListOptions>(std::make_unique<CFileListOptions>(GetKeyPath()));
        m_fileList->Load();
    }
    return m_fileList;
}

void CBurnBasketOptions::Load()
{
    COptionsTemplate::Load();
    if (burnBasketTempFolder->isEmpty())
        burnBasketTempFolder = DefaultTempFolder();
    if (burnBasketLoadSaveFolder->isEmpty())
        burnBasketLoadSaveFolder = DefaultDocumentsFolder();
    if (const auto bytes = OpenKey().QueryValue(u"PaneSizeRatio"_s); bytes && bytes->size() == 8)
        paneSizeRatio
            = {qFromLittleEndian<int32_t>(bytes->constData()), qFromLittleEndian<int32_t>(bytes->constData() + 4)};
}

void CBurnBasketOptions::Save()
{
    const CRegistryTransaction transaction;
    COptionsTemplate::Save();
    const int32_t bytes[] = {qToLittleEndian(paneSizeRatio[0]), qToLittleEndian(paneSizeRatio[1])};
    if (m_ratio.TakeChange())
        OpenKey().SetBinary(u"PaneSizeRatio"_s, {reinterpret_cast<const char*>(bytes), sizeof bytes});
    if (m_fileList)
        m_fileList->Save();
}

} // namespace orv
