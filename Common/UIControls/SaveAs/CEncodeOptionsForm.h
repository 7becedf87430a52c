// CEncodeOptionsForm: the options of one format, built from what its encoder says about them.
#pragma once

#include "Common/Codecs/orv_plugin.h"
#include "Common/ThemeLib/CMirellDialog.h"

class CEncodeOptionsForm : public CFormPage {
public:
    // A block that isn't one of this format gives way to the defaults.
    CEncodeOptionsForm(uint32_t format, const QByteArray& options);

    [[nodiscard]] QByteArray GetOptions() const; // marked as chosen by a person

    static constexpr int LabelWidth = 130, FieldWidth = 200;

private:
    [[nodiscard]] int32_t ValueAt(uint32_t offset) const;
    void SetValue(const orv_option& field, int32_t value);
    QWidget* AddField(const orv_option& field);
    void EnableFields();

    QByteArray m_options;
    std::vector<std::pair<const orv_option*, QWidget*>> m_fields;
};
