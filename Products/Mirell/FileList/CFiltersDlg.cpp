#include "Products/Mirell/FileList/CFiltersDlg.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QRadioButton>
#include <QVBoxLayout>

using orv::CFileListOptions;
using orv::Str;
using orv::TextId;

CFiltersDlg::CFiltersDlg(QWidget* owner, orv::LockedRefPtr<CFileListOptions> options)
    : CMirellDialog(owner, Str(181001, "Kinds of files"), 360)
    , m_options(std::move(options))
    , m_all(new QRadioButton(Str(181002, "Show all files")))
{
    auto* some = new QRadioButton(Str(181003, "Show only:"));
    auto* kinds = new CFormPage(24);
    auto* extra = new CFormPage(0);
    extra->AddHeading(Str(181010, "Show these, too"));
    for (QWidget* part : std::initializer_list<QWidget*>{m_all, some, kinds})
        Body()->addWidget(part);
    Body()->addSpacing(Look::GroupGap - Look::RowGap);
    Body()->addWidget(extra);

    const auto add = [this, values = m_options.Lock()](CFormPage* page, int text, Setting setting) {
        m_kinds.push_back({page->AddCheck(Str(text), (*values).*setting), setting});
    };
    add(kinds, TextId(181004, "Pictures"), &CFileListOptions::showImageFiles);
    add(kinds, TextId(181005, "Videos and sound"), &CFileListOptions::showMediaFiles);
    add(kinds, TextId(181006, "Documents"), &CFileListOptions::showDocumentFiles);
    add(kinds, TextId(181007, "PDF documents"), &CFileListOptions::showPdfFiles);
    add(kinds, TextId(181008, "Archives"), &CFileListOptions::showArchiveFiles);
    add(kinds, TextId(181009, "Folders"), &CFileListOptions::showFolders);
    add(extra, TextId(181011, "Hidden files and folders"), &CFileListOptions::showHiddenFiles);
    add(extra, TextId(181012, "Small pictures that cameras put beside"), &CFileListOptions::showThmFiles);
    add(extra, TextId(181013, "Metadata files beside pictures (XMP)"), &CFileListOptions::showXmpFiles);

    connect(some, &QRadioButton::toggled, kinds, &QWidget::setEnabled);
    const bool all = m_options->showAllFiles;
    m_all->setChecked(all);
    some->setChecked(!all);
    kinds->setEnabled(!all);
    SetAction(Str(181014, "Apply"));
}

void CFiltersDlg::accept()
{
    bool isChanged = false;
    const auto values = m_options.Lock();
    const auto take = [&](orv::Option<bool>& value, bool chosen) {
        isChanged |= value != chosen;
        value = chosen;
    };
    for (const auto& [box, setting] : m_kinds)
        take((*values).*setting, box->isChecked());
    take(values->showAllFiles, m_all->isChecked());
    done(isChanged ? Accepted : Rejected);
}
