#include "Products/Mirell/Search/StartSavedSearch.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/ThreadLib.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Search/SavedSearch.h"

void StartSavedSearch(IBrowser& browser, const QString& name)
{
    auto work = [&browser, port = browser.GetFrameWnd()->Port(), data = browser.GetDataManager(), name] {
        const orv::Result<SavedSearch> search = LoadSavedSearch(name);
        const CatalogQuery query = search ? MakeCatalogQuery(*search, *data) : CatalogQuery();
        port.Post([&browser, query, name, isThere = search.has_value()] {
            if (isThere)
                browser.OnSearchSelected(query, name);
            else
                MirellMessageBox(browser.GetFrameWnd(), orv::Str(21421));
        });
    };
    orv::ThreadLib::Resume(orv::ThreadLib::Create(std::move(work), QStringLiteral("Saved search")));
}
