#include "Common/Catalog/Records/CatalogChange.h"

#include <memory>
#include <mutex>

namespace {

std::mutex s_lock; // guards the pointer; the handler itself runs without it
std::shared_ptr<const CatalogChangeHandler> s_handler;

} // namespace

void SetCatalogChangeHandler(CatalogChangeHandler handler)
{
    auto shared = handler ? std::make_shared<const CatalogChangeHandler>(std::move(handler)) : nullptr;
    const std::lock_guard guard(s_lock);
    s_handler.swap(shared);
}

void ReportCatalogChange(const QString& catalogFolder, uint32_t changes)
{
    std::unique_lock guard(s_lock);
    const auto handler = s_handler;
    guard.unlock();
    if (handler && changes)
        (*handler)(catalogFolder, changes);
}
