#include "Common/Settings/CAcquireOptions.h"

#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace orv {

RenameTemplates CAcquireOptions::GetDefaultRenameTemplates()
{
    // "name;template;name;template"
    RenameTemplates templates;
    const QStringList pieces = Str(21465, "Original name;*;Date and original").split(u';', Qt::SkipEmptyParts);
    for (qsizetype i = 0; i + 1 < pieces.size(); i += 2)
        templates[pieces[i]] = {1, pieces[i], pieces[i + 1], true};
    return templates;
}

void CAcquireOptions::Load()
{
    COptionsTemplate::Load();
    m_templates.clear();
    const RegKey list = OpenSubKey(u"ImpRenameTemplates"_s);
    for (const QString& name : list.EnumSubKeys()) {
        RegKey key;
        key.OpenSubKey(list, name);
        if (key.GetDWORD(u"Version"_s, 1) != 1)
            continue; // of a newer program
        const TRenameTemplate one
            = {1, key.GetString(u"Name"_s, {}), key.GetString(u"Template"_s, {}), key.GetDWORD(u"SkipVideo"_s, 1) != 0};
        m_templates[one.name] = one;
    }
    for (const auto& [name, one] : GetDefaultRenameTemplates())
        m_templates[name] = one;
}

void CAcquireOptions::Save()
{
    const CRegistryTransaction transaction;
    COptionsTemplate::Save();
    if (!m_ownValues.TakeChange())
        return;
    const RegKey list = OpenSubKey(u"ImpRenameTemplates"_s);
    RegKey key;
    for (const QString& name : list.EnumSubKeys()) {
        key.OpenSubKey(list, name);
        if (key.GetDWORD(u"Version"_s, 1) == 1)
            list.DeleteSubKey(name);
    }
    int number = 0;
    for (const auto& [name, one] : m_templates) {
        do {
            key.OpenSubKey(list, QString::number(number++));
        } while (key.QueryValue(u"Version"_s));
        key.SetDWORD(u"Version"_s, 1);
        key.SetString(u"Name"_s, one.name);
        key.SetString(u"Template"_s, one.text);
        key.SetDWORD(u"SkipVideo"_s, one.skipVideo);
    }
}

} // namespace orv
