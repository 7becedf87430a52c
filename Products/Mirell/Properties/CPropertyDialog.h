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

    // Typed: before the values came.
    enum class Typed { Forgotten, Stays };
    virtual void UpdateProperties(const CDirRefTable& selection, const MergedValueMap& values, Typed typed) = 0;
    virtual void ShowLoading(int /*pictures*/) { } // forgets what was typed for the ones before

    [[nodiscard]] virtual std::vector<FieldEdit> GetEdits() const { return {}; }

Q_SIGNALS:
    void Modified();                           // something was typed that isn't written yet
    void Edited(std::vector<FieldEdit> edits); // to be written at once: a check box, a star
};
