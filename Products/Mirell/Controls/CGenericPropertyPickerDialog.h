// CGenericPropertyPickerDialog: people choose metadata fields and their order: for the lines under thumbnails, say.
//
// What is ticked in the tree stands in a list beside it.
#pragma once

#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

class QListWidget;
class QToolButton;

class CGenericPropertyPickerDialog : public CMultiplePropertyPickerDialog {
    Q_OBJECT

public:
    using Fields = std::vector<METADATA_TAG>;
    // Fields that aren't offered are dropped. With `usual` there is a button that brings these back.
    CGenericPropertyPickerDialog(QWidget* owner, const QString& title, const Offers& offers, const Fields& current,
        const std::optional<Fields>& usual = {});

    [[nodiscard]] Fields GetOrderedFields() const;

private:
    void Show(const Fields& fields);
    void OnFieldsChanged() override;
    void Insert(METADATA_TAG field);
    [[nodiscard]] int GetSingleRow() const; // -1 unless exactly one is selected
    void Move(int by);
    void RemoveSelected();
    void UpdateButtons();

    QListWidget* m_chosen;
    QToolButton *m_up, *m_down, *m_remove;
};
