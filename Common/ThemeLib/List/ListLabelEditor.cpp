#include "Common/ThemeLib/List/ListLabelEditor.h"

#include "Common/ThemeLib/List/CLabelEdit.h"
#include "Common/ThemeLib/List/ListNeighbours.h"

#include <QStyleHints>

using EditEnd = GroupingListView::EditEnd;
using EndKey = CLabelEdit::EndKey;

ListLabelEditor::ListLabelEditor(GroupingListView& list)
    : m_list(list)
{
    m_delay.setSingleShot(true);
    QObject::connect(&m_delay, &QTimer::timeout, [this] { Begin(m_clickedRow); });
}

ListLabelEditor::~ListLabelEditor()
{
    if (m_edit)
        m_edit->disconnect(&m_list); // it loses the focus when the list goes
}

int ListLabelEditor::Row() const
{
    return m_edit ? m_edit->Row() : -1;
}

void ListLabelEditor::BeginAfterClick(int row)
{
    m_clickedRow = row;
    m_delay.start(QGuiApplication::styleHints()->mouseDoubleClickInterval());
}

void ListLabelEditor::Begin(int row)
{
    Close();
    if (!m_list.Layout().Locate(row).IsItem() || !m_list.Layout().IsShown(row))
        return;
    m_list.ScrollRowIntoView(row);
    m_list.ScrollTo(m_list.ScrollPosition(), false); // the field needs its final place
    const QRect label = m_list.GetLabelRect(row);
    if (!label.isValid())
        return;

    m_edit = new CLabelEdit(row, label, m_list.viewport());
    m_isEnding = false;
    const std::optional<QStringList> completions = m_list.GetLabelCompletions();
    // What is there already isn't cut.
    m_edit->setMaxLength(RoomForNames(
        m_list.GetLabelMaxLength(), completions.value_or(QStringList()) + QStringList(m_list.GetLabelText(row))));
    m_confirmsUnchanged = completions.has_value();
    if (m_list.TakesLabelLines())
        m_edit->TakeLines();
    m_edit->SetText(m_list.GetLabelText(row), completions ? CLabelEdit::Select::All : CLabelEdit::Select::Name);
    if (completions)
        m_edit->Offer(*completions);
    QObject::connect(m_edit, &CLabelEdit::EditEnded, &m_list, [this](EndKey key) {
        if (key != EndKey::Escape)
            return End(key == EndKey::Enter ? EditEnd::Enter : key == EndKey::Tab ? EditEnd::Tab : EditEnd::FocusLost);
        Close();
        m_list.setFocus();
    });
    m_edit->show();
    m_edit->setFocus();
}

void ListLabelEditor::End(EditEnd end)
{
    if (!m_edit || std::exchange(m_isEnding, true))
        return;
    const bool isNews = !m_edit->IsUnchanged() || (m_confirmsUnchanged && end != EditEnd::FocusLost);
    const bool accepted = !isNews || m_list.CommitLabelEdit(m_edit->Row(), m_edit->GetText(), end);
    if (!m_edit)
        return; // the list was filled anew meanwhile
    if (!accepted) {
        m_edit->setFocus();
        m_edit->Resume();
        m_isEnding = false;
        return;
    }
    const int next = ListNeighbours::InSequence(m_list.Layout(), m_edit->Row(), 1);
    Close();
    if (end != EditEnd::FocusLost)
        m_list.setFocus();
    if (end == EditEnd::Tab && next >= 0) {
        m_list.SelectOnly(next);
        Begin(next);
    }
}

void ListLabelEditor::Close()
{
    ForgetClick();
    CLabelEdit* const edit = std::exchange(m_edit, nullptr);
    if (!edit)
        return;
    edit->disconnect(&m_list);
    if (edit->hasFocus())
        m_list.setFocus(); // else it would go to whatever comes next in the window
    edit->hide();
    edit->deleteLater();
    m_list.viewport()->update();
}

void ListLabelEditor::MoveTo(int row)
{
    if (!m_edit)
        return;
    if (const QRect label = row >= 0 ? m_list.GetLabelRect(row) : QRect(); label.isValid())
        m_edit->MoveTo(row, label);
    else
        Close();
}

void ListLabelEditor::KeepOver(const std::function<int()>& refill)
{
    CLabelEdit* const edit = std::exchange(m_edit, nullptr);
    const int row = refill();
    if (edit) {
        m_edit = edit;
        MoveTo(row);
    }
}
