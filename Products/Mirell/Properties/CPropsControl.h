// CPropsControl: one row of the properties pane, the name of a field and its value.
//
// A row shows what the selected pictures have in common and remembers what is typed over it. Which kind of row a field
// gets is decided in MakePropsControl.
#pragma once

#include "Products/Mirell/Properties/FieldEdit.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <QWidget>

class QKeyEvent;

class CPropsControl : public QWidget {
    Q_OBJECT
public:
    [[nodiscard]] METADATA_TAG GetTag() const { return m_tag; }
    [[nodiscard]] bool IsModified() const { return m_isModified; }

    // Both forget what was typed. Same: the row has shown these pictures before.
    enum class Pictures { Others, Same };
    void ShowValue(const MergedValue& value, Pictures pictures = Pictures::Others);
    void ShowLoading(int pictures); // texts can be typed already
    // It is being written. The row stays as it is, and what is typed next belongs to the same text.
    void GoOn();
    // While it loads: the key goes to a letter that nobody has seen yet.
    [[nodiscard]] virtual bool NeedsValue(const QKeyEvent& /*key*/) const { return false; }
    // Locked for this selection, beside the fields that are never changed.
    void SetLocked(bool locked);

    // Only of a modified row.
    [[nodiscard]] virtual FieldEdit GetEdit() const { return {m_tag}; }
    // Of the paired field, or of a preset, as if it were typed here.
    virtual void TakeEdit(const FieldEdit& edit) { (void)edit; }

    // Rows that nobody can fill are hidden while they are empty.
    [[nodiscard]] virtual bool IsFact() const { return false; }

Q_SIGNALS:
    void Modified();
    void ListRequested();   // of all values, to choose from
    void SeparatorsFound(); // in values that somebody wants to change

protected:
    CPropsControl(METADATA_TAG tag, QWidget* editor, QWidget* parent);

    virtual void Fill(const MergedValue& value) = 0;
    virtual void FillLoading(int pictures) = 0;
    virtual void KeepWritten() { } // what was typed is what the pictures have
    virtual void ForgetWritten() { }
    virtual void Lock(bool locked) { (void)locked; }
    void SetModified();

    void mousePressEvent(QMouseEvent* event) override; // on the name

private:
    const METADATA_TAG m_tag;
    bool m_isModified = false;
};

// How every row of the pane looks: a name and behind it a value. `help`: the name's tip.
void LayOutPropsRow(QWidget* row, const QString& name, const QString& help, QWidget* value);

[[nodiscard]] CPropsControl* MakePropsControl(const CMetadataFieldDefn& field, QWidget* parent);

class CMultiValueRichEditCtrl;
// The row's edit when it holds several values, for those who know what completes them; else null.
[[nodiscard]] CMultiValueRichEditCtrl* FindValuesEdit(const CPropsControl& row);
