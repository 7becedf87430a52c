// Components get the program's services, and a table in each Manage window.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Components/CComponentManager.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CCollectedFileList.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Player/CPlugInView.h"
#include "Products/Mirell/SelectItems/CSelectItemsDialog.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Shell/Services.h"

#include <QVBoxLayout>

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
    [[nodiscard]] std::shared_ptr<orv::COptions> GetOptions() override { return m_options; }
    [[nodiscard]] std::unique_ptr<orv::Image> CreateImage(const QString& path) override
    {
        return std::make_unique<orv::Image>(path);
    }
    CCollectedFileList* CreateThumbnailView(IBrowser& browser, QWidget* parent) override
    {
        auto* const list = new CCollectedFileList(browser, parent);
        auto* const layout = new QVBoxLayout(parent);
        layout->setContentsMargins({});
        layout->addWidget(list->GetListCtrl());
        return list;
    }
    orv::ImageView* CreateImageView(QWidget* parent) override { return new orv::ImageView(parent); }
    HistogramDisplay* CreateHistogramView(QWidget* parent) override { return new HistogramDisplay(parent); }
    CPlugInView* CreatePlugInView(QWidget* parent) override
    {
        return new CPlugInView(*m_options, PlayerPlace::Preview, parent);
    }
    [[nodiscard]] CDirRefTable SelectItems(IBrowser& browser) override
    {
        CSelectItemsDialog dialog(
            browser, browser.GetFrameWnd(), orv::Str(288040, "Choose pictures"), orv::Str(288041, "Choose"));
        return dialog.exec() == QDialog::Accepted ? dialog.GetChosenEntries() : CDirRefTable();
    }

private:
    IApplication& m_application;
    const std::shared_ptr<orv::COptions> m_options = m_application.GetOptions(); // views keep a reference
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
            connect(&m_host.GetFileList(), &IFileList::SelectionChanged, this, [this] {
                m_consumer.Notify(SelectionChanged, intptr_t(m_host.GetFileList().GetSelection().GetCount()));
            });
    }

private:
    IManageHost& m_host;
    CComponentConsumer m_consumer;
    std::vector<std::pair<CExternalComponentInfo*, void*>> m_attached;
};

} // namespace

void JoinComponents()
{
    AddService<ComponentManagerHostAdapter>(ServiceStart::OnDemand);
    AddManageFeature<CComponentsInManage>();
}
