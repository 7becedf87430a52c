#include "Products/Mirell/View/CFilmStrip.h"

#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"

#include <QScopedValueRollback>
#include <QScrollBar>

CFilmStrip::CFilmStrip(IBrowser& browser)
    : CFileListController(browser)
{
}

QWidget* CFilmStrip::CreateStrip(QWidget* parent)
{
    CAdvancedFileListCtrl* list = CreateListCtrl(parent);
    list->setFocusPolicy(Qt::NoFocus); // keys belong to the picture
    list->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list->setFixedHeight(list->Layout().cell.height() + list->horizontalScrollBar()->sizeHint().height() + 8);
    list->installEventFilter(this);
    return list;
}

// A strip that became shorter must still show where one is.
bool CFilmStrip::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        QMetaObject::invokeMethod(
            this, [this] { SetCurrent(m_current); }, Qt::QueuedConnection);
    return CFileListController::eventFilter(object, event);
}

void CFilmStrip::SetEntries(const CDirRefTable& entries, int current)
{
    const QScopedValueRollback setting(m_isSetting, true);
    auto groups = std::make_shared<CGroupTable>();
    groups->AddEntriesToRestGroup(entries);
    SetListing(std::move(groups));
    SetCurrent(current);
}

void CFilmStrip::SetCurrent(int index)
{
    const QScopedValueRollback setting(m_isSetting, true);
    CAdvancedFileListCtrl& list = *GetListCtrl();
    m_current = index;
    if (index < 0 || index >= list.RowCount())
        return;
    const bool wasClicked = list.GetFocusRow() == index && list.underMouse();
    list.SelectOnly(index);
    if (QScrollBar* bar = list.horizontalScrollBar(); !wasClicked)
        bar->setValue(bar->value() + list.GetRowRect(index).center().x() - list.viewport()->width() / 2);
}

// Whatever was done with modifiers and rubber bands: commands mean the picture that is seen.
void CFilmStrip::OnSelectionChanged()
{
    CFileListController::OnSelectionChanged();
    // This comes after our own choice too; answering that with the same choice would go on for ever.
    const CAdvancedFileListCtrl& list = *GetListCtrl();
    if (m_current >= 0 && m_current < list.RowCount() && (list.GetSelectedCount() != 1 || !list.IsSelected(m_current)))
        SetCurrent(m_current);
}

QImage CFilmStrip::GetThumbnailOf(int index) const
{
    return GetThumbnail(GetListCtrl()->Layout().Locate(index));
}

void CFilmStrip::OnFocusChanged(const DirEntryRefCountPtr& /*entry*/)
{
    if (!m_isSetting)
        Q_EMIT Chosen(GetListCtrl()->GetFocusRow());
}
