#include "Products/Mirell/Duplicates/Wizard/CDuplicatesWizard.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CResultPage.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Duplicates/Wizard/CDFWizardFinderPage1.h"
#include "Products/Mirell/Duplicates/Wizard/CDFWizardFoundPage1.h"
#include "Products/Mirell/Duplicates/Wizard/CDFWizardFoundPage2.h"

#include <QToolButton>

using namespace orv;

namespace {

constexpr int HelpTopic = 102242;

} // namespace

CDuplicatesWizard::CDuplicatesWizard(QWidget* owner, CDataManager& data, const FinderItems& chosen)
    : CMirellWizard(owner, Str(41086, "Find duplicates"), {960, 680})
{
    m_finder.LoadSettings();
    AddPage(new CDFWizardFinderPage1(m_finder, chosen));
    AddPage(new CDFWizardFoundPage1(m_finder));
    AddPage(new CDFWizardFoundPage2(m_finder, data, m_report));
    AddPage(new CResultPage(Str(282021, "Result"), [this] {
        CResultPage::Result result{.heading = Str(282022, "The duplicates have been tidied up")};
        if (m_report.deleted > 0)
            result.details << Str(282023, "Files moved to the trash: %1").arg(FormatNumberForLocale(m_report.deleted));
        if (m_report.renamed > 0)
            result.details << Str(282024, "Files renamed: %1").arg(FormatNumberForLocale(m_report.renamed));
        result.files = m_report.left + m_report.otherNames;
        if (!result.files.isEmpty())
            result.details << QString() << Str(282025, "Not everything went as planned:");
        return result;
    }));
    QToolButton* const help = IconButton(QStringLiteral("question-circle"), Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(HelpTopic); });
    AddSideButton(help);
}
