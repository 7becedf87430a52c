#include "Common/ThemeLib/Wizard/CResultPage.h"

#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPlainTextEdit>

using orv::Str;

QPlainTextEdit* MakeFileList()
{
    auto* const files = new QPlainTextEdit;
    files->setReadOnly(true);
    files->setLineWrapMode(QPlainTextEdit::NoWrap);
    files->setAccessibleName(Str(280077, "Files"));
    return files;
}

CResultPage::CResultPage(const QString& step, std::function<Result()> getResult)
    : CMirellPropertyPage(step)
    , m_getResult(std::move(getResult))
    , m_heading(Heading({}))
    , m_details(Fact())
    , m_links(new QVBoxLayout)
    , m_files(MakeFileList())
{
    Body()->addWidget(m_heading);
    Body()->addLayout(m_links);
    Body()->addWidget(m_details); // which may end with a colon before the files
    Body()->addWidget(m_files, 1);
    Body()->addStretch();
}

void CResultPage::OnSetActive()
{
    Result result = m_getResult();
    if (result.restarts) {
        result.details << Str(280083, "MirellDesk starts again now.");
        SetAction(Str(280084, "Restart"));
    }
    m_canGoBack = result.canGoBack;
    m_links->setSpacing(Look::RowGap);
    while (QLayoutItem* const old = m_links->takeAt(0)) {
        delete old->widget();
        delete old;
    }
    for (const auto& [text, address] : result.links) {
        auto* const link = new CHyperLink(text, address);
        m_links->addWidget(link, 0, Qt::AlignLeft);
        setTabOrder(link, m_files); // which stand below them
    }
    m_heading->setText(result.heading);
    m_details->setText(result.details.join(u'\n'));
    m_details->setVisible(!result.details.isEmpty());
    m_files->setPlainText(result.files.join(u'\n'));
    m_files->setVisible(!result.files.isEmpty());
    Q_EMIT Changed();
}
