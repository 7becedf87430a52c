// The address books of the desktop's data server, which its mail and contact programs share.
#include "Products/Mirell/Online/Share/IAddressBook.h"

#include <glib-object.h>

#include <algorithm>
#include <memory>

// What is needed of the library. Its own headers would bring all of the desktop's development packages.
extern "C" {
GObject* e_source_registry_new_sync(void* cancellable, GError** error);
GList* e_source_registry_list_enabled(GObject* registry, const char* extension);
GObject* e_book_client_connect_sync(void* source, guint32 seconds, void* cancellable, GError** error);
gboolean e_book_client_get_contacts_sync(
    GObject* client, const char* query, GSList** contacts, void* cancellable, GError** error);
GList* e_vcard_get_attributes(void* card); // they stay the card's
const char* e_vcard_attribute_get_name(void* attribute);
char* e_vcard_attribute_get_value(void* attribute);
}

namespace {

constexpr auto s_dontWait = guint32(-1); // for the network: what is known of a book is enough

struct Release {
    void operator()(GObject* object) const { g_object_unref(object); }
    void operator()(char* text) const { g_free(text); }
    void operator()(GError* error) const { g_error_free(error); }
};

Contact Read(void* card)
{
    Contact contact;
    for (const GList* each = e_vcard_get_attributes(card); each; each = each->next) {
        const std::string name = e_vcard_attribute_get_name(each->data);
        if (name != "FN" && name != "EMAIL")
            continue;
        const std::unique_ptr<char, Release> value(e_vcard_attribute_get_value(each->data));
        if (!value || !*value)
            continue;
        if (name == "FN")
            contact.name = value.get();
        else
            contact.addresses.emplace_back(value.get());
    }
    return contact;
}

// One that doesn't answer leaves the others.
void AddContacts(std::vector<Contact>& contacts, void* book)
{
    const std::unique_ptr<GObject, Release> client(e_book_client_connect_sync(book, s_dontWait, nullptr, nullptr));
    GSList* found = nullptr;
    if (!client || !e_book_client_get_contacts_sync(client.get(), "(exists \"email\")", &found, nullptr, nullptr))
        return;
    for (const GSList* each = found; each; each = each->next)
        if (Contact contact = Read(each->data); !contact.addresses.empty())
            contacts.push_back(std::move(contact));
    g_slist_free_full(found, g_object_unref);
}

class CDesktopAddressBook final : public IAddressBook {
public:
    orv::Result<std::vector<Contact>> ReadContacts(const GoesOn& goesOn) const override
    {
        GError* error = nullptr;
        const std::unique_ptr<GObject, Release> registry(e_source_registry_new_sync(nullptr, &error));
        if (const std::unique_ptr<GError, Release> held(error); !registry)
            return orv::Failure(held ? held->message : "no reason given");
        std::vector<Contact> contacts;
        GList* const books = e_source_registry_list_enabled(registry.get(), "Address Book");
        for (const GList* book = books; book && goesOn(); book = book->next)
            AddContacts(contacts, book->data);
        g_list_free_full(books, g_object_unref);
        std::ranges::sort(contacts,
            [](const Contact& a, const Contact& b) { return g_utf8_collate(a.name.c_str(), b.name.c_str()) < 0; });
        return contacts;
    }
};

} // namespace

[[gnu::visibility("default")]] const IAddressBook* orv_address_book()
{
    static const CDesktopAddressBook s_book;
    return &s_book;
}
