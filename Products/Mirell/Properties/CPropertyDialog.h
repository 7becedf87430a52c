// CPropertyDialog: base of the pages of the properties pane.
//
// A page says which fields it shows, gets their values and hands out what was typed. It reads and writes nothing.
#pragma once

#include "Products/Mirell/Properties/FieldEdit.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <QWidget>

class CPropertyDialog : public QWidget {
    Q_OBJECT
public:
    using QWidget::QWidget;

    [[nodiscard]] virtual bool IsApplicable(const CDirRefTable& selection) const = 0;
    [[nodiscard]] virtual std::vector<METADATA_TAG> GetTags() { return {}; }

    // What was typed before the values came. Written: these are the same pictures as before, and have it.
    enum class Typed { Forgotten, Written, Stays };
    virtual void UpdateProperties(const CDirRefTable& selection, const MergedValueMap& values, Typed typed) = 0;
    virtual void ShowLoading(int /*pictures*/) { } // forgets what was typed for the ones before

    [[nodiscard]] virtual std::vector<FieldEdit> GetEdits() const { return {}; }
    virtual void GoOn() { } // these edits are being written; the person may type on

Q_SIGNALS:
    void Modified();                           // something was typed that isn't written yet
    void Edited(std::vector<FieldEdit> edits); // to be written at once: a check box, a star
};
