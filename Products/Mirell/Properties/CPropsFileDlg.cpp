#include "Products/Mirell/Properties/CPropsFileDlg.h"

#include "Products/Mirell/Properties/CPropsGroupContainer.h"

#include <QVBoxLayout>

using namespace Qt::StringLiterals;

CPropsFileDlg::CPropsFileDlg(const CDataManager& dataManager, QWidget* parent)
    : CPropertyDialog(parent)
    , m_fields(new CPropsGroupContainer(dataManager, u"File\\Groups"_s))
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_fields);
    m_fields->SetFields({MDSF_FILE_NAME, MDSF_FILE_TYPE, MDSF_FILE_LOCATION, MDSF_FILE_SIZETEXT, MDSF_FILE_MODIFIED,
        MDSF_FILE_CREATED, MDSF_FILE_ACCESSED, MDSF_FILE_READONLY, MDSF_FILE_HIDDEN, MDSF_IMAGE_DIMENSIONS,
        MDSF_IMAGE_BPP, MDSF_IMAGE_NUM_PAGES, MDSF_IMAGE_ORIENTATION, MDSF_IMAGE_UNCOMPRESSED_SIZE, MDSF_EXIF_MODEL,
        MDSF_EXIF_EXPOSURETIME, MDSF_EXIF_FNUMBER, MDSF_EXIF_ISOSPEEDRATINGS, MDSF_EXIF_EXPOSUREBIASVALUE,
        MDSF_EXIF_METERINGMODE, MDSF_EXIF_FLASH, MDSF_EXIF_FOCALLENGTH, MDSF_EXIF_LENSMODEL,
        MDSF_MAKERNOTE_WHITEBALANCE, MDSF_MEDIA_LENGTH, MDSF_MEDIA_CHANNEL, MDSF_MEDIA_FRAMERATE,
        MDSF_MEDIA_SAMPLEPERSEC, MDSF_MEDIA_BITSPERSAMPLE});
}

std::vector<METADATA_TAG> CPropsFileDlg::GetTags()
{
    return m_fields->GetFields();
}

void CPropsFileDlg::UpdateProperties(const CDirRefTable& /*selection*/, const MergedValueMap& values)
{
    m_fields->ShowValues(values);
}

void CPropsFileDlg::ShowLoading()
{
    m_fields->ShowLoading();
}
