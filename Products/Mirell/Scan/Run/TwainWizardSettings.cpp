#include "Products/Mirell/Scan/Run/TwainWizardSettings.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"

using namespace Qt::StringLiterals;

namespace {

orv::RegKey OpenKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

} // namespace

TwainWizardSettings TwainWizardSettings::Load()
{
    const orv::RegKey key = OpenKey();
    TwainWizardSettings settings;
    settings.multiScan = key.GetDWORD(u"TwainWizardMultiScan"_s, 0) != 0;
    settings.multiPage = key.GetDWORD(u"TwainWizardMultiPage"_s, 0) != 0;
    settings.outputFormatS = key.GetDWORD(u"TwainWizardOutputFormatS"_s, settings.outputFormatS);
    settings.outputFormatM = key.GetDWORD(u"TwainWizardOutputFormatM"_s, settings.outputFormatM);
    settings.sequence = int(std::min(key.GetDWORD(u"TwainWizardSequence"_s, 1), 999'999'999U));
    settings.filename = key.GetString(u"TwainWizardFilename"_s).value_or(QString());
    settings.pagesFolder = key.GetString(u"TwainWizardPagesFolder"_s).value_or(QString());
    static_cast<void>(key.GetMultiString(u"TwainWizardPagesFolders"_s, settings.leftOut)); // mostly none
    return settings;
}

void TwainWizardSettings::Save() const
{
    orv::RegKey key = OpenKey();
    key.SetDWORD(u"TwainWizardMultiScan"_s, multiScan);
    key.SetDWORD(u"TwainWizardMultiPage"_s, multiPage);
    key.SetDWORD(u"TwainWizardOutputFormatS"_s, outputFormatS);
    key.SetDWORD(u"TwainWizardOutputFormatM"_s, outputFormatM);
    key.SetDWORD(u"TwainWizardSequence"_s, uint32_t(sequence));
    key.SetString(u"TwainWizardFilename"_s, filename);
    key.SetString(u"TwainWizardPagesFolder"_s, pagesFolder);
    key.SetMultiString(u"TwainWizardPagesFolders"_s, leftOut);
}

QString TwainWizardSettings::GetDefaultFilename()
{
    return GetFieldPlaceholder(MDSF_FILE_CREATED) + u"_####"_s;
}
