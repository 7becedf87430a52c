#include "Products/Mirell/OnlineClient/OnlinePassword.h"

#include "Products/Mirell/OnlineClient/Private/IOnlineModule.h"

namespace {

void UseKeyring(IOnlineModule::Secret what, const OnlineService& service, const QString& user, const QString& value,
    std::function<void(bool done, QString value)> done)
{
    if (IOnlineModule* const module = GetOnlineModule())
        module->UseKeyring(what, user + u'@' + service.GetKey(), value, std::move(done));
    else
        done(false, {});
}

} // namespace

void OnlinePassword::Keep(
    const OnlineService& service, const QString& user, const QString& password, std::function<void(bool isKept)> done)
{
    UseKeyring(IOnlineModule::Secret::Write, service, user, password,
        [done = std::move(done)](bool isDone, const QString&) { done(isDone); });
}

void OnlinePassword::Find(
    const OnlineService& service, const QString& user, std::function<void(const QString& password)> done)
{
    UseKeyring(IOnlineModule::Secret::Read, service, user, {},
        [done = std::move(done)](bool, const QString& password) { done(password); });
}

void OnlinePassword::Forget(const OnlineService& service, const QString& user, std::function<void(bool isGone)> done)
{
    UseKeyring(IOnlineModule::Secret::Delete, service, user, {}, [done = std::move(done)](bool isDone, const QString&) {
        if (done)
            done(isDone);
    });
}
