// Panes of the Manage and View windows with buttons for keywords and for categories.
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/AssignmentSets/Commands.h"
#include "Products/Mirell/AssignmentSets/CSetNames.h"
#include "Products/Mirell/AssignmentSets/CSetPane.h"
#include "Products/Mirell/Chrome/CLazyPane.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

using namespace Qt::StringLiterals;
using orv::CORVPreset;
using orv::TextId;

namespace {

template<class Set>
std::unique_ptr<AssignmentSet> MakeSet()
{
    return std::make_unique<Set>();
}

const SetKind s_keywords{CatalogKind::Keyword, CORVPreset::PRESET_KEYWORD_SET, "Keywords", &MakeSet<KeywordSet>,
    TextId(32970, "Keyword sets"), TextId(228307, "Make a set of the keywords that you give most."), Cmd::KeywordGiven};
const SetKind s_categories{CatalogKind::Category, CORVPreset::PRESET_CATEGORY_SET, "Categories", &MakeSet<CategorySet>,
    TextId(228308, "Category sets"), TextId(228309, "Make a set of the categories that you give most."),
    Cmd::CategoryGiven};

class CAssignmentSets final : public IManageFeature {
public:
    explicit CAssignmentSets(IManageHost& host)
        : m_host(host)
    {
        const auto add = [&host](int command, const SetKind& kind, int rank) {
            host.AddPane({.id = command,
                .place = {Qt::RightDockWidgetArea, Cmd::PropertiesPane, PanePlace::Closed},
                .rank = rank,
                .content = [&host, &kind] { return new CSetPane(host, kind); },
                .focus = FocusPaneId::None});
        };
        add(Cmd::KeywordButtonsPane, s_keywords, 30);
        add(Cmd::CategoryButtonsPane, s_categories, 31);
    }

    void OnStarted() override
    {
        new CSetNames(m_host, s_keywords, this);
        new CSetNames(m_host, s_categories, this);
    }

private:
    IManageHost& m_host;
};

class CSetsInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CSetsInView(IViewerHost& host)
        : CViewerFeature(host)
    {
        for (const auto& [command, kind] :
            {std::pair(Cmd::KeywordButtonsPane, &s_keywords), {Cmd::CategoryButtonsPane, &s_categories}})
            host.AddPane(new CLazyPane(command, &Frame(),
                             [&host, kind = kind] {
                                 auto* const pane = new CSetPane(host, *kind);
                                 new CSetNames(host, *kind, pane); // there may be no Manage window
                                 return pane;
                             }),
                {{.layouts = ViewerLayout::View}});
    }
};

} // namespace

void JoinAssignmentSets()
{
    orv::RegisterToolPresets<KeywordSet>({CORVPreset::PRESET_KEYWORD_SET, u"KeywordsSet"_s});
    orv::RegisterToolPresets<CategorySet>({CORVPreset::PRESET_CATEGORY_SET, u"CategorySet"_s});
    AddManageFeature<CAssignmentSets>();
    AddViewerFeature<CSetsInView>();
}
