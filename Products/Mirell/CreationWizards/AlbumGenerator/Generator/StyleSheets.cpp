#include "Common/Platform/OwnModule.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/IStyleSheets.h"

orv::Result<const IStyleSheets*> GetStyleSheets()
{
    static const auto s_sheets = orv::LoadOwnModule<const IStyleSheets>("Albums", "orv_album_query");
    return s_sheets;
}
