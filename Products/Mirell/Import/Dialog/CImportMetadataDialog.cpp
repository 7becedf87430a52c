#include "Products/Mirell/Import/Dialog/CImportMetadataDialog.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/MetadataPresets/CMetadataPresetForm.h"
#include "Products/Mirell/Properties/CMultiValuePickerDialog.h"
#include "Products/Mirell/Properties/CMultiValueRichEditCtrl.h"
#include "Products/Mirell/Properties/CPropsAssignTree.h"
#include "Products/Mirell/SearchRules/CategoryPaths.h"

#include <QCheckBox>
#include <QPushButton>
#include <QTabWidget>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

const QString s_lastPage = u"ImportPropertyPaneTabID"_s;

} // namespace

CImportMetadataDialog::CImportMetadataDialog(QWidget* owner, CDataManager& dataManager, const ImportMetadata& metadata)
    : CMirellDialog(owner, Str(263040, "Metadata for the imported pictures"), 620)
    , m_data(dataManager)
    , m_metadata(metadata)
    , m_categories(new CPropsAssignTree)
{
    auto* pages = new QTabWidget;
    auto* form = new CMetadataPresetForm(dataManager, m_metadata.fields);
    form->widget()->setContentsMargins(0, Look::RowGap, 0, 0);
    form->OfferKeywords([this](const QString& text) { return ChooseKeywords(text); });
    pages->addTab(form, Str(21599, "Metadata"));
    pages->addTab(MakeCategories(), Str(18217, "Categories"));
    // The page that was used last. They are stored as 1 and 2.
    const orv::RegKey key(orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath));
    pages->setCurrentIndex(key.GetDWORD(s_lastPage, 1) == 2 ? 1 : 0);
    connect(
        pages, &QTabWidget::currentChanged, this, [key](int page) { key.SetDWORD(s_lastPage, uint32_t(page) + 1); });
    auto* tag = new QCheckBox(Str(263041, "Tag the pictures"));
    tag->setChecked(m_metadata.isTagged);
    connect(tag, &QCheckBox::toggled, this, [this](bool isOn) { m_metadata.isTagged = isOn; });
    Body()->addWidget(pages, 1);
    Body()->addWidget(tag);
    SetAction(Str(32958, "Done"));
    ListCategories();
}

CImportMetadataDialog::~CImportMetadataDialog()
{
    m_port.Close();
    m_threads.QuitAll(true);
}

std::optional<QString> CImportMetadataDialog::ChooseKeywords(const QString& text)
{
    QStringList others, keywords; // others: the picture's own, and placeholders
    for (const QString& part : CMultiValueRichEditCtrl::Split(text))
        (part.contains(u'*') || part.contains(u'<') ? others : keywords) << part;
    CMultiValuePickerDialog picker(this, m_data, MDSF_IPTC_KEYWORDS, keywords, {});
    if (picker.exec() != QDialog::Accepted)
        return {};
    return (others + picker.GetValues()).join(u", "_s);
}

QWidget* CImportMetadataDialog::MakeCategories()
{
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(0, Look::RowGap, 0, 0);
    auto* scroll = new QScrollArea;
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setWidgetResizable(true);
    auto* content = new QWidget;
    auto* rows = new QVBoxLayout(content);
    rows->setContentsMargins({});
    rows->addWidget(m_categories);
    rows->addStretch();
    scroll->setWidget(content);
    QPushButton* add = PushButton(Str(263042, "New category…"));
    column->addWidget(scroll, 1);
    column->addWidget(add, 0, Qt::AlignLeft);
    m_categories->setAccessibleName(Str(18217, "Categories"));
    connect(add, &QPushButton::clicked, this, &CImportMetadataDialog::AddCategory);
    connect(m_categories, &CPropsAssignTree::Assigned, this, [this](int64_t id, bool isAssigned) {
        std::erase_if(m_metadata.categories, [id](const auto& category) { return category.id == id; });
        if (isAssigned)
            m_metadata.categories.push_back({id, GetCategoryPath(m_all, id)});
    });
    return page;
}

void CImportMetadataDialog::ListCategories()
{
    if (!m_data.IsConnected())
        return;
    m_threads.Start(u"Categories to choose from"_s, [this, port = m_port, &data = m_data](auto&) {
        const CCatalogAnswers answers;
        const CatalogBranches all = ReadBranches(data, CatalogKind::Category);
        port.Post([this, all, areAll = answers.AreComplete(), nodes = LoadAssignableNodes(MDSF_DB_CATEGORIES, data)] {
            m_all = all;
            if (areAll)
                m_metadata.FindCategories(all); // what isn't here can't be unticked either
            m_categories->SetNodes(nodes);
            ShowCategories();
        });
    });
}

void CImportMetadataDialog::ShowCategories()
{
    std::vector<MergedValue::Item> assigned;
    for (const auto& category : m_metadata.categories)
        assigned.push_back({.text = {}, .id = category.id});
    m_categories->ShowAssigned(assigned);
}

void CImportMetadataDialog::AddCategory()
{
    QTreeWidgetItem* const parent = m_categories->currentItem();
    const auto name = AskForName(this,
        {Str(263043, "New category"),
            parent ? Str(263044, "Name, below “%1”").arg(parent->text(0)) : Str(129026, "Name"),
            Str(129075, "Create")});
    if (!name)
        return;
    const int64_t parentID = parent ? parent->data(0, Qt::UserRole).toLongLong() : 0;
    m_threads.Start(u"New category"_s, [this, port = m_port, &data = m_data, parentID, name = *name](auto&) {
        CDBCategoryRec made;
        const bool isMade = data.GetDatabase() && data.GetCategoryHelper()->CreateCategory(parentID, name, made);
        port.Post([this, isMade, id = int64_t(made.CAT_ID)] {
            if (!isMade)
                return void(MirellMessageBox(this, Str(59114, "The catalog didn't take the change.")));
            m_metadata.categories.push_back({id});
            ListCategories();
        });
    });
}
