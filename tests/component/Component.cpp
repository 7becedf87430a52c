// A component as small as one can be: it counts in a window's title how many pictures are chosen.
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Components/IComponent.h"
#include "Products/Mirell/Shell/IBrowser.h"

namespace {

class CCounter final : public IInterfaceListener {
public:
    explicit CCounter(const ComponentRequest& request)
        : m_request(request)
    {
        m_request.window->AddListener(SelectionChanged, this);
    }
    ~CCounter() { m_request.window->RemoveListener(SelectionChanged, this); }

    void OnNotify(const orv::Guid& /*id*/, intptr_t value) override
    {
        m_request.browser->GetFrameWnd()->setWindowTitle(QStringLiteral("%1 chosen").arg(value));
    }

private:
    ComponentRequest m_request;
};

} // namespace

extern "C" {

[[gnu::visibility("default")]] void GetAllComponentInterfaceGUIDs(void* table, void (*add)(void*, const orv::Guid&))
{
    add(table, ComponentWindow);
}

[[gnu::visibility("default")]] void* QueryComponentInterface(void* what)
{
    const auto& request = *static_cast<const ComponentRequest*>(what);
    return request.id == ComponentWindow ? new CCounter(request) : nullptr;
}

[[gnu::visibility("default")]] void FreeComponentInterface(void* interface)
{
    delete static_cast<CCounter*>(interface);
}
}
