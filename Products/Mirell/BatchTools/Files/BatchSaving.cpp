#include "Products/Mirell/BatchTools/Files/BatchSaving.h"

#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/ISaveDialogs.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Batch/Dialogs/CBatchFolderForm.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QCheckBox>
#include <QPushButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

const uint32_t Jpeg = orv::FormatId("JPG");

} // namespace

BatchSaving::BatchSaving(QString keyPath, Names names)
    : m_keyPath(std::move(keyPath))
    , m_names(std::move(names))
{
    const orv::RegKey key(orv::RegRoot::User, m_keyPath);
    const auto read = [&](const QString& name, int usual, int last = 1) {
        const auto value = key.GetDWORD(name, uint32_t(usual));
        return value <= uint32_t(last) ? int(value) : usual;
    };
    target.place = BatchTarget::Place(read(m_names.tool + u"FileOutput"_s, m_names.usualPlace, BatchTarget::Folder));
    target.existing = OverWriteMode(read(m_names.tool + u"Overwrite"_s, OWM_ASK, OWM_RENAME));
    if (const QString folder = key.GetString(m_names.tool + u"OutputFolder"_s, {}); !folder.isEmpty())
        target.folder = folder;
    keepsTime = read(m_names.tool + u"SaveLastModified"_s, 0) != 0;
    hidesLog = read(m_names.tool + u"AutoClose"_s, 0) != 0;
    keepsCatalogData = read(m_names.data + u"SaveDBInfo"_s, 1) != 0;
    keepsMetadata = read(m_names.data + u"SaveMetadata"_s, 1) != 0;
    if (HasJpegOptions())
        jpegOptions = orv::LoadEncoderOptions(m_keyPath, m_names.encoder, Jpeg);
}

void BatchSaving::Save() const
{
    if (!isRemembered)
        return;
    const orv::CRegistryTransaction together;
    const orv::RegKey key(orv::RegRoot::User, m_keyPath);
    key.SetDWORD(m_names.tool + u"FileOutput"_s, uint32_t(target.place));
    key.SetDWORD(m_names.tool + u"Overwrite"_s, uint32_t(target.existing));
    key.SetString(m_names.tool + u"OutputFolder"_s, target.folder);
    key.SetDWORD(m_names.tool + u"SaveLastModified"_s, keepsTime);
    key.SetDWORD(m_names.data + u"SaveDBInfo"_s, keepsCatalogData);
    key.SetDWORD(m_names.data + u"SaveMetadata"_s, keepsMetadata);
    if (HasJpegOptions())
        orv::SaveEncoderOptions(m_keyPath, m_names.encoder, Jpeg, jpegOptions);
}

void BatchSaving::RememberLog(bool isHidden) const
{
    orv::RegKey(orv::RegRoot::User, m_keyPath).SetDWORD(m_names.tool + u"AutoClose"_s, isHidden);
}

BatchJob BatchSaving::MakeJob(const CDirRefTable& pictures) const
{
    return {.pictures = pictures, .existing = target.existing};
}

orv::Result<BatchOutput> BatchSaving::MakeOutput(const BatchSource& source) const
{
    BatchOutput output{.path = source.path,
        .changesPicture = target.place == BatchTarget::Originals,
        .format = source.GetFormat(),
        .keepsMetadata = keepsMetadata,
        .keepsTime = keepsTime,
        .keepsCatalogData = keepsCatalogData};
    if (!orv::PlugInManager::GetInstance().FindEncoder(output.format))
        return orv::Failure(Str(120013, "Pictures of this format can't be saved").toStdString());
    if (output.format == Jpeg)
        output.options = jpegOptions;
    if (output.changesPicture)
        return output;
    const auto folder = target.For(source.path, source.firstPath);
    if (!folder)
        return orv::Failure(folder.error().message);
    const QString suffix = target.ToFolder() == BatchFolder() ? m_names.suffix : QString(); // beside the picture
    output.path = orv::PathCombine(*folder,
        orv::AppendExtension(GetBatchBaseName(source.path) + suffix, GetBatchExtension(source.path, output.format)));
    return output;
}

bool ShowSavingOptions(QWidget* owner, BatchSaving& saving, const std::function<void(CFormPage&)>& addMore)
{
    CMirellDialog dialog(owner, Str(4135, "Options"), 560);
    auto* form = new CFormPage;
    CBatchFolderForm folder(*form, CBatchFolderForm::WithOriginals | CBatchFolderForm::WithExisting);
    folder.Set(saving.target);
    const std::pair<QCheckBox*, bool*> checks[]
        = {{form->AddCheck(Str(133035, "Keep the date of the last change"), saving.keepsTime), &saving.keepsTime},
            {form->AddCheck(Str(133034, "Keep rating, label, keywords and categories"), saving.keepsCatalogData),
                &saving.keepsCatalogData},
            {form->AddCheck(Str(133033, "Keep metadata: date taken, camera, copyright"), saving.keepsMetadata),
                &saving.keepsMetadata},
            {form->AddCheck(Str(260045, "Remember these settings"), saving.isRemembered), &saving.isRemembered}};
    if (addMore)
        addMore(*form);
    dialog.Body()->addWidget(form);

    QByteArray jpegOptions = saving.jpegOptions;
    QPushButton* jpeg = saving.HasJpegOptions() ? PushButton(Str(260063, "JPEG options…")) : nullptr;
    QPushButton* cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* apply = PushButton(Str(123420, "Apply"), ButtonKind::Default);
    dialog.SetButtons({jpeg, nullptr, cancel, apply});
    if (jpeg)
        QObject::connect(jpeg, &QPushButton::clicked, &dialog, [&] {
            if (orv::ISaveDialogs* dialogs = orv::GetSaveDialogs())
                dialogs->ShowEncodeParamsDialog(&dialog, Jpeg, jpegOptions);
        });
    QObject::connect(cancel, &QPushButton::clicked, &dialog, &QDialog::reject);
    QObject::connect(apply, &QPushButton::clicked, &dialog, [&] {
        if (CheckBatchTarget(&dialog, folder.Get()))
            dialog.accept();
    });
    if (dialog.exec() != QDialog::Accepted)
        return false;
    saving.target = folder.Get();
    saving.jpegOptions = jpegOptions;
    for (const auto& [check, value] : checks)
        *value = check->isChecked();
    return true;
}

void RunPictureBatch(
    const BatchCall& call, const QString& title, const BatchSaving& saving, const BatchJob& job, const BatchRunner& run)
{
    QWidget* const owner = call.browser.GetFrameWnd();
    BatchReport report = RunBatchWithProgress(owner, title, *call.browser.GetDataManager(), job, run);
    NameLeftOut(call.leftOut, report);
    call.changes = report.changes;
    ShowBatchLog(owner, report, title, {saving.hidesLog, [&](bool isHidden) { saving.RememberLog(isHidden); }});
}
