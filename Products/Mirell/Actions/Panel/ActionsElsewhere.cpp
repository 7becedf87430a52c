// Where other features offer actions: as styles of HDR merges, and in exports.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/Combine/CombineCommands.h"
#include "Products/Mirell/Actions/CActionCategoryManager.h"
#include "Products/Mirell/Actions/CActionScriptManager.h"
#include "Products/Mirell/Actions/Panel/ActionLabel.h"
#include "Products/Mirell/Actions/Panel/JoinParts.h"
#include "Products/Mirell/Actions/RunScript.h"
#include "Products/Mirell/Export/ExportActions.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/Services.h"

using namespace orv;

namespace {

// The actions of the category "HDR".
std::vector<LayerFusion::ToneStyle> FindToneStyles()
{
    std::vector<LayerFusion::ToneStyle> styles;
    const CActionScriptManager* const actions = Service<CActionScriptManager>();
    for (const ActionPtr& action : actions ? actions->Categories().GetActionsOf(Str(41053, "HDR")) : Actions())
        if (action->CanPlay()) {
            styles.push_back({GetActionLabel(*action), [action](const CDIBPtr& merged, const Progress& goesOn) {
                                  ScriptRun run = ScriptRun::For(*action->script, false);
                                  run.progress = goesOn;
                                  return PlayOnPixels(*action->script, merged, run).value_or(CDIBPtr());
                              }});
            for (const ActionStepPtr& step : action->script->GetSteps())
                if (step->GetAction()) // the others only save
                    styles.back().actions.push_back(step->GetAction());
        }
    return styles;
}

class CExportActions final : public IExportActions {
    [[nodiscard]] QStringList GetNames() const override
    {
        QStringList names;
        if (const CActionScriptManager* const actions = Service<CActionScriptManager>())
            for (const ActionPtr& action : actions->GetActions())
                if (action->CanPlay())
                    names << action->GetName();
        return names;
    }

    // The file is new: it has no original that would be worth keeping.
    Result<> Play(const QString& name, const DirEntryRefCountPtr& file) override
    {
        const CActionScriptManager* const actions = Service<CActionScriptManager>();
        const ActionPtr action = actions ? actions->FindByName(name) : nullptr;
        if (!action)
            return Failure(Str(25663, "The action doesn't exist any more").toStdString());
        ActionOptions options;
        options.output = ActionOptions::Output::OverSource;
        options.keepsDate = true;
        CDirRefTable files;
        files.Add(file);
        CDataManager& dataManager = Application()->GetDataManager();
        BatchJob job = MakeActionJob(dataManager, action->script, files, options);
        job.plan = [plan = job.plan](const BatchSource& source) {
            auto outputs = plan(source);
            if (outputs)
                for (BatchOutput& output : *outputs)
                    output.keepsOriginal = false;
            return outputs;
        };
        struct Nobody final : IBatchHost {
        } nobody;
        const BatchReport report = RunBatch(dataManager, job, nobody);
        for (const BatchLogLine& line : report.log)
            if (line.result == BatchLogLine::Result::Failed || line.result == BatchLogLine::Result::Skipped)
                return Failure(line.message.toStdString());
        return report.stoppedBy.isEmpty() ? Result<>() : Failure(report.stoppedBy.toStdString());
    }
};

} // namespace

void JoinActionsElsewhere()
{
    static CExportActions s_exportActions;
    SetToneStyles(FindToneStyles);
    SetExportActions(&s_exportActions);
}
