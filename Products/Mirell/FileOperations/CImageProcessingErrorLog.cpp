#include "Products/Mirell/FileOperations/CImageProcessingErrorLog.h"

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHeaderView>
#include <QPushButton>
#include <QScrollBar>
#include <QTreeWidget>
#include <QVBoxLayout>

#include <algorithm>

using orv::Str;

void CImageProcessingErrorLog::Show(QWidget* owner, const QString& title) const
{
    if (m_entries.empty())
        return;
    auto* dialog = new CMirellDialog(owner, title, 720);
    auto* list = new QTreeWidget;
    list->setAccessibleName(title);
    list->setRootIsDecorated(false);
    list->setUniformRowHeights(true);
    list->setTextElideMode(Qt::ElideMiddle); // the end of a path tells which file it is
    list->setHeaderLabels({Str(120010, "File"), Str(120011, "Problem"), Str(120012, "Result")});
    for (const auto& [name, problem, outcome] : m_entries)
        new QTreeWidgetItem(list, {name, problem, outcome});
    QHeaderView* const header = list->header();
    const int rows = std::clamp(int(m_entries.size()), 5, 12); // seen at once, and none of them cut
    list->setMinimumHeight(header->sizeHint().height() + rows * list->sizeHintForRow(0) + 2 * list->frameWidth());
    header->setStretchLastSection(false); // for its own width
    for (const int column : {0, 1, 2})
        list->resizeColumnToContents(column);
    constexpr int LongName = 200;
    const int wholeName = header->sectionSize(0);
    header->resizeSection(0, std::min(LongName, wholeName));
    dialog->Body()->addWidget(list);
    const int around = 2 * (Look::DialogMargin + list->frameWidth()) + list->verticalScrollBar()->sizeHint().width();
    const int least = header->length() + around; // what happened is seen whole
    dialog->resize(std::max(dialog->width(), least), 0);
    if (const int room = dialog->width() - least; room > 0)
        header->resizeSection(0, std::min(wholeName, header->sectionSize(0) + room));
    header->setStretchLastSection(true);

    QPushButton* close = PushButton(Str(59006, "Close"), ButtonKind::Default);
    QObject::connect(close, &QPushButton::clicked, dialog, &QDialog::accept);
    dialog->SetButtons({nullptr, close});
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->open();
}
