// The batch process joins Manage and View.
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/BatchProcess/Commands.h"
#include "Products/Mirell/BatchProcess/Wizard/CBatchProcessWizard.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"

void JoinBatchProcess()
{
    AddBatchTool({.manage = Cmd::BatchProcess,
        .view = Cmd::BatchProcess,
        .takes = BatchTakes::Processable,
        .run = [](const BatchCall& call) {
            CBatchProcessWizard wizard(call.browser.GetFrameWnd(), call);
            wizard.exec();
            call.changes = wizard.GetChanges();
        }});
}
