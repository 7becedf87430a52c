// The tools that turn, adjust and describe many pictures at once.
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/BatchTools/Commands.h"
#include "Products/Mirell/BatchTools/Tools.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/MetadataPresets/CMetadataPresetsMainDlg.h"
#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Shell/IManageFeature.h"

#include <QToolButton>

using orv::CBatchOperationsOptions;
using orv::Str;

namespace {

void FillBatchOperations(COptionsDlgTemplate& page)
{
    page.AddHeading(Str(260150, "Show the log only when there were problems"));
    page.AddCheck(Str(260151, "After renaming"), page.Bind(&CBatchOperationsOptions::dontShowRenameErrorLog));
    page.AddCheck(Str(260152, "After resizing"), page.Bind(&CBatchOperationsOptions::dontShowResizeErrorLog));
    page.AddCheck(Str(260153, "After converting"), page.Bind(&CBatchOperationsOptions::dontShowConvertErrorLog));
}

class CMetadataPresetsCommand : public IManageFeature {
public:
    explicit CMetadataPresetsCommand(IManageHost& host)
    {
        On(Cmd::MetadataPresets, [&host] {
            CMetadataPresetsMainDlg(host.GetFrameWnd(), *host.GetDataManager(), Str(32958, "Done")).exec();
        });
    }
};

} // namespace

QWidget* MakeHelpButton(int topic)
{
    QToolButton* help = IconButton(QStringLiteral("question-circle"), Str(26715, "Help"));
    QObject::connect(help, &QToolButton::clicked, help, [topic] { ShowHelp(topic); });
    return help;
}

void JoinBatchTools()
{
    AddBatchTool({Cmd::BatchTurn, Cmd::TurnThisFile, BatchTakes::Encodable, TurnPictures});
    AddBatchTool({Cmd::BatchExposure, Cmd::ExposeThisFile, BatchTakes::Encodable, ChangeExposure});
    AddBatchTool({Cmd::BatchProfiles, Cmd::ConvertProfileOfThisFile, BatchTakes::Encodable, ConvertProfiles});
    AddBatchTool({Cmd::BatchDates, Cmd::AdjustDatesOfThisFile, BatchTakes::Files, AdjustDates});
    AddBatchTool({Cmd::BatchMetadata, Cmd::DescribeThisFile, BatchTakes::Describable, SetMetadata});
    AddManageFeature<CMetadataPresetsCommand>();
    JoinUnfinishedTurning();
    JoinUnfinishedDates();
    JoinUnfinishedMetadata();
    AddOptionsPage(OptionsPage::BatchOperations, FillBatchOperations);
}
