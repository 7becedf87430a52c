#include "Common/ZozuDez/Develop/Groups/CLensMapManagementDlg.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHeaderView>
#include <QPushButton>
#include <QShortcut>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace orv {

namespace {

enum Column { Always, Kind, Maker, Model, Lens, Profile };

} // namespace

CLensMapManagementDlg::CLensMapManagementDlg(QWidget* owner, std::vector<LensProfileMapping> mappings)
    : CMirellDialog(owner, Str(301100, "Remembered lenses"), 960)
    , m_mappings(std::move(mappings))
    , m_list(new QTreeWidget)
{
    m_list->setAccessibleName(windowTitle());
    m_list->setProperty(StyleMark::Framed, true);
    m_list->setRootIsDecorated(false);
    m_list->setUniformRowHeights(true);
    m_list->setMinimumHeight(240);
    m_list->setHeaderLabels({Str(301101, "Always"), Str(26289, "File type"), Str(26283, "Camera make"),
        Str(26284, "Camera model"), Str(26285, "Lens"), Str(301102, "Profile")});
    for (size_t i = 0; i < m_mappings.size(); ++i) {
        const auto& [key, maker, model, lens, display, fringes, autoApply] = m_mappings[i];
        auto* item = new QTreeWidgetItem(
            m_list, {{}, key.imageType, key.maker, key.model, key.lens, display.isEmpty() ? lens : display});
        item->setCheckState(Always, autoApply ? Qt::Checked : Qt::Unchecked);
        item->setData(Always, Qt::UserRole, qulonglong(i));
        item->setToolTip(Lens, key.lens);
        item->setToolTip(Profile, maker + u'\n' + model + u'\n' + lens);
    }
    m_list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    for (const Column column : {Lens, Profile})
        m_list->header()->setSectionResizeMode(column, QHeaderView::Stretch);
    m_list->setCurrentItem(m_list->topLevelItem(0));
    Body()->addWidget(Note(Str(301103, "Tick a lens to have all its new pictures corrected from the start.")));
    Body()->addWidget(m_list, 1);

    QPushButton* remove = PushButton(Str(301104, "Remove"));
    remove->setAutoDefault(false);
    const auto update = [this, remove] { remove->setEnabled(m_list->currentItem()); };
    connect(remove, &QPushButton::clicked, this, &CLensMapManagementDlg::RemoveCurrent);
    connect(m_list, &QTreeWidget::currentItemChanged, remove, update);
    connect(new QShortcut(QKeySequence::Delete, m_list, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
        this, &CLensMapManagementDlg::RemoveCurrent);
    auto* row = new QHBoxLayout;
    row->addWidget(remove);
    row->addStretch();
    Body()->addLayout(row);
    SetAction(Str(150014, "Save"));
    update();
}

void CLensMapManagementDlg::RemoveCurrent()
{
    delete m_list->currentItem();
}

QTreeWidgetItem* CLensMapManagementDlg::FindItem(size_t index) const
{
    for (int row = 0; row < m_list->topLevelItemCount(); ++row)
        if (m_list->topLevelItem(row)->data(Always, Qt::UserRole).toULongLong() == index)
            return m_list->topLevelItem(row);
    return nullptr;
}

std::vector<LensProfileMapping> CLensMapManagementDlg::GetChanged() const
{
    std::vector<LensProfileMapping> changed;
    for (size_t i = 0; i < m_mappings.size(); ++i)
        if (const QTreeWidgetItem* item = FindItem(i);
            item && (item->checkState(Always) == Qt::Checked) != m_mappings[i].autoApply) {
            changed.push_back(m_mappings[i]);
            changed.back().autoApply = !m_mappings[i].autoApply;
        }
    return changed;
}

std::vector<LensProfileMapping> CLensMapManagementDlg::GetRemoved() const
{
    std::vector<LensProfileMapping> removed;
    for (size_t i = 0; i < m_mappings.size(); ++i)
        if (!FindItem(i))
            removed.push_back(m_mappings[i]);
    return removed;
}

} // namespace orv
