// IAddressBook: the people whom the desktop's programs know. Its library is loaded when somebody first wants to choose
// from it; Module/ has the only implementation.
#pragma once

#include "Common/Base/Result.h"

#include <functional>
#include <string>
#include <vector>

struct Contact {
    std::string name;
    std::vector<std::string> addresses; // several of a list of people
};

class IAddressBook {
public:
    using GoesOn = std::function<bool()>;
    // Of all address books. For workers: it waits for the desktop's service.
    [[nodiscard]] virtual orv::Result<std::vector<Contact>> ReadContacts(const GoesOn& goesOn) const = 0;

protected:
    ~IAddressBook() = default;
};

extern "C" const IAddressBook* orv_address_book(); // of the module

[[nodiscard]] const IAddressBook* GetAddressBook(); // null when the module or its library isn't there
