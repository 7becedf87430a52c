#include "Products/Mirell/Properties/CPropsControl.h"

#include "Common/Metadata/CFieldChanges.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CDBDateTimeCtrl.h"
#include "Products/Mirell/Properties/CMultiValueRichEditCtrl.h"
#include "Products/Mirell/Properties/CPropsRowLabel.h"
#include "Products/Mirell/Properties/PropsFieldSlot.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr int DifferentValues = 748, Loading = TextId(22184, "Loading…");

class CPropsFactControl : public CPropsControl {
public:
    CPropsFactControl(METADATA_TAG tag, QWidget* parent)
        : CPropsControl(tag, m_text = new CPropsTextEdit, parent)
    {
        m_text->setReadOnly(true);
        m_text->setFocusPolicy(Qt::ClickFocus); // to copy it
    }
    [[nodiscard]] bool IsFact() const override { return true; }

protected:
    void Fill(const MergedValue& value) override
    {
        m_text->setPlaceholderText(value.differs ? Str(DifferentValues) : QString());
        m_text->SetTextQuietly(value.GetText());
    }
    void FillLoading(int /*pictures*/) override
    {
        m_text->SetTextQuietly({});
        m_text->setPlaceholderText(Str(Loading));
    }

private:
    CPropsTextEdit* m_text;
};

class CPropsEditControl : public CPropsControl {
public:
    CPropsEditControl(const CMetadataFieldDefn& field, QWidget* parent)
        : CPropsControl(field.GetTag(), m_edit = new CPropsTextEdit, parent)
    {
        m_edit->SetMultiLine(field.GetKind() == FieldKind::Memo);
        m_edit->SetMaxLength(GetPropsFieldSlot(field.GetTag()).maxLength);
        connect(m_edit, &QPlainTextEdit::textChanged, this, [this] {
            m_hasJustCome = false; // after Enter, what comes next belongs to the same word
            SetModified();
        });
        m_edit->installEventFilter(this);
    }

    [[nodiscard]] FieldEdit GetEdit() const override
    {
        FieldEdit edit{GetTag(), m_edit->toPlainText().trimmed()};
        edit.keepsOwnText = m_differs;
        edit.hasPlaceholders = true;
        edit.isWholeList = true;
        return edit;
    }
    void TakeEdit(const FieldEdit& edit) override
    {
        m_differs = edit.keepsOwnText;
        m_edit->setPlainText(edit.text);
    }

protected:
    void Fill(const MergedValue& value) override
    {
        const bool hadStar = std::exchange(m_differs, value.differs) && !m_differs;
        m_isLoading = m_hasJustCome = false;
        if (hadStar && !m_hasSelectedAll) // else the person means to replace the text
            m_edit->SetTextQuietly({});
        m_edit->setPlaceholderText(m_differs ? Str(DifferentValues) : QString());
        if (m_differs && m_edit->hasFocus() && !m_edit->isReadOnly())
            return ShowStar(); // somebody is about to add to it
        QString text;
        QStringList several;
        for (const MergedValue::Item& item : value.items)
            several += item.text;
        if (!several.isEmpty())
            text = several.join(u"; "_s);    // as they are typed
        else if (!value.value.GetText(text)) // as stored: a display text may look different
            text = value.GetText();
        m_edit->SetTextQuietly(text);
    }
    void FillLoading(int pictures) override
    {
        m_differs = m_isLoading = true;
        m_isOfSeveral = pictures > 1;
        m_hasSelectedAll = false;
        m_edit->setPlaceholderText(Str(Loading));
        m_edit->SetTextQuietly({});
        m_edit->setReadOnly(false);
        if (m_edit->window()->focusWidget() == m_edit) // the window itself may have lost the keyboard
            ShowStar();
        m_hasJustCome = false;
    }
    void Lock(bool locked) override
    {
        const bool wasLocked = m_edit->isReadOnly();
        m_edit->setReadOnly(locked);
        if (IsModified() || locked || !m_edit->hasFocus())
            return;
        if (m_differs)
            ShowStar(); // it was locked when the keyboard came
        else if (wasLocked)
            m_edit->moveCursor(QTextCursor::End); // what is typed now stands behind the text, as in a quick answer
    }

    bool eventFilter(QObject* object, QEvent* event) override
    {
        if (event->type() == QEvent::FocusIn) {
            m_hasJustCome = true;
            m_hasSelectedAll = false;
        }
        if (event->type() == QEvent::KeyPress)
            m_hasSelectedAll |= static_cast<QKeyEvent*>(event)->matches(QKeySequence::SelectAll);
        if (m_isLoading && event->type() == QEvent::KeyPress
            && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Backspace && !m_edit->textCursor().hasSelection()
            && m_edit->toPlainText().left(m_edit->textCursor().position()).trimmed() == u"*")
            return true; // one letter was meant, not all that the pictures have
        if (m_differs && !IsModified() && !m_edit->isReadOnly()) {
            if (event->type() == QEvent::FocusIn)
                ShowStar();
            else if (event->type() == QEvent::FocusOut)
                m_edit->SetTextQuietly({});
        }
        return CPropsControl::eventFilter(object, event);
    }

private:
    // Where texts differ, "*" stands for what each picture has: typing behind it adds, typing over it replaces. The
    // text of a single picture is never replaced before it is seen, unless somebody selects it.
    void ShowStar()
    {
        const bool replaces = !m_isLoading || m_isOfSeveral;
        const QString star = m_hasJustCome && !replaces ? u"* "_s : u"*"_s;
        if (m_edit->toPlainText() == star)
            return;
        m_edit->SetTextQuietly(star);
        if (replaces)
            m_edit->SelectForReplacing();
        else
            m_edit->moveCursor(QTextCursor::End);
    }

    CPropsTextEdit* m_edit;
    bool m_differs = false; // or may do so
    bool m_isLoading = false, m_isOfSeveral = false;
    bool m_hasSelectedAll = false; // by a key: one click selects the star, too
    bool m_hasJustCome = false;    // the keyboard: who was here before goes on where the text ends
};

class CPropsRichEditControl : public CPropsControl {
public:
    CPropsRichEditControl(METADATA_TAG tag, QWidget* parent)
        : CPropsControl(tag, m_edit = new CMultiValueRichEditCtrl, parent)
    {
        if (tag == MDSF_DB_KEYWORDS)
            m_edit->SetRefused(uR"("*/:>?\|)"_s); // "<" stands between a keyword and its parent
        else
            AddListButton();
        connect(m_edit, &QPlainTextEdit::textChanged, this, [this] { SetModified(); });
        m_edit->installEventFilter(this);
    }
    [[nodiscard]] CMultiValueRichEditCtrl* GetEditCtrl() const { return m_edit; }

    [[nodiscard]] FieldEdit GetEdit() const override
    {
        FieldEdit edit{.tag = GetTag(), .hasPlaceholders = true};
        if (m_hasSeparators) { // the text would fall apart elsewhere than between the values
            edit.added = m_given;
            return edit;
        }
        const QStringList values = m_edit->GetValues();
        for (const QString& value : values)
            if (const auto old = std::ranges::find(m_items, value, &AsShown);
                old == m_items.end() || (old->isPartial && !m_edit->GetPartial().contains(value)))
                edit.added += value;
        for (const MergedValue::Item& item : m_items)
            if (!values.contains(AsShown(item)))
                item.id ? edit.removedIDs.push_back(item.id) : edit.removed.push_back(item.text);
        return edit;
    }
    void TakeEdit(const FieldEdit& edit) override
    {
        if (m_hasSeparators && !edit.isWholeList) {
            m_given += edit.added;
            m_edit->setPlainText(m_edit->toPlainText() + u", "_s + edit.added.join(u", "_s));
            return;
        }
        m_hasSeparators = false; // nothing of what was there stays
        m_edit->setToolTip({});
        m_edit->setReadOnly(m_isLocked);
        QStringList values = edit.isWholeList ? edit.added : m_edit->GetValues() + edit.added;
        values.removeDuplicates();
        QStringList partial = edit.isWholeList ? QStringList() : m_edit->GetPartial();
        partial.removeIf([&](const QString& value) { return edit.added.contains(value); }); // now all get it
        m_edit->ChangeValues(values, partial);
    }

protected:
    void Fill(const MergedValue& value) override
    {
        QStringList shown, partial;
        m_items.clear();
        m_given.clear();
        for (const MergedValue::Item& item : value.items) {
            const QString text = AsShown(item);
            if (text.isEmpty() || (item.isPartial && partial.size() == MostPartial)) // what isn't shown stays as it is
                continue;
            m_items.push_back(item);
            if (!shown.contains(text))
                shown += text;
            if (item.isPartial)
                partial += text;
        }
        m_edit->SetValues(shown, partial);
        m_edit->setPlaceholderText(value.differs ? Str(DifferentValues)
                : GetTag() == MDSF_DB_KEYWORDS   ? Str(32975, "Add keywords")
                                                 : QString());
        // A value with a comma in it would come back in pieces.
        m_hasSeparators = !std::ranges::all_of(shown, &CMultiValueRichEditCtrl::CanHold);
        m_edit->setReadOnly(m_hasSeparators || m_isLocked);
        m_edit->setToolTip(m_hasSeparators ? Str(59106, "One of the values has a comma or semicolon") : QString());
    }
    void FillLoading(int /*pictures*/) override // what is typed meanwhile is added to what they have
    {
        Fill({});
        m_edit->setPlaceholderText(Str(Loading));
        m_edit->setReadOnly(false);
    }
    void Lock(bool locked) override
    {
        m_isLocked = locked;
        m_edit->setReadOnly(m_hasSeparators || m_isLocked);
        if (const QTextCursor caret = m_edit->textCursor(); !IsModified() && m_edit->hasFocus() && caret.atEnd()
            && !caret.hasSelection()) // Page Down went to the next picture
            m_edit->BeginNextValue();
        if (m_list)
            m_list->setEnabled(!locked);
    }

    bool eventFilter(QObject* object, QEvent* event) override
    {
        if (m_hasSeparators && !m_isLocked && event->type() == QEvent::KeyPress) {
            const QString text = static_cast<QKeyEvent*>(event)->text();
            if (!text.isEmpty() && text[0].isPrint()) {
                Q_EMIT SeparatorsFound();
                return true;
            }
        }
        return CPropsControl::eventFilter(object, event);
    }

private:
    static constexpr int MostPartial = 200; // a whole catalog has thousands, which nobody reads

    // Other programs leave blanks around their values: " Anna". From the text they come back without, and " Anna" of
    // three pictures would look like a new value for all.
    static QString AsShown(const MergedValue::Item& item) { return item.text.simplified(); }

    void AddListButton()
    {
        m_list = IconButton(u"three-dots"_s, Str(59134, "Choose from the list"), Look::RowHeight, 14);
        layout()->addWidget(m_list);
        layout()->setAlignment(m_list, Qt::AlignTop);
        connect(m_list, &QToolButton::clicked, this,
            [this] { m_hasSeparators ? Q_EMIT SeparatorsFound() : Q_EMIT ListRequested(); });
    }

    CMultiValueRichEditCtrl* m_edit;
    QToolButton* m_list = nullptr;
    std::vector<MergedValue::Item> m_items;
    QStringList m_given; // by a preset, to those that can't be typed over
    bool m_hasSeparators = false, m_isLocked = false;
};

class CPropsDateTimeControl : public CPropsControl {
public:
    CPropsDateTimeControl(METADATA_TAG tag, QWidget* parent)
        : CPropsControl(tag, m_edit = new CDBDateTimeCtrl, parent)
    {
        connect(m_edit, &CDBDateTimeCtrl::TimeChanged, this, [this] { SetModified(); });
    }

    [[nodiscard]] FieldEdit GetEdit() const override { return {.tag = GetTag(), .time = m_edit->GetTime()}; }
    void TakeEdit(const FieldEdit& edit) override
    {
        m_edit->SetTime(edit.time.value_or(orv::FileTime::None));
        SetModified();
    }

protected:
    void Fill(const MergedValue& value) override
    {
        orv::FileTime time = orv::FileTime::None;
        value.value.GetFileTime(time);
        m_edit->SetEmptyText(value.differs ? Str(DifferentValues) : QString());
        m_edit->SetTime(time);
    }
    void FillLoading(int /*pictures*/) override
    {
        m_edit->SetEmptyText(Str(Loading));
        m_edit->SetTime(orv::FileTime::None);
        m_edit->setReadOnly(true); // a part of a date changes the rest of it
    }
    void Lock(bool locked) override { m_edit->setReadOnly(locked); }

private:
    CDBDateTimeCtrl* m_edit;
};

class CPropsComboBoxControl : public CPropsControl {
public:
    CPropsComboBoxControl(const CMetadataFieldDefn& field, QWidget* parent)
        : CPropsControl(field.GetTag(), m_list = new QComboBox, parent)
    {
        for (const CDBLookupListItemRec& item : field.GetLookupItems())
            m_list->addItem(item.VALUE, item.KEY);
        m_list->addItem(Str(349, "(leave as it is)"));
        m_list->addItem(Str(110, "(clear the field)"), QString());
        m_list->setProperty(StyleMark::Quiet, true);
        m_list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // the pane is narrow
        m_list->installEventFilter(this);
        connect(m_list, &QComboBox::activated, this, [this](int index) {
            if (index == GetKeepIndex())
                ShowValue(MergedValue(m_value));
            else
                SetModified();
        });
    }

    [[nodiscard]] FieldEdit GetEdit() const override { return {GetTag(), m_list->currentData().toString()}; }
    void TakeEdit(const FieldEdit& edit) override
    {
        const int index = m_list->findData(edit.text);
        if (index >= 0 && (!edit.text.isEmpty() || !m_value.IsEmpty())) {
            m_list->setCurrentIndex(index);
            SetModified();
        }
    }

protected:
    void Fill(const MergedValue& value) override
    {
        m_value = value;
        m_list->setPlaceholderText(value.differs ? Str(DifferentValues) : QString());
        const int index = value.IsEmpty() || value.differs ? -1 : m_list->findText(value.GetText());
        m_list->setCurrentIndex(index < GetKeepIndex() ? index : -1);
    }
    void FillLoading(int /*pictures*/) override
    {
        Fill({{}, true});
        m_list->setPlaceholderText(Str(Loading));
    }
    void Lock(bool locked) override { m_list->setEnabled(!locked); }

    bool eventFilter(QObject* object, QEvent* event) override
    {
        const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
        if (key != Qt::Key_PageUp && key != Qt::Key_PageDown)
            return CPropsControl::eventFilter(object, event);
        event->ignore(); // they belong to the page, which goes to the next picture
        return true;
    }

private:
    [[nodiscard]] int GetKeepIndex() const { return m_list->count() - 2; }

    QComboBox* m_list;
    MergedValue m_value;
};

} // namespace

void LayOutPropsRow(QWidget* row, const QString& name, const QString& help, QWidget* value)
{
    auto* label = new CPropsRowLabel(name);
    label->setToolTip(help);
    label->setBuddy(value);
    value->setAccessibleName(name);

    auto* layout = new QHBoxLayout(row);
    layout->setContentsMargins(22, 0, 8, 0);
    layout->setSpacing(4);
    layout->addWidget(label, 0, Qt::AlignTop);
    layout->addWidget(value, 1, Qt::AlignTop);
}

CPropsControl::CPropsControl(METADATA_TAG tag, QWidget* editor, QWidget* parent)
    : QWidget(parent)
    , m_tag(tag)
{
    const int help = GetPropsFieldSlot(tag).help;
    LayOutPropsRow(this, Str(GetFieldInfo(tag).text), help ? Str(help) : QString(), editor);
    setFocusProxy(editor);
}

void CPropsControl::ShowValue(const MergedValue& value)
{
    Fill(value);
    m_isModified = false;
}

void CPropsControl::ShowLoading(int pictures)
{
    FillLoading(pictures);
    m_isModified = false;
}

void CPropsControl::SetLocked(bool locked)
{
    Lock(locked);
}

void CPropsControl::SetModified()
{
    m_isModified = true;
    Q_EMIT Modified();
}

void CPropsControl::mousePressEvent(QMouseEvent* /*event*/)
{
    setFocus(Qt::MouseFocusReason);
}

CPropsControl* MakePropsControl(const CMetadataFieldDefn& field, QWidget* parent)
{
    const METADATA_TAG tag = field.GetTag();
    const bool canEdit = (tag == MDSF_DB_KEYWORDS || !field.GetInfo().IsReadOnly()) && CFieldChanges::CanWrite(tag);
    if (!canEdit)
        return new CPropsFactControl(tag, parent);
    if (field.GetKind() == FieldKind::DateTime)
        return new CPropsDateTimeControl(tag, parent);
    if (field.GetKind() == FieldKind::SingleLookupList)
        return new CPropsComboBoxControl(field, parent);
    if (IsListOfWords(tag))
        return new CPropsRichEditControl(tag, parent);
    return new CPropsEditControl(field, parent);
}

CMultiValueRichEditCtrl* FindValuesEdit(const CPropsControl& row)
{
    const auto* list = dynamic_cast<const CPropsRichEditControl*>(&row);
    return list ? list->GetEditCtrl() : nullptr;
}
