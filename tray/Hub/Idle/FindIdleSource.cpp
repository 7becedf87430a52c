#include "tray/Hub/Idle/CWaylandIdleSource.h"
#include "tray/Hub/Idle/CXIdleSource.h"

#include <QDBusConnection>
#include <QDBusMessage>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// GNOME has no protocol for it.
class CMutterIdleSource : public IIdleSource {
public:
    std::optional<std::chrono::milliseconds> GetIdleTime() override
    {
        constexpr int patience = 1000;
        const QDBusMessage question = QDBusMessage::createMethodCall(u"org.gnome.Mutter.IdleMonitor"_s,
            u"/org/gnome/Mutter/IdleMonitor/Core"_s, u"org.gnome.Mutter.IdleMonitor"_s, u"GetIdletime"_s);
        const QDBusMessage answer = QDBusConnection::sessionBus().call(question, QDBus::Block, patience);
        if (answer.type() != QDBusMessage::ReplyMessage || answer.arguments().isEmpty())
            return {};
        return std::chrono::milliseconds(answer.arguments().front().toLongLong());
    }
};

template<class Source>
std::unique_ptr<IIdleSource> Try()
{
    auto source = std::make_unique<Source>();
    return source->GetIdleTime() ? std::move(source) : nullptr;
}

} // namespace

std::unique_ptr<IIdleSource> FindIdleSource()
{
    if (auto source = Try<CWaylandIdleSource>())
        return source;
    if (auto source = Try<CMutterIdleSource>())
        return source;
    // What X programs hear on a Wayland desktop isn't all that the person does.
    return qEnvironmentVariableIsSet("WAYLAND_DISPLAY") ? nullptr : Try<CXIdleSource>();
}
