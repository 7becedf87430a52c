// bench-actions FOLDER: plays levels, sharpening and half size on the JPEG files of a folder, beside gmic, and cancels
// that at several moments; then makes a thumbnail and a preview with each action that comes with the program, from the
// first of them.
#include "bench/BatchBench.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/CActionScriptStep.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Undo/CUndoRedoFactory.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"
#include "Products/Mirell/Actions/ActionFile.h"
#include "Products/Mirell/Actions/Panel/ActionPreviews.h"
#include "Products/Mirell/Actions/RunScript.h"

#include <QDir>
#include <QDirIterator>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <fmt/format.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

double Seconds(const std::function<void()>& work)
{
    QElapsedTimer time;
    time.start();
    work();
    return double(time.nsecsElapsed()) / 1e9;
}

std::vector<ActionScriptPtr> ReadShippedActions()
{
    std::vector<ActionScriptPtr> scripts;
    for (QDirIterator files(u":/actions"_s, QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
        if (QFile file(files.next()); file.open(QIODevice::ReadOnly))
            if (const auto script = ReadAction(file.readAll(), GetFileNamePart(file.fileName())))
                scripts.push_back(*script);
    return scripts;
}

// As it is recorded.
ActionStepPtr MakeStep(const char* page, std::initializer_list<std::pair<const char*, double>> changes)
{
    const FilterDescription& filter = *FindFilterDescription(std::string_view(page));
    FilterValues values = filter.defaults;
    for (const auto& [key, value] : changes)
        values.Set(key, value);
    CUndoRedoFactory actions;
    TeachActions(actions);
    CUndoRedoParamFilter record(QString::fromLatin1(page), 0);
    record.page = QString::fromLatin1(page);
    record.settingsText = filter.Write(values);
    record.imageSize = {6000, 4000};
    return CreateStepFromAction(actions.CreateAction(record));
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QString folder = QDir(application.arguments().value(1)).absolutePath();
    const QStringList files = QDir(folder).entryList({u"*.jpg"_s}, QDir::Files);
    if (argc < 2 || files.isEmpty()) {
        fmt::print("bench-actions FOLDER: a folder with JPEG files\n");
        return 1;
    }
    ResourceLibrary::Load();
    const std::vector<ActionScriptPtr> scripts = ReadShippedActions();
    const QTemporaryDir home;
    CDataManager data({home.path() + u"/catalog"_s});
    data.ConnectCatalog();
    CDirRefTable pictures;
    for (const QString& file : files)
        pictures.Add(data.GetEntryForPath(PathCombine(folder, file)));

    const QTemporaryDir target;
    ActionOptions options;
    options.output = ActionOptions::Output::Folder;
    options.folder = target.path();
    const auto script = std::make_shared<const CActionScript>(u"Bench"_s, NewActionGuid(),
        ActionSteps{MakeStep("ExposureLevels", {{"Gamma3", 1.2}}),
            MakeStep("UnsharpMask", {{"Amount", 100}, {"Radius", 2}}),
            MakeStep("Resize", {{"Mode", 1}, {"PercentWidth", 50}, {"PercentHeight", 50}})});
    double megabytes = 0;
    const double ours = Seconds([&] {
        const CMemoryWatch watch(megabytes);
        Silent host;
        if (const BatchReport report = RunScript(data, script, pictures, options, host); report.HasProblems())
            fmt::print("{}\n", report.log[0].message.toStdString());
    });
    const QString commands
        = uR"(cd '%1' && for f in *.jpg; do gmic "$f" apply_gamma 1.2 unsharp 2,1 cut 0,255 r2dx 50%,2 o "%2/gmic_$f",90 2>/dev/null; done)"_s;
    const double peer = Seconds([&] { QProcess::execute(u"sh"_s, {u"-c"_s, commands.arg(folder, target.path())}); });
    fmt::print(
        "{} files: {:.2f} s {:.0f} MB   gmic {:.2f} s   {:.2f} x\n", files.size(), ours, megabytes, peer, ours / peer);

    for (const int moment : {100, 200, 400, 700, 1000, 1500, 2000}) {
        Impatient host(moment);
        (void)RunScript(data, script, pictures, options, host);
        fmt::print("  cancelled after {} ms: ends {} ms later\n", moment, host.time.elapsed() - moment);
    }

    ActionSourcePtr source;
    fmt::print("picture for previews: {:.0f} ms\n", 1000 * Seconds([&] {
        source = LoadActionSource(pictures.begin().operator*(), {800, 800});
    }));
    const ActionSourcePtr small = source->Reduced({160, 160});
    fmt::print("{} thumbnails: {:.0f} ms\n", scripts.size(), 1000 * Seconds([&] {
        for (const ActionScriptPtr& each : scripts)
            (void)PreviewScript(*each, *small);
    }));
    for (const ActionScriptPtr& each : scripts)
        fmt::print("  preview of {}: {:.0f} ms\n", each->GetName().toStdString(),
            1000 * Seconds([&] { (void)PreviewScript(*each, *source); }));
    return 0;
}
