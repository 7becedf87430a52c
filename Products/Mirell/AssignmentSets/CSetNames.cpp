#include "Products/Mirell/AssignmentSets/CSetNames.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/UIControls/Presets/ToolPresets.h"
#include "Products/Mirell/CatalogItems/CategoriesMergedUT.h"
#include "Products/Mirell/Shell/IBrowser.h"

using namespace Qt::StringLiterals;

namespace {

// 0: there is none yet. A keyword that is named alone may stand anywhere.
int64_t FindNamed(const CatalogBranches& branches, const QStringList& levels, bool isAnywhere)
{
    const CatalogBranches* siblings = &branches;
    const CatalogBranch* found = nullptr;
    for (const QString& level : levels) {
        found = siblings ? FindChild(*siblings, level) : nullptr;
        siblings = found ? &found->below : nullptr;
    }
    if (found || levels.size() != 1 || !isAnywhere)
        return found ? found->item.id : 0;
    for (const CatalogBranch& branch : branches)
        if (const int64_t id = FindNamed(branch.below, levels, true))
            return id;
    return 0;
}

} // namespace

CSetNames::CSetNames(IBrowser& browser, const SetKind& kind, QObject* parent)
    : QObject(parent)
    , m_browser(browser)
    , m_kind(kind)
    , m_store(MakeToolPresetStore(kind.presets))
{
    m_store->Watch(this, [this] { Read(); });
    browser.Attach(this);
    Read();
}

CSetNames::~CSetNames()
{
    m_browser.Detach(this);
    m_port.Close();
}

void CSetNames::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (const auto* const merged = dynamic_cast<const CategoriesMergedUT*>(notification);
        merged && merged->kind == m_kind.kind) {
        for (const auto& [from, to] : merged->ids) {
            m_mergers.erase(to); // it is there, whatever was tried with it before: no way leads in a circle
            m_mergers[from] = to;
        }
    } else if (notification && notification->code == orv::Notification::CategoriesRefresh) {
        Read();
    }
}

void CSetNames::Read()
{
    if (m_store->GetNames().isEmpty())
        return;
    m_threads.Start(
        u"Names of buttons"_s, [this, port = m_port, kind = m_kind.kind, data = m_browser.GetDataManager()](auto&) {
            if (data->GetDatabase())
                port.Post([this, branches = ReadBranches(*data, kind)] { Follow(branches); });
        });
}

void CSetNames::Follow(const CatalogBranches& branches)
{
    std::map<QString, int64_t> ids;
    for (const QString& name : m_store->GetNames()) {
        const auto set = m_kind.makeSet();
        if (!Succeeded(set->FromJson(QJsonDocument::fromJson(m_store->Load(name).toUtf8()).object())))
            continue;
        const QStringList before = set->names;
        for (QString& button : set->names)
            if (int64_t id = 0; !AssignmentSet::GetLevels(button).isEmpty()) {
                button = FollowName(button, branches, id);
                if (id != 0)
                    ids[button] = id;
            }
        if (set->names != before
            && !m_store->Save(name, QString::fromUtf8(QJsonDocument(set->ToJson()).toJson(QJsonDocument::Compact))))
            qWarning("a set of buttons keeps its old names"); // they are made again by a click
    }
    m_ids = std::move(ids);
}

QString CSetNames::FollowName(const QString& name, const CatalogBranches& branches, int64_t& id) const
{
    const QStringList levels = AssignmentSet::GetLevels(name);
    const bool isKeyword = m_kind.kind == CatalogKind::Keyword;
    if (const auto known = m_ids.find(name); known != m_ids.end())
        id = known->second;
    std::vector<CatalogTreeItem> way = GetWayTo(branches, id);
    for (auto merger = m_mergers.find(id); way.empty() && merger != m_mergers.end(); merger = m_mergers.find(id))
        way = GetWayTo(branches, id = merger->second);
    if (way.empty()) {
        id = FindNamed(branches, levels, isKeyword);
        return name;
    }
    QStringList now;
    for (const CatalogTreeItem& item : way)
        now << item.name;
    if (levels.size() == 1 && isKeyword) // it stood alone, wherever it belongs
        now = {now.last()};
    return now.join(u'|').compare(levels.join(u'|'), Qt::CaseInsensitive) == 0 ? name : now.join(u'|');
}
