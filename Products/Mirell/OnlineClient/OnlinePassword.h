// OnlinePassword: the password of somebody who stays signed in. It lies in the desktop's Secret Service, and nowhere
// else: without one it isn't kept.
//
// For the window's thread. A locked keyring asks the person first, so the answer may come late; it comes exactly once,
// on the same thread.
#pragma once

#include "Products/Mirell/OnlineClient/OnlineService.h"

#include <functional>

namespace OnlinePassword {

void Keep(
    const OnlineService& service, const QString& user, const QString& password, std::function<void(bool isKept)> done);
void Find(const OnlineService& service, const QString& user,
    std::function<void(const QString& password)> done); // empty when there is none
void Forget(const OnlineService& service, const QString& user, std::function<void(bool isGone)> done = {});

} // namespace OnlinePassword
