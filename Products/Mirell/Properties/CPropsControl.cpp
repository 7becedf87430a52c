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

// Where texts differ, "*" stands for what each picture has: typing behind it adds, typing over it replaces.
class CPropsEditControl : public CPropsControl {
public:
    CPropsEditControl(const CMetadataFieldDefn& field, QWidget* parent)
        : CPropsControl(field.GetTag(), m_edit = new CPropsTextEdit, parent)
    {
        m_edit->SetMultiLine(field.GetKind() == FieldKind::Memo);
        m_edit->SetMaxLength(GetPropsFieldSlot(field.GetTag()).maxLength);
        connect(m_edit, &QPlainTextEdit::textChanged, this, [this] {
            m_hasJustCome = false;
            SetModified();
        });
        m_edit->installEventFilter(this);
        m_edit->viewport()->installEventFilter(this); // has the mouse
    }

    [[nodiscard]] FieldEdit GetEdit() const override
    {
        FieldEdit edit{GetTag(), m_edit->toPlainText().trimmed()};
        edit.keepsOwnText = m_own != Own::Shown;
        edit.written = m_written.value_or(QString());
        edit.hasPlaceholders = true;
        edit.isWholeList = true;
        return edit;
    }
    void TakeEdit(const FieldEdit& edit) override
    {
        m_own = !edit.keepsOwnText ? Own::Shown : m_own == Own::Shown ? Own::Differs : m_own;
        m_written = edit.written.isEmpty() ? std::nullopt : std::optional(edit.written);
        m_edit->setPlainText(edit.text);
    }
    [[nodiscard]] bool NeedsValue(const QKeyEvent& key) const override
    {
        constexpr int keys[]
            = {Qt::Key_Backspace, Qt::Key_Delete, Qt::Key_Home, Qt::Key_Left, Qt::Key_Right, Qt::Key_Up, Qt::Key_Down};
        return !IsModified() && !GoesOn() && !m_hasSelectedAll && std::ranges::find(keys, key.key()) != std::end(keys);
    }

protected:
    void Fill(const MergedValue& value) override
    {
        m_hasJustCome = false;
        m_edit->setPlaceholderText(value.differs ? Str(DifferentValues) : QString());
        m_differsNow = value.differs && GoesOn();
        const bool hadShared = std::exchange(m_isShared, !value.differs);
        if (m_differsNow && hadShared) { // others have changed some since: what is typed now is added to each
            m_own = Own::Differs;
            m_written = u"*"_s;
            m_edit->SetTextQuietly(u'*' + GetBlanksAtEnd());
        }
        if (m_differsNow)
            return;
        const bool hadStar = m_own != Own::Shown && !value.differs;
        m_own = value.differs ? Own::Differs : Own::Shown;
        if (value.differs && m_edit->hasFocus() && !m_edit->isReadOnly())
            return ShowStar(); // somebody is about to add to it
        QString text;
        QStringList several;
        for (const MergedValue::Item& item : value.items)
            several += item.text;
        if (!several.isEmpty())
            text = several.join(u"; "_s);    // as they are typed
        else if (!value.value.GetText(text)) // as stored: a display text may look different
            text = value.GetText();
        if (GoesOn()) // maybe with the next word
            text += GetBlanksAtEnd();
        if (text == m_edit->toPlainText())
            return m_edit->SetTextQuietly(text);
        const int behindCaret = m_edit->document()->characterCount() - m_edit->textCursor().position();
        if (hadStar && !m_hasSelectedAll) // else the person means to replace the text
            m_edit->SetTextQuietly({});
        m_edit->SetTextQuietly(text);
        if (GoesOn() && !m_edit->textCursor().hasSelection()) { // maybe amid what was typed
            QTextCursor caret = m_edit->textCursor();
            caret.setPosition(std::max(0, m_edit->document()->characterCount() - behindCaret));
            m_edit->setTextCursor(caret);
        }
    }
    void FillLoading(int pictures) override
    {
        m_own = pictures > 1 ? Own::Differs : Own::Unseen;
        m_hasSelectedAll = false;
        m_edit->setPlaceholderText(Str(Loading));
        m_edit->SetTextQuietly({});
        m_edit->setReadOnly(false);
        if (m_edit->HasKeyboard())
            ShowStar();
        m_hasJustCome = false;
    }
    void KeepWritten() override
    {
        m_differsNow = m_isShared = false;
        m_written.reset();
        const QString text = m_edit->toPlainText().trimmed();
        if (!text.contains(u'*') && !text.contains(u'<')) // as it is: nobody has to read it again
            m_own = Own::Shown;
        if (m_edit->HasKeyboard())
            m_written = text;
        else if (m_own != Own::Shown)
            m_edit->SetTextQuietly({});
    }
    void ForgetWritten() override { m_written.reset(); }
    void Lock(bool locked) override
    {
        const bool wasLocked = m_edit->isReadOnly();
        m_edit->setReadOnly(locked);
        if (IsModified() || locked || !m_edit->hasFocus())
            return;
        if (m_own != Own::Shown)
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
        if (event->type() == QEvent::KeyPress) {
            const auto& key = static_cast<QKeyEvent&>(*event);
            m_hasSelectedAll |= key.matches(QKeySequence::SelectAll);
            m_hasJustCome &= key.key() != Qt::Key_PageUp && key.key() != Qt::Key_PageDown;
            if (WouldDeleteStar(key))
                return true;
        }
        const bool isClicked = event->type() == QEvent::MouseButtonPress
            && static_cast<QMouseEvent&>(*event).button() == Qt::LeftButton && GoesOn();
        const bool hasCome = event->type() == QEvent::FocusIn && !GoesOn(); // else only its window has
        if (hasCome || isClicked || (event->type() == QEvent::FocusOut && !m_edit->HasKeyboard()))
            BeginAnew();
        return CPropsControl::eventFilter(object, event);
    }

private:
    // What the pictures have.
    enum class Own {
        Shown,   // it is the text
        Differs, // or may do so
        Unseen   // still being read. The text of a single picture is never replaced before, unless somebody selects it.
    };

    [[nodiscard]] bool GoesOn() const { return m_written.has_value(); }

    // Who comes or goes, or clicks here again, doesn't go on with what was typed before.
    void BeginAnew()
    {
        if (IsModified() || m_edit->isReadOnly())
            return;
        m_written.reset();
        if (std::exchange(m_differsNow, false))
            m_own = Own::Differs;
        if (m_own != Own::Shown)
            m_edit->HasKeyboard() ? ShowStar() : m_edit->SetTextQuietly({});
    }

    [[nodiscard]] QString GetBlanksAtEnd() const
    {
        const QString text = m_edit->toPlainText();
        return text.mid((u'.' + text).trimmed().size() - 1);
    }

    // A letter or a word was meant, not all that the pictures have.
    [[nodiscard]] bool WouldDeleteStar(const QKeyEvent& key) const
    {
        QTextCursor deleted = m_edit->textCursor();
        if (m_own == Own::Shown || deleted.hasSelection())
            return false;
        const bool isBack = key.key() == Qt::Key_Backspace, isWord = key.modifiers() & Qt::ControlModifier;
        if (isBack)
            deleted.movePosition(isWord ? QTextCursor::PreviousWord : QTextCursor::Left, QTextCursor::KeepAnchor);
        else if (key.key() == Qt::Key_Delete)
            deleted.movePosition(isWord ? QTextCursor::NextWord : QTextCursor::Right, QTextCursor::KeepAnchor);
        return deleted.selectedText().contains(u'*') && m_edit->toPlainText().count(u'*') == 1;
    }

    void ShowStar()
    {
        const QString star = m_hasJustCome && m_own == Own::Unseen ? u"* "_s : u"*"_s;
        if (GoesOn() || m_edit->toPlainText() == star)
            return;
        m_edit->SetTextQuietly(star);
        if (m_own == Own::Unseen)
            m_edit->moveCursor(QTextCursor::End);
        else
            m_edit->SelectForReplacing();
    }

    CPropsTextEdit* m_edit;
    Own m_own = Own::Shown;
    std::optional<QString> m_written; // with Enter, since the keyboard came: the person may go on with it
    bool m_differsNow = false;        // which is shown when he leaves
    bool m_isShared = false;          // all pictures were seen to have the text that was written
    bool m_hasSelectedAll = false;    // by a key: one click selects the star, too
    bool m_hasJustCome = false;       // the keyboard: who was here before goes on where the text ends
};

class CPropsRichEditControl : public CPropsControl {
public:
    CPropsRichEditControl(METADATA_TAG tag, QWidget* parent)
        : CPropsControl(tag, m_edit = new CMultiValueRichEditCtrl, parent)
    {
        if (tag == MDSF_DB_KEYWORDS)
            m_edit->SetRefused(uR"("*/:>?\|)"_s, Str(59163, "A keyword can't contain")); // "<" stands before its parent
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
        const QStringList values = m_edit->GetValues(), partial = m_edit->GetPartial();
        for (const QString& value : values)
            if (const auto old = std::ranges::find(m_items, value, &AsShown);
                old == m_items.end() || (old->isPartial && !partial.contains(value)))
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
        if (m_goesOn && m_edit->HasKeyboard())
            m_edit->RenewValues(shown, partial);
        else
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
    void KeepWritten() override
    {
        m_goesOn = true;
        m_given.clear();
        if (m_hasSeparators)
            return;
        const QStringList values = m_edit->GetValues(), partial = m_edit->GetPartial();
        std::erase_if(m_items, [&](const MergedValue::Item& item) { return !values.contains(AsShown(item)); });
        for (MergedValue::Item& item : m_items)
            item.isPartial = partial.contains(AsShown(item));
        for (const QString& value : values)
            if (std::ranges::find(m_items, value, &AsShown) == m_items.end())
                m_items.push_back({value});
        BeginNextValue();
    }
    void ForgetWritten() override { m_goesOn = false; }
    void Lock(bool locked) override
    {
        m_isLocked = locked;
        m_edit->setReadOnly(m_hasSeparators || m_isLocked);
        if (!IsModified())
            BeginNextValue(); // Page Down went to the next picture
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

    void BeginNextValue()
    {
        if (const QTextCursor caret = m_edit->textCursor();
            m_edit->HasKeyboard() && caret.atEnd() && !caret.hasSelection())
            m_edit->BeginNextValue();
    }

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
    bool m_goesOn = false; // with the same pictures: the person finds the values where they were typed
};

class CPropsDateTimeControl : public CPropsControl {
public:
    CPropsDateTimeControl(METADATA_TAG tag, QWidget* parent)
        : CPropsControl(tag, m_edit = new CDBDateTimeCtrl, parent)
    {
        connect(m_edit, &CDBDateTimeCtrl::TimeChanged, this, [this] {
            m_standsAlone = false;
            SetModified();
        });
    }

    [[nodiscard]] FieldEdit GetEdit() const override
    {
        return {.tag = GetTag(), .time = m_edit->GetTime(), .standsAlone = m_standsAlone};
    }
    void TakeEdit(const FieldEdit& edit) override
    {
        m_standsAlone = edit.standsAlone;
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
    bool m_standsAlone = false;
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
        m_list->setPlaceholderText(value.differs ? Str(DifferentValues) : value.GetText()); // other programs have more
        const int index = value.IsEmpty() || value.differs ? -1 : m_list->findText(value.GetText());
        m_list->setCurrentIndex(index < GetKeepIndex() ? index : -1);
    }
    void FillLoading(int /*pictures*/) override
    {
        Fill({{}, true});
        m_list->setPlaceholderText(Str(Loading));
    }
    void KeepWritten() override
    {
        const QString text = m_list->currentData().toString().isEmpty() ? QString() : m_list->currentText();
        Fill({{}, false, {{text}}});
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

void CPropsControl::ShowValue(const MergedValue& value, Pictures pictures)
{
    if (pictures == Pictures::Others)
        ForgetWritten();
    Fill(value);
    m_isModified = false;
}

void CPropsControl::ShowLoading(int pictures)
{
    ForgetWritten();
    FillLoading(pictures);
    m_isModified = false;
}

void CPropsControl::GoOn()
{
    if (std::exchange(m_isModified, false))
        KeepWritten();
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
