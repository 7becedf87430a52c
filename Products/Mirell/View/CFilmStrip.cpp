#include "Products/Mirell/View/CFilmStrip.h"

#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"

#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTimer>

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
    m_listed = entries;
    m_leftOut = FindLeftOut();
    auto groups = std::make_shared<CGroupTable>();
    CDirRefTable shown = m_leftOut.empty() ? entries : CDirRefTable();
    for (int index = 0; !m_leftOut.empty() && index < entries.GetCount(); ++index)
        if (RowOf(index) >= 0)
            shown.Add(entries[index]);
    groups->AddEntriesToRestGroup(shown);
    SetListing(std::move(groups));
    SetCurrent(current);
}

void CFilmStrip::ShowOnly(Shows shows)
{
    m_shows = std::move(shows);
    if (FindLeftOut() != m_leftOut)
        SetEntries(CDirRefTable(m_listed), m_current);
}

std::vector<int> CFilmStrip::FindLeftOut() const
{
    std::vector<int> leftOut;
    for (int index = 0; m_shows && index < m_listed.GetCount(); ++index)
        if (!m_shows(m_listed[index]))
            leftOut.push_back(index);
    return leftOut;
}

int CFilmStrip::RowOf(int index) const
{
    const auto next = std::ranges::lower_bound(m_leftOut, index);
    return next != m_leftOut.end() && *next == index ? -1 : index - int(next - m_leftOut.begin());
}

void CFilmStrip::SetCurrent(int index)
{
    const QScopedValueRollback setting(m_isSetting, true);
    CAdvancedFileListCtrl& list = *GetListCtrl();
    m_current = index;
    const int row = RowOf(index);
    if (row < 0 || row >= list.RowCount())
        return;
    // A mouse that only rests here, after a click into the list that was in this place, has clicked nothing.
    const bool wasClicked = list.GetFocusRow() == row && list.underMouse()
        && list.viewport()->rect().contains(list.GetRowRect(row).center());
    if (!m_selectsSeveral || !list.IsSelected(row)) // else it is one of those that the person has gathered
        list.SelectOnly(row);
    if (!wasClicked) // at once, else the glide that choosing it has begun would leave it at the edge
        list.PlaceRowAt(row, {(list.viewport()->width() - list.GetRowRect(row).width()) / 2, 0});
}

void CFilmStrip::SelectSeveral(bool may)
{
    if (std::exchange(m_selectsSeveral, may) && !may)
        SetCurrent(m_current);
}

// Whatever was done with modifiers and rubber bands: commands mean the picture that is seen.
void CFilmStrip::OnSelectionChanged()
{
    CFileListController::OnSelectionChanged();
    if (m_selectsSeveral)
        return;
    // This comes after our own choice too; answering that with the same choice would go on for ever.
    const CAdvancedFileListCtrl& list = *GetListCtrl();
    const int row = RowOf(m_current);
    if (row >= 0 && row < list.RowCount() && (list.GetSelectedCount() != 1 || !list.IsSelected(row)))
        SetCurrent(m_current);
}

void CFilmStrip::OnContextMenu(QPoint globalPosition, MenuPlace /*place*/)
{
    Q_EMIT MenuRequested(globalPosition);
    if (const int row = RowOf(m_current); row >= 0 && !GetListCtrl()->IsSelected(row)) // one sees again where one is
        SetCurrent(m_current);
}

QImage CFilmStrip::GetThumbnailOf(int index) const
{
    return GetThumbnail(GetListCtrl()->Layout().Locate(RowOf(index)));
}

void CFilmStrip::OnFocusChanged(const DirEntryRefCountPtr& /*entry*/)
{
    const bool onlySelects = m_selectsSeveral
        && (QGuiApplication::keyboardModifiers() & (Qt::ControlModifier | Qt::ShiftModifier)
            || QGuiApplication::mouseButtons() & Qt::RightButton);
    if (m_isSetting || onlySelects)
        return;
    int index = GetListCtrl()->GetFocusRow();
    for (const int leftOut : m_leftOut)
        index += leftOut <= index;
    Q_EMIT Chosen(index);
    if (m_selectsSeveral && m_current != index) // a question came: who stays, sees where, and can choose that one again
        QTimer::singleShot(0, this, [this] { SetCurrent(m_current); });
}
