// The presets for whole pictures under their categories. A click applies one; its menu tidies them.
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/UIControls/Presets/Exchange/CExportPresetsDlg.h"
#include "Common/UIControls/Presets/PresetDialogs.h"
#include "Common/Utils/PathUtils.h"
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

constexpr auto Type = CORVPreset::PRESET_DEVELOP_GLOBAL;
constexpr auto Group = CORVPreset::CategoryGroup::Develop;
enum ItemType { PresetItem = QTreeWidgetItem::UserType, CategoryItem };
using Purpose = CPresetOrCategoryDlg::Purpose;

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
        menu.addAction(Str(150006, "Save as preset…"), [this] { SaveDevelopPreset(m_preview, {}, this); });
        menu.addAction(Str(150190, "New category…"), [this] {
            if (const auto name = AskName(Purpose::NewCategory, m_manager.GetCategories(Group)))
                ReportPresetResult(this, m_manager.AddCategory(*name, Group), *name);
        });
        menu.addAction(Str(301065, "Import presets…"), [this] { ImportPresets(this); });
        menu.addAction(Str(301066, "Export presets…"), [this] { ExportPresets(this); });
        menu.addSeparator();
        if (const PresetPtr preset = PresetOf(item))
            AddPresetItems(menu, preset);
        else if (item && item->type() == CategoryItem)
            AddCategoryItems(menu, item->text(0));
        menu.exec(event->globalPos());
    }

private:
    [[nodiscard]] PresetPtr PresetOf(const QTreeWidgetItem* item) const
    {
        return item && item->type() == PresetItem ? m_manager.FindPresetByName(item->text(0), Type) : nullptr;
    }

    void Fill()
    {
        clear();
        const std::vector<PresetPtr> presets = m_manager.GetPresets(Type);
        QSet<const CORVPreset*> listed;
        for (const QString& category : m_manager.GetCategories(Group)) {
            auto* folder = new QTreeWidgetItem(this, {category}, CategoryItem);
            folder->setIcon(0, ThemeIcon(u"folder"_s));
            for (const PresetPtr& preset : presets)
                if (preset->IsInCategory(category)) {
                    new QTreeWidgetItem(folder, {preset->GetName()}, PresetItem);
                    listed << preset.get();
                }
        }
        for (const PresetPtr& preset : presets)
            if (!listed.contains(preset.get()))
                new QTreeWidgetItem(this, {preset->GetName()}, PresetItem);
        for (const QString& path : m_manager.GetRefusedFiles())
            if (path.contains(CORVPreset::GetFolderName(Type)))
                (new QTreeWidgetItem(this, {Str(150191, "“%1” is damaged or too new").arg(GetFileNamePart(path))}))
                    ->setDisabled(true);
        expandAll();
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
            if (const auto newName = AskName(Purpose::RenamePreset, m_manager.GetPresetNames(Type), name))
                ReportPresetResult(this, m_manager.RenamePreset(preset, *newName), name);
        });
        menu.addAction(Str(150026, "Delete"), [=, this] {
            if (MirellMessageBox(this, Str(150194, "Delete the preset “%1”?").arg(name), MessageButtons::OkCancel,
                    MessageIcon::Question, {.action = Str(150026, "Delete"), .defaultAnswer = MessageAnswer::Cancel})
                == MessageAnswer::Ok)
                ReportPresetResult(this, m_manager.DeletePreset(preset), name);
        });
    }

    void AddCategoryItems(QMenu& menu, const QString& name)
    {
        menu.addAction(Str(150193, "Rename…"), [=, this] {
            if (const auto newName = AskName(Purpose::RenameCategory, m_manager.GetCategories(Group), name))
                ReportPresetResult(this, m_manager.RenameCategory(name, *newName, Group), name);
        });
        menu.addAction(Str(150195, "Remove the category, keep its presets"),
            [=, this] { ReportPresetResult(this, m_manager.RemoveCategory(name, Group), name); });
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
