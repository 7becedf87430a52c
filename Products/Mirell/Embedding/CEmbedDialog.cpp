#include "Products/Mirell/Embedding/CEmbedDialog.h"

#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QPushButton>
#include <QVBoxLayout>

using orv::Str;

namespace {

void EnableWhenAny(QPushButton* action, std::initializer_list<QCheckBox*> boxes)
{
    const std::vector<QCheckBox*> all(boxes);
    const auto update = [=] { action->setEnabled(std::ranges::any_of(all, &QCheckBox::isChecked)); };
    for (QCheckBox* const box : all)
        QObject::connect(box, &QCheckBox::toggled, action, update);
    update();
}

void EnabledBy(QCheckBox* box, const QCheckBox* master)
{
    QObject::connect(master, &QCheckBox::toggled, box, &QWidget::setEnabled);
    box->setEnabled(master->isChecked());
}

} // namespace

CEmbedDialog::CEmbedDialog(QWidget* owner, orv::COptions& options, int fileCount, bool isOfSelection)
    : CMirellDialog(owner, Str(228009, "Write into the files"), 560)
    , m_options(options)
{
    const auto stored = options.Get<orv::CBrowserOptions>().Lock();
    auto* form = new CFormPage(0);
    form->AddNote(fileCount == 1 ? Str(228002, "One picture has ratings, keywords or texts that only the catalog")
                                 : Str(228001, "%1 pictures have ratings, keywords or texts that only").arg(fileCount));
    m_ofCatalog = form->AddCheck(Str(228004, "Ratings, labels, texts, keywords"), stored->embedORVMetadata);
    m_faces = form->AddCheck(Str(228005, "Faces and the names of people"), stored->embedFaceData);
    m_sidecars = form->AddCheck(Str(228006, "Into a file beside the picture where"), stored->writeSidecarFiles);
    m_network = form->AddCheck(Str(228007, "Also on network drives"), stored->includeNetworkFiles);
    m_reminds = form->AddCheck(Str(228008, "Remind me when I close the program"), !stored->dontShowEmbedORVInfo);
    m_reminds->setVisible(!isOfSelection);
    Body()->addWidget(form);
    EnableWhenAny(SetAction(Str(228003, "Write")), {m_ofCatalog, m_faces});
}

CEmbedDialog::~CEmbedDialog()
{
    const auto stored = m_options.Get<orv::CBrowserOptions>().Lock();
    stored->embedORVMetadata = m_ofCatalog->isChecked();
    stored->embedFaceData = m_faces->isChecked();
    stored->writeSidecarFiles = m_sidecars->isChecked();
    stored->includeNetworkFiles = m_network->isChecked();
    stored->dontShowEmbedORVInfo = !m_reminds->isChecked();
}

CClearEmbedPendingFlagsDialog::CClearEmbedPendingFlagsDialog(QWidget* owner, orv::COptions& options)
    : CMirellDialog(owner, Str(228019, "Don't write into the files"), 560)
    , m_options(options)
{
    const auto stored = options.Get<orv::CBrowserOptions>().Lock();
    auto* form = new CFormPage(0);
    form->AddNote(Str(228018, "The catalog goes on knowing these, and"));
    m_ofCatalog = form->AddCheck(Str(228004, "Ratings, labels, texts, keywords"), stored->clearMetadataPendingFlag);
    m_faces = form->AddCheck(Str(228005, "Faces and the names of people"), stored->clearFaceDataPendingFlag);
    Body()->addWidget(form);
    EnableWhenAny(SetAction(Str(228020, "Don't write")), {m_ofCatalog, m_faces});
}

void CClearEmbedPendingFlagsDialog::accept()
{
    {
        const auto stored = m_options.Get<orv::CBrowserOptions>().Lock();
        stored->clearMetadataPendingFlag = m_ofCatalog->isChecked();
        stored->clearFaceDataPendingFlag = m_faces->isChecked();
    }
    CMirellDialog::accept();
}

CRemoveMetadataDialog::CRemoveMetadataDialog(QWidget* owner, orv::COptions& options)
    : CMirellDialog(owner, Str(22360, "Remove metadata"), 560)
    , m_options(options)
{
    const auto stored = options.Get<orv::CBrowserOptions>().Lock();
    auto* form = new CFormPage(0);
    m_exif = form->AddCheck(Str(228012, "Camera data and IPTC"), stored->removeExifandIPTC);
    m_own = form->AddCheck(Str(228013, "Ratings, labels, texts, keywords"), stored->removeORVMetadata);
    m_ownOfCatalog = form->AddCheck(Str(228014, "Also from the catalog"), stored->removeORVMetadataFromDB);
    m_faces = form->AddCheck(Str(228015, "Faces and the names of people"), stored->removeORVFaceData);
    m_facesOfCatalog = form->AddCheck(Str(228021, "Faces and names also from"), stored->removeORVFaceDataFromDB);
    Body()->addWidget(form);
    EnabledBy(m_ownOfCatalog, m_own);
    EnabledBy(m_facesOfCatalog, m_faces);
    EnableWhenAny(SetAction(Str(228011, "Remove")), {m_exif, m_own, m_faces});
}

void CRemoveMetadataDialog::accept()
{
    {
        const auto stored = m_options.Get<orv::CBrowserOptions>().Lock();
        stored->removeExifandIPTC = m_exif->isChecked();
        stored->removeORVMetadata = m_own->isChecked();
        stored->removeORVMetadataFromDB = m_ownOfCatalog->isChecked();
        stored->removeORVFaceData = m_faces->isChecked();
        stored->removeORVFaceDataFromDB = m_facesOfCatalog->isChecked();
    }
    CMirellDialog::accept();
}
