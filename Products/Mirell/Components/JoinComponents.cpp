// Components get the program's services, and a table in each Manage window.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Components/CComponentManager.h"
#include "Products/Mirell/FileList/CCollectedFileList.h"
#include "Products/Mirell/SelectItems/CSelectItemsDialog.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Services.h"

namespace {

class ComponentManagerHostAdapter final : public IComponentManagerHostAdapter {
public:
    explicit ComponentManagerHostAdapter(IApplication& application)
        : m_application(application)
    {
        m_components.ScanComponents();
    }

    [[nodiscard]] CComponentManager& Components() { return m_components; }

    [[nodiscard]] CDataManager& GetDataManager() override { return m_application.GetDataManager(); }
    [[nodiscard]] std::shared_ptr<orv::COptions> GetOptions() override { return m_application.GetOptions(); }
    [[nodiscard]] std::unique_ptr<orv::Image> CreateImage(const QString& path) override
    {
        return std::make_unique<orv::Image>(path);
    }
    CCollectedFileList* CreateThumbnailView(IBrowser& browser, QWidget* parent) override
    {
        return new CCollectedFileList(browser, parent);
    }
    [[nodiscard]] CDirRefTable SelectItems(IBrowser& browser) override
    {
        CSelectItemsDialog dialog(
            browser, browser.GetFrameWnd(), orv::Str(288040, "Choose pictures"), orv::Str(288041, "Choose"));
        return dialog.exec() == QDialog::Accepted ? dialog.GetChosenEntries() : CDirRefTable();
    }

private:
    IApplication& m_application;
    CComponentManager m_components;
};

class CComponentsInManage final : public IManageFeature {
public:
    explicit CComponentsInManage(IManageHost& host)
        : m_host(host)
    {
    }

    ~CComponentsInManage() override
    {
        for (const auto& [component, interface] : m_attached)
            component->FreeInterface(interface);
    }

    void OnStarted() override // a window that opens doesn't wait for them
    {
        auto* const adapter = Service<ComponentManagerHostAdapter>();
        if (!adapter)
            return;
        ComponentRequest request{ComponentWindow, &m_host, &m_consumer, adapter};
        for (CExternalComponentInfo* component : adapter->Components().FindComponents(ComponentWindow))
            if (void* const interface = component->QueryInterface(&request))
                m_attached.emplace_back(component, interface);
        if (!m_attached.empty())
            connect(&m_host.GetFrameWnd()->Actions(), &CommandActions::Updated, this, &CComponentsInManage::Follow);
    }

private:
    void Follow()
    {
        const int count = int(m_host.GetEntries(EntrySource::ItemSelection).GetCount());
        if (std::exchange(m_selected, count) != count)
            m_consumer.Notify(SelectionChanged, count);
    }

    IManageHost& m_host;
    CComponentConsumer m_consumer;
    std::vector<std::pair<CExternalComponentInfo*, void*>> m_attached;
    int m_selected = 0;
};

} // namespace

void JoinComponents()
{
    AddService<ComponentManagerHostAdapter>(ServiceStart::OnDemand);
    AddManageFeature<CComponentsInManage>();
}
