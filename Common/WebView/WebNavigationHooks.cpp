#include "Common/WebView/WebNavigationHooks.h"

namespace {

bool IsIn(const QUrl& address, const QString& pattern)
{
    return address.toString(QUrl::FullyEncoded).contains(pattern, Qt::CaseInsensitive);
}

} // namespace

// The lists are copied: what is called may add to them, or open the next page.
bool WebNavigationHooks::MayNavigate(const QUrl& address) const
{
    const auto hooks = m_before;
    return std::ranges::all_of(
        hooks, [&](const auto& hook) { return !IsIn(address, hook.pattern) || hook.call(address); });
}

void WebNavigationHooks::TellComplete(const QUrl& address) const
{
    const auto found = std::ranges::find_if(m_complete, [&](const auto& hook) { return IsIn(address, hook.pattern); });
    if (found != m_complete.end())
        Told(found->call)(address);
}

void WebNavigationHooks::TellError(const QUrl& address, WebFailure why) const
{
    for (const auto& tell : std::vector(m_errors))
        tell(address, why);
}

void WebNavigationHooks::TellProgress(int percent) const
{
    for (const auto& tell : std::vector(m_progress))
        tell(percent);
}
