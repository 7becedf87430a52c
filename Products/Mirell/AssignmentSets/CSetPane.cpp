#include "Products/Mirell/AssignmentSets/CSetPane.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/ToolPresets.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/AssignmentSets/CSetDialog.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Trees/Assignment.h"

#include <QComboBox>
#include <QGridLayout>
#include <QPushButton>
#include <QStyleOptionButton>
#include <QStylePainter>
#include <QToolButton>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using orv::Str;

namespace {

orv::RegKey Key()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\AssignmentSets"_s};
}

int64_t Obtain(CDataManager& dataManager, CatalogKind kind, const QStringList& levels)
{
    return kind == CatalogKind::Keyword ? ObtainKeyword(dataManager, levels.join(u'|'))
                                        : ObtainCategory(dataManager, IMetadataNames::JoinPath(levels));
}

// By path and, for a keyword that is named alone, by its own name.
std::map<QString, LinkStatus> ReadStatesOf(CDataManager& dataManager, CatalogKind kind, const CDirRefTable& entries)
{
    const bool areKeywords = kind == CatalogKind::Keyword;
    const auto links = areKeywords ? dataManager.GetKeywordHelper()->GetEntryKeywords(entries)
                                   : dataManager.GetCategoryHelper()->GetEntryCategories(entries);
    std::map<QString, LinkStatus> states;
    for (const auto& [id, status] : links) {
        MetadataValue value;
        QStringList path;
        const int field = areKeywords ? MDSF_DB_KEYWORDS : MDSF_DB_CATEGORIES;
        value.SetKeywordList(
            &dataManager.GetFieldDefinition(field), {{id, static_cast<int64_t>(status)}}, &dataManager);
        if (!(areKeywords ? value.GetKeywordPaths(path) : value.GetStrings(path)) || path.isEmpty())
            continue;
        const QStringList levels = areKeywords ? path[0].split(u'|') : IMetadataNames::SplitPath(path[0]);
        states[levels.join(u'|').toCaseFolded()] = status;
        if (areKeywords)
            states.emplace(levels.last().toCaseFolded(), status);
    }
    return states;
}

// A long name ends in dots; the tip has it whole.
class CSetButton final : public QPushButton {
public:
    using QPushButton::QPushButton;

private:
    void paintEvent(QPaintEvent* /*event*/) override
    {
        QStyleOptionButton option;
        initStyleOption(&option);
        const int room = style()->subElementRect(QStyle::SE_PushButtonContents, &option, this).width();
        option.text = option.fontMetrics.elidedText(option.text, Qt::ElideRight, room, Qt::TextShowMnemonic);
        QStylePainter(this).drawControl(QStyle::CE_PushButton, option);
    }
};

} // namespace

CSetPane::CSetPane(IBrowser& browser, const SetKind& kind)
    : m_browser(browser)
    , m_kind(kind)
    , m_store(MakeToolPresetStore(kind.presets))
    , m_choice(new QComboBox)
{
    m_choice->setPlaceholderText(Str(22575, "Choose a set"));
    m_choice->setAccessibleName(Str(kind.title));
    QToolButton *const edit = IconButton(u"pencil"_s, Str(228305, "Change this set, or make another")),
                       *const add = IconButton(u"plus-lg"_s, Str(228306, "New set"));
    auto* line = new QHBoxLayout;
    line->addWidget(m_choice, 1);
    line->addWidget(edit);
    line->addWidget(add);
    auto* buttons = new QWidget;
    m_grid = new QGridLayout(buttons);
    m_grid->setContentsMargins(0, 0, 0, 0);
    m_grid->setSpacing(4);
    m_empty = Note(Str(kind.emptyText));
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(10, 8, 10, 8);
    all->addLayout(line);
    all->addWidget(m_empty);
    all->addWidget(buttons);
    all->addStretch();

    connect(edit, &QToolButton::clicked, this, [this] { Edit(m_choice->currentText()); });
    connect(add, &QToolButton::clicked, this, [this] { Edit({}); });
    connect(m_choice, &QComboBox::activated, this, [this] {
        static_cast<void>(Key().SetString(QLatin1String(m_kind.setting), m_choice->currentText()));
        ShowSet();
    });
    m_selectionSettles.setSingleShot(true);
    m_selectionSettles.setInterval(100ms);
    connect(&m_selectionSettles, &QTimer::timeout, this, &CSetPane::ReadStates);
    if (IFileList* const list = browser.GetFileListController())
        connect(list, &IFileList::SelectionChanged, &m_selectionSettles, qOverload<>(&QTimer::start));
    m_store->Watch(this, [this] { FillChoice(); });
    browser.Attach(this);
    FillChoice();
}

CSetPane::~CSetPane()
{
    m_browser.Detach(this);
    m_port.Close();
}

void CSetPane::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    using enum orv::Notification;
    if (notification
        && (notification->code == CategoriesAssigned || notification->code == CategoriesRefresh
            || notification->code == DirEntriesChanged))
        m_selectionSettles.start();
}

void CSetPane::FillChoice()
{
    const QStringList names = m_store->GetNames();
    m_choice->clear();
    m_choice->addItems(names);
    const int chosen = m_choice->findText(Key().GetString(QLatin1String(m_kind.setting), {}), Qt::MatchFixedString);
    m_choice->setCurrentIndex(chosen >= 0 ? chosen : names.isEmpty() ? -1 : 0);
    ShowSet();
}

void CSetPane::ShowSet()
{
    for (const auto& each : std::exchange(m_buttons, {}))
        delete each.first;
    m_set = m_kind.makeSet();
    const QString values = m_choice->currentIndex() < 0 ? QString() : m_store->Load(m_choice->currentText());
    const bool isThere
        = !values.isEmpty() && Succeeded(m_set->FromJson(QJsonDocument::fromJson(values.toUtf8()).object()));
    m_empty->setVisible(!isThere);
    for (int i = 0; isThere && i < m_set->columns * m_set->rows; ++i) {
        const QStringList levels = AssignmentSet::GetLevels(m_set->names.value(i));
        if (levels.isEmpty())
            continue;
        auto* button = new CSetButton(QString(levels.last()).replace(u'&', u"&&"_s));
        button->setCheckable(true);
        button->setToolTip(levels.join(u" › "_s));
        button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // all are equally wide
        connect(button, &QPushButton::clicked, this, [this, button, name = levels.join(u'|')] {
            button->setChecked(!button->isChecked()); // the catalog decides
            Toggle(name);
        });
        m_grid->addWidget(button, i / m_set->columns, i % m_set->columns);
        m_buttons.emplace_back(button, levels.join(u'|'));
    }
    for (int column = 0; column < AssignmentSet::MostColumns; ++column)
        m_grid->setColumnStretch(column, isThere && column < m_set->columns ? 1 : 0);
    m_selectionSettles.start();
}

void CSetPane::Edit(const QString& name)
{
    CSetDialog dialog(window(), m_kind, name);
    if (dialog.exec() != QDialog::Accepted)
        return;
    static_cast<void>(Key().SetString(QLatin1String(m_kind.setting), dialog.GetName()));
    FillChoice();
}

void CSetPane::Toggle(const QString& name)
{
    const CDirRefTable entries = m_browser.GetEntries(EntrySource::ItemSelection);
    if (entries.IsEmpty())
        return;
    m_threads.Start(u"Find a keyword or category"_s,
        [this, port = m_port, entries, name, kind = m_kind.kind, data = m_browser.GetDataManager()](auto&) {
            const int64_t id = data->GetDatabase() ? Obtain(*data, kind, name.split(u'|')) : 0;
            port.Post([this, entries, name, id] {
                if (id == 0) {
                    MirellMessageBox(window(), Str(124005, "The catalog didn't take the change."));
                    return;
                }
                ChangeAssignment(m_browser, {.kind = m_kind.kind, .id = id, .name = name.section(u'|', -1)}, entries,
                    Assignment::Toggle,
                    [frame = m_browser.GetFrameWnd(), given = m_kind.given] { frame->OnCmdMsg(given, nullptr); });
            });
        });
}

void CSetPane::ReadStates()
{
    m_threads.QuitAll(false);
    const CDirRefTable entries = m_browser.GetEntries(EntrySource::ItemSelection);
    if (entries.IsEmpty() || m_buttons.empty())
        return ShowStates({});
    m_threads.Start(u"Look what pictures have"_s,
        [this, port = m_port, entries, kind = m_kind.kind, data = m_browser.GetDataManager()](auto& quit) {
            const auto states
                = data->GetDatabase() ? ReadStatesOf(*data, kind, entries) : std::map<QString, LinkStatus>();
            if (!quit.IsQuitRequested())
                port.Post([this, states] { ShowStates(states); });
        });
}

void CSetPane::ShowStates(const std::map<QString, LinkStatus>& states)
{
    const bool isEnabled = m_browser.GetSelectedCount(EntrySource::ItemSelection) > 0;
    for (const auto& [button, name] : m_buttons) {
        const auto found = states.find(name.toCaseFolded());
        QFont font = button->font();
        font.setItalic(found != states.end() && found->second == LinkStatus::Some);
        button->setFont(font);
        button->setChecked(found != states.end() && found->second == LinkStatus::All);
        button->setEnabled(isEnabled);
    }
}
