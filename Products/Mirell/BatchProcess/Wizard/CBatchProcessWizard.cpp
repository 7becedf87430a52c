#include "Products/Mirell/BatchProcess/Wizard/CBatchProcessWizard.h"

#include "Common/Platform/RegistryStore.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/BatchProcess/Wizard/CBatchProcessFinish.h"
#include "Products/Mirell/BatchProcess/Wizard/CBatchProcessMainPage.h"
#include "Products/Mirell/BatchProcess/Wizard/CBatchProcessOption.h"
#include "Products/Mirell/BatchProcess/Wizard/CBatchProcessProgress2.h"
#include "Products/Mirell/Chrome/Help.h"

#include <QPushButton>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int HelpTopic = 1500;
constexpr auto s_placeValue = "BatchWndPos"_L1;

RegKey SettingsKey()
{
    return {RegRoot::User, QString::fromUtf16(ApplicationKeyPath) + uR"(\BatchProcessor)"_s};
}

} // namespace

CBatchProcessWizard::CBatchProcessWizard(QWidget* owner, const BatchCall& call)
    : CMirellWizard(owner, Str(10704, "Batch process"), {1180, 796})
    , m_run{call.browser, call.pictures, call.leftOut, {}}
{
    auto* operations = AddPage(new CBatchProcessMainPage(m_run));
    auto* output = AddPage(new CBatchProcessOption(m_run));
    auto* progress = AddPage(new CBatchProcessProgress2(m_run, m_report));
    AddPage(new CBatchProcessFinish(m_run, m_report));
    QToolButton* help = IconButton(QStringLiteral("question-circle"), Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(HelpTopic); });
    AddSideButton(help);
    QPushButton* reset = PushButton(Str(162157, "Reset"));
    AddSideButton(reset);
    connect(reset, &QPushButton::clicked, operations, &CBatchProcessMainPage::ResetAll);
    for (CMirellPropertyPage* page : std::initializer_list<CMirellPropertyPage*>{operations, output})
        connect(page, &CMirellPropertyPage::Changed, reset,
            [this, reset, operations] { reset->setVisible(GetActivePage() == operations); });
    connect(operations, &CMirellPropertyPage::Changed, this, [this] {
        const int count = m_run.files.GetCount();
        setWindowTitle(count > 1 ? Str(162159, "Batch process %1 files").arg(orv::FormatNumberForLocale(count))
                                 : Str(10704, "Batch process"));
    });
    connect(progress, &CMirellPropertyPage::Changed, operations, &CBatchProcessMainPage::RememberProfile);
    RestoreDialogPlace(*this, SettingsKey(), s_placeValue);
}

CBatchProcessWizard::~CBatchProcessWizard()
{
    StoreDialogPlace(*this, SettingsKey(), s_placeValue);
}
