#include "Products/Mirell/BatchProcess/Wizard/CBatchFileList.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/ShortList.h"
#include "Products/Mirell/SelectItems/CCXSelectItemsDialog.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"

#include <QListView>
#include <QListWidget>
#include <QPushButton>
#include <QScrollBar>
#include <QShortcut>
#include <QStyledItemDelegate>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {
constexpr QSize Thumbnail(48, 36);
constexpr int RowHeight = 42;
} // namespace

// The name behind a thumbnail, as soon as that is there.
class CBatchFileList::Rows : public QStyledItemDelegate {
public:
    explicit Rows(CBatchFileList& files)
        : QStyledItemDelegate(&files)
        , m_owner(files)
    {
    }

    QSize sizeHint(const QStyleOptionViewItem& /*option*/, const QModelIndex& /*index*/) const override
    {
        return {0, RowHeight};
    }

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        option->features |= QStyleOptionViewItem::HasDecoration;
        option->decorationSize = Thumbnail;
        const double scale = m_owner.devicePixelRatioF();
        const auto found = m_owner.m_thumbnails.Lookup(m_owner.m_files.GetAt(index.row()), Thumbnail * scale);
        if (!found || found->image.isNull())
            return;
        QPixmap picture = QPixmap::fromImage(found->image);
        picture.setDevicePixelRatio(scale);
        option->icon = QIcon(picture);
        option->icon.addPixmap(picture, QIcon::Selected); // untinted
    }

private:
    CBatchFileList& m_owner;
};

CBatchFileList::CBatchFileList(CDirRefTable& files, IBrowser& browser)
    : m_files(files)
    , m_browser(browser)
    , m_list(new QListWidget)
    , m_remove(PushButton(Str(162099, "Remove")))
{
    setFocusProxy(m_list);
    m_list->setAccessibleName(Str(10960, "Files"));
    m_list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    m_list->setUniformItemSizes(true); // fifty thousand rows cost no more than those that are seen
    m_list->setFrameShape(QFrame::NoFrame);
    m_list->setTextElideMode(Qt::ElideMiddle); // the numbers of cameras are at the end
    m_list->setItemDelegate(new Rows(*this));
    m_list->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    m_list->viewport()->installEventFilter(this);
    OnMsg<ThumbnailsReadyMsg>([this](auto&) {
        m_thumbnails.TakeReady();
        m_list->viewport()->update();
    });
    connect(m_list->verticalScrollBar(), &QScrollBar::valueChanged, this, &CBatchFileList::WantThumbnails);
    QPushButton* add = PushButton(Str(162100, "Add…"));
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(add);
    buttons->addWidget(m_remove);
    buttons->addStretch();
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, Look::RowGap, 0, 0);
    column->addWidget(m_list, 1);
    column->addLayout(buttons);

    connect(add, &QPushButton::clicked, this, &CBatchFileList::AddFiles);
    connect(m_remove, &QPushButton::clicked, this, &CBatchFileList::RemoveSelected);
    connect(new QShortcut(QKeySequence::Delete, m_list, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
        this, &CBatchFileList::RemoveSelected);
    connect(m_list, &QListWidget::currentRowChanged, this, &CBatchFileList::CurrentChanged);
    connect(m_list, &QListWidget::itemSelectionChanged, this,
        [this] { m_remove->setEnabled(!m_list->selectedItems().isEmpty()); });
    Fill(0);
}

CBatchFileList::~CBatchFileList()
{
    m_port.Close();
}

bool CBatchFileList::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::Resize || event->type() == QEvent::Show)
        WantThumbnails();
    return QWidget::eventFilter(object, event);
}

// Of the rows that are seen, and of as many below.
void CBatchFileList::WantThumbnails()
{
    const int first = m_list->verticalScrollBar()->value() / RowHeight,
              seen = m_list->viewport()->height() / RowHeight + 2;
    CDirRefTable files;
    for (int row = first; row < std::min(first + 2 * seen, m_files.GetCount()); ++row)
        files.Add(m_files[row]);
    if (m_list->isVisible())
        m_thumbnails.Want(files, Thumbnail * devicePixelRatioF());
}

void CBatchFileList::Fill(int current)
{
    {
        const QSignalBlocker quiet(m_list);
        m_list->clear();
        QStringList names;
        for (const DirEntryRefCountPtr& file : m_files)
            names << file->GetDisplayName();
        m_list->addItems(names);
        m_list->setCurrentRow(std::min(current, m_files.GetCount() - 1));
    }
    m_remove->setEnabled(!m_files.IsEmpty());
    WantThumbnails();
    Q_EMIT FilesChanged();
    Q_EMIT CurrentChanged();
}

DirEntryRefCountPtr CBatchFileList::GetCurrent() const
{
    return m_files.GetAt(m_list->currentRow());
}

bool CBatchFileList::CanStep(int direction) const
{
    const int row = m_list->currentRow() + direction;
    return row >= 0 && row < m_files.GetCount();
}

void CBatchFileList::Step(int direction)
{
    if (CanStep(direction))
        m_list->setCurrentRow(m_list->currentRow() + direction);
}

void CBatchFileList::AddFiles()
{
    CCXSelectItemsDialog dialog({}, m_browser, this);
    if (!dialog.RunAndCollect())
        return;
    const CDirRefTable chosen = dialog.GetChosenEntries();
    QStringList leftOut;
    const CDirRefTable taken = chosen.Filter([&](const IDirEntry& file) {
        const bool isTaken = IsStillPicture(file)
            && PlugInManager::GetInstance().GetFormatIdForPath(file.GetPath()) != FormatId("ORVC");
        if (!isTaken)
            leftOut << file.GetDisplayName();
        return isTaken;
    });
    const int before = m_files.GetCount();
    m_files.MergeNew(taken);
    if (m_files.GetCount() > before)
        Fill(before);
    if (!leftOut.isEmpty())
        MirellMessageBox(this,
            Str(1468, "Some of the files were left out, because their format isn't supported.") + u"\n\n"_s
                + ShortList(leftOut),
            MessageButtons::Ok, MessageIcon::Information);
}

void CBatchFileList::RemoveSelected()
{
    std::vector<int> rows;
    for (const QListWidgetItem* item : m_list->selectedItems())
        rows.push_back(m_list->row(item));
    if (rows.empty())
        return;
    std::ranges::sort(rows);
    CDirRefTable removed;
    for (const int row : rows)
        removed.Add(m_files[row]);
    m_files.RemoveEntries(removed);
    Fill(rows.back() + 1 - int(rows.size())); // the one behind the last
}
