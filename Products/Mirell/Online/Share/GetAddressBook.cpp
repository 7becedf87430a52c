#include "Common/Platform/OwnModule.h"
#include "Products/Mirell/Online/Share/IAddressBook.h"

#include <dlfcn.h>

const IAddressBook* GetAddressBook()
{
    static const IAddressBook* const s_book = []() -> const IAddressBook* {
        // The module isn't linked with it, so that our package can do without it.
        if (!dlopen("libebook-1.2.so.21", RTLD_LAZY | RTLD_GLOBAL))
            return nullptr;
        return orv::LoadOwnModule<const IAddressBook>("AddressBook", "orv_address_book").value_or(nullptr);
    }();
    return s_book;
}
