// CAcquireOptions: getting pictures from cameras, cards and scanners, and how they are renamed.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

#include <map>

namespace orv {

struct TRenameTemplate {
    int version = 1; // of the stored form; others aren't read
    QString name;
    QString text; // with its placeholders
    bool skipVideo = true;

    bool operator==(const TRenameTemplate&) const = default;
};
using RenameTemplates = std::map<QString, TRenameTemplate>; // by name

class CAcquireOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<QString> acquireTWAINSource{this, "AcquireTWAINSource"};
    Option<QString> acquireNameTemplate{this, "AcquireNameTemplate"};
    Option<bool> acquireBrowseImages{this, "AcquireBrowseImages", true};

    // The built-in ones are always among the current ones, with their own texts.
    [[nodiscard]] const RenameTemplates& GetRenameTemplates() const { return m_templates; }
    void SetRenameTemplates(const RenameTemplates& templates) { m_templates = templates; }
    [[nodiscard]] static RenameTemplates GetDefaultRenameTemplates();

    void Load() override;
    void Save() override;
    void SetDefaults() override { }

private:
    RenameTemplates m_templates;
    OwnValues m_ownValues{this, m_templates};
};

} // namespace orv
