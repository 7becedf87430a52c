// CComponentManager: the component libraries (IComponent.h), and which interfaces they offer.
//
// Finding them costs no more than looking at two folders: what a library offers is remembered until its file changes.
// One that can't be loaded is remembered, too. User-interface thread only.
#pragma once

#include "Products/Mirell/Components/IComponent.h"

#include <QStringList>

#include <map>
#include <vector>

class CExternalComponentInfo {
public:
    explicit CExternalComponentInfo(QString path);

    [[nodiscard]] const std::vector<orv::Guid>& GetInterfaceGUIDs() const { return m_ids; }
    // Loads the library at the first call. Null when it can't, or doesn't.
    [[nodiscard]] void* QueryInterface(void* what);
    void FreeInterface(void* interface);

private:
    void* Find(const char* function);

    QString m_path;
    std::vector<orv::Guid> m_ids;
    void* m_module = nullptr; // stays until the program ends
    bool m_isBroken = false;
};

class CComponentManager {
public:
    [[nodiscard]] static QStringList GetFolders();
    void ScanComponents(const QStringList& folders = GetFolders());

    [[nodiscard]] std::vector<CExternalComponentInfo*> FindComponents(const orv::Guid& id) const; // with this interface

private:
    std::vector<std::unique_ptr<CExternalComponentInfo>> m_components;
};

// One window's table.
class CComponentConsumer final : public IComponentConsumer {
public:
    void SetInterface(const orv::Guid& id, IInterfaceProvider* provider) override { m_providers[id] = provider; }
    void RemoveInterface(const orv::Guid& id) override { m_providers.erase(id); }
    [[nodiscard]] void* QueryInterface(const orv::Guid& id) const override;
    void AddListener(const orv::Guid& id, IInterfaceListener* listener) override;
    void RemoveListener(const orv::Guid& id, IInterfaceListener* listener) override;
    void Notify(const orv::Guid& id, intptr_t value) override;

private:
    std::map<orv::Guid, IInterfaceProvider*> m_providers;
    std::map<orv::Guid, std::vector<IInterfaceListener*>> m_listeners; // the last that came stands first
};
