#include "Common/UIControls/Presets/ToolPresets.h"

using namespace orv;

namespace {

class CToolPresetStore final : public IPresetStore {
public:
    CToolPresetStore(CORVPreset::PresetTypes type, CORVPresetManager& manager)
        : m_type(type)
        , m_manager(manager)
    {
    }

    [[nodiscard]] QStringList GetNames() const override
    {
        QStringList names = m_manager.GetPresetNames(m_type) + m_manager.GetRefusedNames(m_type);
        names.removeAll(CORVPresetManager::GetLastUsedName());
        return names;
    }
    [[nodiscard]] QString Load(const QString& name) const override
    {
        if (const auto preset = Find(name))
            return QString::fromUtf8(QJsonDocument(preset->GetValues()).toJson(QJsonDocument::Compact));
        return m_manager.GetRefusedNames(m_type).contains(name) ? QStringLiteral("{}") : QString(); // says so
    }
    bool Save(const QString& name, const QString& values) override
    {
        const auto known = Find(name);
        const auto preset
            = known ? known : std::static_pointer_cast<CToolPreset>(m_manager.CreatePreset(Named(name), m_type));
        if (!preset || !Succeeded(preset->SetValues(QJsonDocument::fromJson(values.toUtf8()).object())))
            return false;
        if (name.isEmpty()) {
            m_manager.KeepLastUsed(preset, m_listener);
            return true;
        }
        if (!known)
            return Succeeded(m_manager.AddPreset(preset, m_listener));
        // In other capitals it is the same one, spelt anew.
        return (known->GetName() == name || Succeeded(m_manager.RenamePreset(known, name, m_listener)))
            && Succeeded(m_manager.SavePreset(preset, m_listener));
    }
    bool Remove(const QString& name) override
    {
        const auto preset = Find(name);
        return preset ? Succeeded(m_manager.DeletePreset(preset, m_listener))
                      : Succeeded(m_manager.DeleteRefused(name, m_type));
    }
    void Watch(const QObject* listener, std::function<void()> changed) override
    {
        m_listener = listener;
        m_manager.Subscribe(m_type, listener, [changed = std::move(changed)](auto&&...) { changed(); });
    }

private:
    static QString Named(const QString& name) { return name.isEmpty() ? CORVPresetManager::GetLastUsedName() : name; }
    [[nodiscard]] std::shared_ptr<CToolPreset> Find(const QString& name) const
    {
        return std::static_pointer_cast<CToolPreset>(m_manager.FindPresetByName(Named(name), m_type));
    }

    const CORVPreset::PresetTypes m_type;
    CORVPresetManager& m_manager;
    const QObject* m_listener = nullptr;
};

} // namespace

std::unique_ptr<IPresetStore> MakeToolPresetStore(CORVPreset::PresetTypes type, CORVPresetManager& manager)
{
    return std::make_unique<CToolPresetStore>(type, manager);
}
