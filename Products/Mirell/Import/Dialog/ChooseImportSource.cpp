#include "Products/Mirell/Import/Dialog/ChooseImportSource.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QListWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

std::optional<ImportSource> ChooseImportSource(QWidget* owner, ImportSource::Kind kind)
{
    std::vector<ImportSource> sources;
    const auto looked = CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(263080, "Import"),
            .text = Str(25838, "Looking for connected devices…"),
            .work = [&](auto& progress) {
                sources = FindImportSources(kind);
                // A disc that has just been put in may need longer than others can wait.
                if (sources.empty() && orv::AwaitVolumes([&] { return !progress.IsCancelled(); }))
                    sources = FindImportSources(kind);
                return true;
            }});
    if (looked != ORV_ProgressMarqueeResult::Succeeded)
        return {};
    if (sources.empty()) {
        MirellMessageBox(owner,
            kind == ImportSource::Kind::Disc ? Str(263114, "No disc with pictures was found.")
                                             : Str(263113, "No card or camera with pictures was found."),
            MessageButtons::Ok, MessageIcon::Information);
        return {};
    }
    if (sources.size() == 1)
        return sources.front();

    CMirellDialog dialog(owner, Str(263115, "Choose what to import from"), 420);
    auto* list = new QListWidget;
    for (const ImportSource& source : sources)
        list->addItem(source.kind == ImportSource::Kind::Device
                ? source.name
                : u"%1  (%2)"_s.arg(source.name, orv::ToDisplayName(source.path)));
    list->setCurrentRow(0);
    list->setAccessibleName(dialog.windowTitle());
    dialog.Body()->addWidget(list);
    dialog.SetAction(Str(263116, "Continue"));
    QObject::connect(list, &QListWidget::itemActivated, &dialog, &QDialog::accept);
    return dialog.exec() == QDialog::Accepted && list->currentRow() >= 0
        ? std::optional(sources[size_t(list->currentRow())])
        : std::nullopt;
}
