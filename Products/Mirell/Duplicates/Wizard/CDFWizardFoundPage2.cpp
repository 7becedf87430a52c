#include "Products/Mirell/Duplicates/Wizard/CDFWizardFoundPage2.h"

#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileOperations/FileQuestion.h"

#include <QTreeWidget>

#include <map>

using namespace orv;

namespace {

// Puts the questions of the work to the person, and keeps answers that hold for all that follow.
class CQuestions {
public:
    explicit CQuestions(MP_Callbacks& callbacks)
        : m_callbacks(callbacks)
    {
    }

    FileOpAnswer Decide(const FileOpContext& context, FileOpKind kind)
    {
        return Ask({static_cast<int>(context.state), static_cast<int>(kind)}, [&] {
            FileOpContext one = context;
            one.count = std::max(context.count, 2); // there are more of them
            return MakeFileQuestion(one, kind, false, {});
        });
    }

    FileOpAnswer AskAboutLoss(const QString& path, DuplicateLoss loss)
    {
        return Ask({-1, static_cast<int>(loss)}, [&] {
            const bool isWork = loss == DuplicateLoss::Work;
            return FileQuestion{
                .text = Str(isWork ? TextId(282073, "Only “%1” has all that was done with this picture.")
                                   : TextId(282060, "Every copy of “%1” is ticked."))
                            .arg(ToDisplayName(path))
                    + u'\n'
                    + Str(isWork ? TextId(282074, "The copies that stay lack its rating")
                                 : TextId(282061, "Or what looks like another copy is this same file")),
                .choices = {{TextId(282062, "Keep it"), FileOpAnswer::Skip},
                    {TextId(282063, "Move it to the trash"), FileOpAnswer::Continue}},
                .files = {},
                .mayRepeat = true};
        });
    }

private:
    FileOpAnswer Ask(std::pair<int, int> kind, const std::function<FileQuestion()>& make)
    {
        if (const auto known = m_known.find(kind); known != m_known.end())
            return known->second;
        const FileQuestion question = make();
        FileDecision decision;
        m_callbacks.RunOnUIThread([&](QWidget* dialog) { decision = AskFileQuestion(dialog, question); });
        if (decision.forAll)
            m_known[kind] = decision.answer;
        return decision.answer;
    }

    MP_Callbacks& m_callbacks;
    std::map<std::pair<int, int>, FileOpAnswer> m_known;
};

} // namespace

CDFWizardFoundPage2::CDFWizardFoundPage2(CDFinder& finder, CDataManager& data, DuplicateReport& report)
    : CMirellPropertyPage(Str(282064, "Tidy up"))
    , m_finder(finder)
    , m_data(data)
    , m_report(report)
    , m_summary(Fact())
    , m_actions(new QTreeWidget)
{
    m_actions->setProperty(StyleMark::Framed, true);
    m_actions->setRootIsDecorated(false);
    m_actions->setUniformRowHeights(true);
    m_actions->setHeaderLabels({Str(41027, "Action"), Str(41028, "File")});
    m_actions->setAccessibleName(Str(41027, "Action"));
    Body()->addWidget(m_summary);
    Body()->addWidget(m_actions, 1);
    Body()->addStretch();
    setFocusPolicy(Qt::TabFocus);
}

void CDFWizardFoundPage2::OnSetActive()
{
    FillActionList();
}

void CDFWizardFoundPage2::FillActionList()
{
    m_actions->setSortingEnabled(false);
    m_actions->clear();
    QList<QTreeWidgetItem*> rows;
    uint64_t bytes = 0;
    int deleted = 0;
    for (const CDFinderEntry& entry : m_finder.GetEntries()) {
        const QString path = ToDisplayName(entry.path);
        if (entry.isMarked) {
            rows << new QTreeWidgetItem({Str(32871, "Delete"), path});
            bytes += entry.size;
            ++deleted;
        } else if (!entry.newName.isEmpty()) {
            rows << new QTreeWidgetItem(
                {Str(32856, "Rename"), Str(282065, "%1 → %2").arg(path, ToDisplayName(entry.newName))});
        }
    }
    m_actions->addTopLevelItems(rows);
    m_actions->setSortingEnabled(true); // by a click on a column
    m_actions->sortByColumn(1, Qt::AscendingOrder);
    m_actions->resizeColumnToContents(0);
    m_actions->setVisible(!rows.isEmpty());
    if (rows.isEmpty())
        setFocus(); // else it would go to Cancel
    m_summary->setText(rows.isEmpty() ? Str(282066, "Nothing is ticked and no file gets another name")
                                      : Str(282067, "Files that move to the trash: %1 (%2). Files that")
                                            .arg(FormatNumberForLocale(deleted), FormatByteSize(bytes),
                                                FormatNumberForLocale(rows.size() - deleted)));
    SetAction(rows.isEmpty()         ? Str(59006, "Close")
            : deleted == 0           ? Str(32856, "Rename")
            : deleted == rows.size() ? Str(32871, "Delete")
                                     : Str(282068, "Delete and rename"));
}

bool CDFWizardFoundPage2::OnWizardNext()
{
    if (m_actions->topLevelItemCount() == 0) {
        Wizard()->accept();
        return false;
    }
    DuplicateReport report;
    const auto work = [&](MP_Callbacks& callbacks) {
        CQuestions questions(callbacks);
        report = RunDuplicateActions(m_finder, m_data,
            {.progress =
                    [&](int done, int count) {
                        callbacks.SetPos(done, count);
                        return !callbacks.IsCancelled();
                    },
                .decide
                = [&](const FileOpContext& context, FileOpKind kind) { return questions.Decide(context, kind); },
                .askAboutLoss
                = [&](const QString& path, DuplicateLoss loss) { return questions.AskAboutLoss(path, loss); }});
        return true;
    };
    CMirellMarqueeProgressDialog::Run(this,
        {.title = Str(32872, "Applying the changes"),
            .text = Str(32873, "Deleting and renaming the files…"),
            .work = work,
            .showDelayMs = 100});
    // What was done before a cancel is done: the end tells of all of it.
    m_report.deleted += report.deleted;
    m_report.renamed += report.renamed;
    m_report.otherNames << report.otherNames;
    m_report.left = report.left; // who goes on after a cancel meets the same ones again
    if (report.wasCancelled)
        FillActionList();
    return !report.wasCancelled;
}
