#include "Products/Mirell/BatchProcess/Wizard/CBatchProcessFinish.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Presets/CORVPreset.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/CPresetControl.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/CBatchProcessFinishLog.h"
#include "Products/Mirell/BatchProcess/Profile/BatchProfileStore.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QLabel>
#include <QMimeData>
#include <QPushButton>
#include <QUrl>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QUrl UrlOf(const QString& path)
{
    return QUrl::fromEncoded("file://" + QByteArray::fromStdString(ToFileBytes(path)).toPercentEncoding("/"));
}

} // namespace

CBatchProcessFinish::CBatchProcessFinish(BatchProcessRun& run, const BatchReport& report)
    : CMirellPropertyPage(Str(162136, "Run"))
    , m_run(run)
    , m_report(report)
    , m_heading(Heading({}))
    , m_total(new QLabel)
    , m_written(new QLabel)
    , m_skipped(new QLabel)
    , m_failed(new QLabel)
    , m_problem(Note({}))
    , m_open(PushButton(Str(162142, "Open the folder")))
    , m_copy(PushButton(Str(162143, "Copy as HTML")))
    , m_showFolder(new QCheckBox(Str(162144, "Show the new files in this window")))
{
    auto* page = new CFormPage(200);
    page->AddRow(Str(162145, "Pictures"), m_total);
    page->AddRow(Str(162146, "Saved"), m_written);
    page->AddRow(Str(162147, "Skipped"), m_skipped);
    page->AddRow(Str(162148, "Failed"), m_failed);
    Body()->addWidget(m_heading);
    Body()->addWidget(page);
    m_problem->setWordWrap(true);
    Body()->addWidget(m_problem);
    auto* buttons = new QHBoxLayout;
    QPushButton *log = PushButton(Str(162149, "Show the log…")), *save = PushButton(Str(162150, "Save as a profile…"));
    for (QPushButton* button : {m_open, m_copy, log, save})
        buttons->addWidget(button);
    buttons->addStretch();
    Body()->addLayout(buttons);
    m_showFolder->setChecked(true);
    Body()->addWidget(m_showFolder);
    Body()->addStretch();

    connect(m_open, &QPushButton::clicked, this, [this] { OpenOrTell(this, GetParentPath(m_report.written.first())); });
    connect(m_copy, &QPushButton::clicked, this, [this] {
        auto* data = new QMimeData;
        data->setHtml(ToHtml(m_report.written));
        QApplication::clipboard()->setMimeData(data);
    });
    connect(log, &QPushButton::clicked, this, [this] { CBatchProcessFinishLog(this, m_report.log).exec(); });
    connect(save, &QPushButton::clicked, this, [this] {
        BatchProfileStore store;
        const auto name = AskForName(this,
            {.title = Str(162151, "Save as a profile"),
                .label = Str(162152, "Name"),
                .action = Str(162153, "Save"),
                .refused = CORVPreset::s_refusedCharacters.toString(),
                .suggestions = store.GetNames()});
        if (!name)
            return;
        const bool isTaken = store.GetNames().contains(*name, Qt::CaseInsensitive);
        if (isTaken
            && MirellMessageBox(this, Str(162154, "Replace the profile “%1”?").arg(*name), MessageButtons::OkCancel,
                   MessageIcon::Question, {.action = Str(129014, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
                != MessageAnswer::Ok)
            return;
        if (!store.Save(*name, m_run.profile.ToXml()))
            MirellMessageBox(this, Str(12012, "The profile couldn't be saved. Choose another name and try again."));
    });
}

void CBatchProcessFinish::OnSetActive()
{
    using enum BatchLogLine::Result;
    const int written = int(m_report.written.size()), skipped = m_report.Count(Skipped),
              failed = m_report.Count(Failed);
    for (const auto& [label, count] : {std::pair(m_total, m_run.files.GetCount() + m_run.leftOut.GetCount()),
             {m_written, written}, {m_skipped, skipped}, {m_failed, failed}})
        label->setText(QLocale().toString(count));
    const bool isWhole = m_report.stoppedBy.isEmpty() && !m_report.wasCancelled && failed == 0;
    m_heading->setText(isWhole ? Str(10731, "Done") : Str(162168, "Not everything is done"));
    m_problem->setText(!m_report.stoppedBy.isEmpty() ? m_report.stoppedBy
            : m_report.wasCancelled      ? Str(162155, "You stopped it. The other pictures are as they were.")
            : failed > 0                 ? Str(162156, "The log says why.")
            : m_report.Count(Notice) > 0 ? Str(162167, "The log has notes about some of them.")
                                         : QString());
    for (QWidget* control : std::initializer_list<QWidget*>{m_open, m_copy, m_showFolder})
        control->setEnabled(written > 0);
    if (written > 0)
        m_showFolder->setFocus(Qt::TabFocusReason); // Enter finishes there; on a button it would open another program
}

QString CBatchProcessFinish::ToHtml(const QStringList& files)
{
    QString html = u"<html><body>\n"_s;
    for (const QString& path : files)
        html += u"<img src=\"%1\">\n"_s.arg(UrlOf(path).toString(QUrl::FullyEncoded).toHtmlEscaped());
    return html + u"</body></html>\n"_s;
}

bool CBatchProcessFinish::OnWizardNext()
{
    if (m_showFolder->isChecked() && !m_report.written.isEmpty())
        if (const auto folder
            = m_run.browser.GetDataManager()->GetEntryForPath(GetParentPath(m_report.written.first())))
            m_run.browser.OnFoldersSelected(CDirRefTable({folder}));
    return true;
}
