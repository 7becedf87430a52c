#include "Products/Mirell/Actions/Panel/PlayAction.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CDocumentWork.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CUndoStep.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"
#include "Products/Mirell/Actions/CActionCategoryManager.h"
#include "Products/Mirell/Actions/Panel/ActionDialogs.h"
#include "Products/Mirell/Actions/Panel/ActionLabel.h"
#include "Products/Mirell/Actions/RunScript.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/FileOperations/CImageProcessingErrorLog.h"
#include "Products/Mirell/Shell/Services.h"

#include <QMenu>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// What the person has cancelled is none.
void ShowProblems(QWidget* owner, const BatchReport& report)
{
    const QString title = Str(25752, "Actions: problems");
    if (!report.stoppedBy.isEmpty())
        MirellMessageBox(owner, report.stoppedBy, MessageButtons::Ok, MessageIcon::Error, {.title = title});
    CImageProcessingErrorLog log;
    for (const BatchLogLine& line : report.log)
        if (line.result == BatchLogLine::Result::Failed
            || (line.result == BatchLogLine::Result::Skipped && !report.wasCancelled))
            log.AddEntry({ToDisplayName(GetFileNamePart(line.source)), line.message,
                line.result == BatchLogLine::Result::Failed ? Str(155036, "The file stays as it was.")
                                                            : Str(155037, "The file was skipped.")});
    log.Show(owner, title);
}

QStringList FindProblems(const CActionScript& script, const DocumentState& document)
{
    using Kind = ScriptAnalysis::Kind;
    const Kind kind = script.GetAnalysis().GetKind();
    if (kind == Kind::Layers) {
        std::vector<int> kinds;
        for (const CEMLayer& layer : document.layers)
            kinds.push_back(layer.GetKind());
        return DescribeObstacles(script, kinds);
    }
    const CEMLayer* const selected = document.Find(document.GetSelectedLayerIndex());
    const bool needsPixels = kind == Kind::PixelsAndMask || kind == Kind::AllAndAdditions;
    if (needsPixels && selected && selected->IsAdjustmentLayer())
        return {Str(25751, "This action needs a layer that isn't an adjustment layer.")};
    return {};
}

} // namespace

QStringList PlayOnFiles(IBrowser& browser, const CDirRefTable& pictures, const ActionPtr& action)
{
    QStringList written;
    RunBatchTool(browser, pictures, BatchTakes::Images, [&](const BatchCall& call) {
        CDataManager& dataManager = *browser.GetDataManager();
        const ActionOptions options = ActionOptions::Load(action->GetName());
        const BatchReport report = RunBatchWithProgress(browser.GetFrameWnd(), GetShownName(action->GetName()),
            dataManager, MakeActionJob(dataManager, action->script, call.pictures, options));
        call.changes = report.changes;
        written = report.written;
        ShowProblems(browser.GetFrameWnd(), report);
    });
    return written;
}

void PlayInEdit(CEditHost& edit, const ActionPtr& action)
{
    CEditMgr& session = edit.Session();
    session.Worker().WhenIdle([&edit, &session, action] {
        const std::optional<EditState> before = edit.IsIdle() ? session.Work().Prepare() : std::nullopt;
        if (!before)
            return;
        const auto refuse = [&edit, action](const QString& why) {
            edit.ShowError(
                Str(155038, "“%1” can't be played, and the picture is as it was.").arg(GetShownName(action->GetName()))
                + u' ' + why);
        };
        if (const QStringList problems = FindProblems(*action->script, before->document); !problems.isEmpty())
            return refuse(problems.join(u' '));

        const auto work = [=, &session, entry = edit.GetFile(), state = std::make_shared<EditState>(*before)](
                              CPreviewWorker::Job& job) -> std::function<void()> {
            ScriptRun run = ScriptRun::For(*action->script, true);
            run.progress = job.GetProgress();
            if (entry)
                run.formatMetadata = [&](const QString& text) { return ExpandFieldPlaceholders(text, *entry); };
            const CCatalogAnswers answers;
            const RunResult result = RunOnDocument(*action->script, *state, run);
            if (result.outcome == RunResult::Stopped)
                return {};
            if (result.outcome == RunResult::Failed)
                return [refuse, result] { refuse(result.reason); };
            if (!answers.AreComplete()) // texts would lack what it says of the picture
                return [refuse] { refuse(Str(169100, "The catalog can't be read at the moment.")); };
            if (!action->script->GetAnalysis().endsWithSelection)
                state->selection.reset(); // it was only there for the steps
            return [=, &session] {
                CUndoStep step(session.History());
                if (!step.IsOpen())
                    return;
                const QTransform geometry = state->geometry;
                state->document.guidelines = MapGuidelines(step.GetStateBefore().document.guidelines, geometry);
                std::move(*state).PutInto(session.History().GetPicture());
                step.Commit(CUndoRedoParamContainer(GetShownName(action->GetName())), geometry);
            };
        };
        session.Worker().Run(GetShownName(action->GetName()), work);
    });
}

void FillActionsMenu(
    QMenu& menu, QWidget* owner, bool canPlay, const std::function<void(const ActionPtr& action)>& play)
{
    const QString mark = u"OneOfTheActions"_s; // not the name of a provider, which would fill each of them again
    qDeleteAll(menu.findChildren<QAction*>(mark, Qt::FindDirectChildrenOnly));
    qDeleteAll(menu.findChildren<QMenu*>(mark, Qt::FindDirectChildrenOnly));
    const auto say = [&](QMenu& where, const QString& text) {
        QAction* const line = where.addAction(text);
        line->setObjectName(mark);
        line->setEnabled(false);
        return line;
    };
    const CActionScriptManager* const actions = Service<CActionScriptManager>();
    if (!actions)
        return;
    if (!actions->IsLoaded()) { // the menu may stay open until they are
        const auto fill = [=, &menu] { FillActionsMenu(menu, owner, canPlay, play); };
        QObject::connect(actions, &CActionScriptManager::Loaded, say(menu, Str(29535, "Loading the actions…")), fill);
        if (actions->IsLoaded()) // just now
            fill();
        return;
    }
    for (const QString& category : actions->Categories().GetCategoryNames()) {
        auto* const group = new QMenu(QString(category).replace(u'&', u"&&"_s), &menu);
        group->setObjectName(mark);
        menu.addMenu(group);
        const Actions own = actions->Categories().GetActionsOf(category);
        if (own.empty())
            say(*group, Str(25212, "(no actions)"));
        for (const ActionPtr& action : own) {
            QMenu* const entry = group->addMenu(GetActionLabel(*action).replace(u'&', u"&&"_s));
            entry->addAction(Str(25863, "Run"), [=] { play(action); })->setEnabled(canPlay && action->CanPlay());
            entry->addAction(Str(25864, "Options…"), [=] { EditActionOptions(owner, action->GetName()); });
        }
    }
}
