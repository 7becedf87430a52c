// Develop's presets, for whole pictures, tabs and groups, under their categories. A click applies one; its menu tidies
// them.
#include "Common/Presets/CDevelopPreset.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/UIControls/Presets/Exchange/CExportPresetsDlg.h"
#include "Common/UIControls/Presets/PresetDialogs.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Develop/CDevelopPreview.h"
#include "Common/ZozuDez/Develop/DevelopScope.h"
#include "Common/ZozuDez/Develop/Panes/DevelopPanes.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QTreeWidget>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr auto Group = CORVPreset::CategoryGroup::Develop;
enum ItemType { PresetItem = QTreeWidgetItem::UserType, CategoryItem, DamagedItem };
using Purpose = CPresetOrCategoryDlg::Purpose;
constexpr int GuidRole = Qt::UserRole;                          // two of different kinds may have one name
constexpr int NameRole = Qt::UserRole, KindRole = NameRole + 1; // of a damaged one

class CDevelopPresetsList final : public QTreeWidget {
public:
    explicit CDevelopPresetsList(CDevelopPreview& preview)
        : m_preview(preview)
    {
        setAccessibleName(Str(150185, "Presets"));
        setFrameShape(QFrame::NoFrame);
        setHeaderHidden(true);
        for (const auto signal : {&QTreeWidget::itemClicked, &QTreeWidget::itemActivated})
            connect(
                this, signal, this, [this](QTreeWidgetItem* item) { ApplyDevelopPreset(m_preview, PresetOf(item)); });
        connect(&m_manager, &CORVPresetManager::CategoryChanged, this, [this](const QString& from, const QString& to) {
            for (QTreeWidgetItem* const item : findItems(from, Qt::MatchExactly))
                if (item->type() == CategoryItem)
                    item->setText(0, to); // by this, a closed one stays closed
        });
        connect(&m_manager, &CORVPresetManager::PresetChanged, this, &CDevelopPresetsList::Fill, Qt::QueuedConnection);
        connect(
            &m_manager, &CORVPresetManager::CategoryChanged, this, &CDevelopPresetsList::Fill, Qt::QueuedConnection);
        Fill();
    }

protected:
    void contextMenuEvent(QContextMenuEvent* event) override
    {
        const QTreeWidgetItem* item
            = event->reason() == QContextMenuEvent::Mouse ? itemAt(event->pos()) : currentItem();
        QMenu menu(this);
        const QTreeWidgetItem* folder = item && item->type() == PresetItem ? item->parent() : item;
        const QString category = folder && folder->type() == CategoryItem ? folder->text(0) : QString();
        menu.addAction(Str(150006, "Save as preset…"), [=, this] {
            const PresetPtr saved = SaveDevelopPreset(m_preview, {}, this);
            if (saved && !category.isEmpty())
                ReportPresetResult(this, m_manager.AddPresetToCategory(category, saved), saved->GetName());
        });
        menu.addAction(Str(150190, "New category…"), [this] {
            if (const auto name = AskName(Purpose::NewCategory, m_manager.GetCategories(Group)))
                ReportPresetResult(this, m_manager.AddCategory(*name, Group), *name);
        });
        menu.addAction(Str(301065, "Import presets…"), [this] { ImportPresets(this); });
        menu.addAction(Str(301066, "Export presets…"), [this] { ExportPresets(this); });
        menu.addSeparator();
        if (!m_manager.GetCategories(Group).isEmpty()) {
            menu.addAction(Str(150282, "Open all categories"), [this] { expandAll(); });
            menu.addAction(Str(150283, "Close all categories"), [this] {
                if (currentItem() && currentItem()->parent()) // its category would open again by itself
                    setCurrentItem(currentItem()->parent());
                collapseAll();
            });
            menu.addSeparator();
        }
        if (const PresetPtr preset = PresetOf(item))
            AddPresetItems(menu, preset);
        else if (item && item->type() == CategoryItem)
            AddCategoryItems(menu, item->text(0));
        else if (item && item->type() == DamagedItem)
            AddDamagedItems(
                menu, item->data(0, NameRole).toString(), CORVPreset::PresetTypes(item->data(0, KindRole).toInt()));
        menu.exec(event->globalPos());
    }

private:
    [[nodiscard]] PresetPtr PresetOf(const QTreeWidgetItem* item) const
    {
        if (item && item->type() == PresetItem)
            for (const PresetPtr& preset : m_manager.GetPresetsOfGroup(Group))
                if (preset->GetGuid() == item->data(0, GuidRole).toString())
                    return preset;
        return nullptr;
    }

    QTreeWidgetItem* NewItem(const CORVPreset& preset) const
    {
        auto* item = new QTreeWidgetItem({CDevelopPreset::GetNameWithKind(preset)}, PresetItem);
        item->setData(0, GuidRole, preset.GetGuid());
        return item;
    }

    void Fill()
    {
        QStringList folded;
        for (int i = 0; i < topLevelItemCount(); ++i)
            if (topLevelItem(i)->childCount() > 0 && !topLevelItem(i)->isExpanded())
                folded << topLevelItem(i)->text(0);
        clear();
        const std::vector<PresetPtr> presets = m_manager.GetPresetsOfGroup(Group);
        QSet<const CORVPreset*> listed;
        for (const QString& category : m_manager.GetCategories(Group)) {
            auto* folder = new QTreeWidgetItem(this, {category}, CategoryItem);
            folder->setIcon(0, FolderIcon());
            for (const PresetPtr& preset : presets)
                if (preset->IsInCategory(category)) {
                    folder->addChild(NewItem(*preset));
                    listed << preset.get();
                }
        }
        for (const PresetPtr& preset : presets)
            if (!listed.contains(preset.get()))
                addTopLevelItem(NewItem(*preset));
        for (const CORVPreset::PresetTypes type : m_manager.GetTypes())
            for (const QString& name :
                CORVPreset::GetCategoryGroup(type) == Group ? m_manager.GetRefusedNames(type) : QStringList()) {
                auto* item
                    = new QTreeWidgetItem(this, {Str(150191, "“%1” is damaged or too new").arg(name)}, DamagedItem);
                item->setForeground(0, Look::Dim());
                item->setData(0, NameRole, name);
                item->setData(0, KindRole, type);
            }
        for (int i = 0; i < topLevelItemCount(); ++i)
            topLevelItem(i)->setExpanded(!folded.contains(topLevelItem(i)->text(0)));
    }

    std::optional<QString> AskName(Purpose purpose, const QStringList& taken, const QString& name = {})
    {
        CPresetOrCategoryDlg dialog(this, purpose, taken, name);
        return dialog.exec() == QDialog::Accepted ? std::optional(dialog.GetName()) : std::nullopt;
    }

    void AddPresetItems(QMenu& menu, const PresetPtr& preset)
    {
        const QString name = preset->GetName();
        QMenu* categories = menu.addMenu(Str(150192, "Categories"));
        for (const QString& category : m_manager.GetCategories(Group)) {
            QAction* item = categories->addAction(QString(category).replace(u'&', u"&&"_s), [=, this](bool isIn) {
                ReportPresetResult(this,
                    isIn ? m_manager.AddPresetToCategory(category, preset)
                         : m_manager.RemovePresetFromCategory(category, preset),
                    name);
            });
            item->setCheckable(true);
            item->setChecked(preset->IsInCategory(category));
        }
        menu.addAction(Str(150193, "Rename…"), [=, this] {
            if (const auto newName = AskName(Purpose::RenamePreset, m_manager.GetPresetNames(preset->GetType()), name))
                ReportPresetResult(this, m_manager.RenamePreset(preset, *newName), name);
        });
        menu.addAction(Str(150026, "Delete"), [=, this] {
            if (MayDelete(name))
                ReportPresetResult(this, m_manager.DeletePreset(preset), name);
        });
    }

    void AddDamagedItems(QMenu& menu, const QString& name, CORVPreset::PresetTypes type)
    {
        menu.addAction(Str(150026, "Delete"), [=, this] {
            if (!MayDelete(name))
                return;
            ReportPresetResult(this, m_manager.DeleteRefused(name, type), name);
            Fill();
        });
    }

    bool MayDelete(const QString& name)
    {
        return MirellMessageBox(this, Str(150194, "Delete the preset “%1”?").arg(name), MessageButtons::OkCancel,
                   MessageIcon::Question, {.action = Str(150026, "Delete"), .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok;
    }

    void AddCategoryItems(QMenu& menu, const QString& name)
    {
        menu.addAction(Str(150193, "Rename…"), [=, this] {
            if (const auto newName = AskName(Purpose::RenameCategory, m_manager.GetCategories(Group), name))
                ReportPresetResult(this, m_manager.RenameCategory(name, *newName, Group), name);
        });
        menu.addAction(Str(150195, "Remove the category, keep its presets"), [=, this] {
            if (MirellMessageBox(this, Str(150280, "Remove the category “%1”? Its presets stay.").arg(name),
                    MessageButtons::OkCancel, MessageIcon::Question,
                    {.action = Str(150281, "Remove"), .defaultAnswer = MessageAnswer::Cancel})
                == MessageAnswer::Ok)
                ReportPresetResult(this, m_manager.RemoveCategory(name, Group), name);
        });
    }

    CDevelopPreview& m_preview;
    CORVPresetManager& m_manager = CORVPresetManager::Instance();
};

} // namespace

QWidget* MakePresetsList(CDevelopPreview& preview)
{
    return new CDevelopPresetsList(preview);
}

} // namespace orv
