#include "Products/Mirell/CreationWizards/Frame/CCreationWizard.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QHBoxLayout>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

CCreationWizard::CCreationWizard(IBrowser& browser, const QString& title, int helpTopic)
    : CMirellWizard(browser.GetFrameWnd(), title, {920, 620})
    , m_browser(browser)
{
    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [helpTopic] { ShowHelp(helpTopic); });
    AddSideButton(help);
}

CTorvelFileList* CCreationWizard::AddPicturesPage(CTorvelFileList::Folders folders,
    const std::function<QWidget*(CTorvelFileList&)>& makeSide, std::function<bool()> onNext)
{
    auto* const pictures = new CTorvelFileList(m_browser, folders);
    auto* const page = AddPage(new CAskingPage(Str(162145, "Pictures"),
        {.isComplete = [pictures] { return pictures->List().GetItemCount() > 0; }, .onNext = std::move(onNext)}));
    auto* const row = new QHBoxLayout;
    row->setSpacing(Look::DialogMargin);
    row->addWidget(pictures, 1);
    if (makeSide)
        row->addWidget(makeSide(*pictures));
    page->Body()->addLayout(row, 1);
    connect(pictures, &CChosenItems::Changed, page, &CMirellPropertyPage::Changed);
    return pictures;
}

CResultPage* CCreationWizard::AddBuildStep(const QString& step, const QStringList& parts, Build build)
{
    auto* const work = AddPage(new CWorkPage(step, parts));
    auto* const result = AddPage(new CResultPage(step, [this] { return m_result; }));
    work->SetWork([this, build = std::move(build)](CWorkPage::Host& host) {
        m_result = build(host);
        m_result.canGoBack = true;
    });
    work->SetWanted([this, result] { return GetActivePage() != result; }); // Back leads to what was asked
    return result;
}
