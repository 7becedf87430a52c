#include "Products/Mirell/Manage/CFiltersDlg.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QRadioButton>
#include <QVBoxLayout>

using orv::CFileListOptions;
using orv::Str;

CFiltersDlg::CFiltersDlg(QWidget* owner, orv::LockedRefPtr<CFileListOptions> options)
    : CMirellDialog(owner, Str(181001), 360)
    , m_options(std::move(options))
    , m_all(new QRadioButton(Str(181002)))
{
    auto* some = new QRadioButton(Str(181003));
    auto* kinds = new CFormPage(24);
    auto* extra = new CFormPage(0);
    extra->AddHeading(Str(181010));
    for (QWidget* part : std::initializer_list<QWidget*>{m_all, some, kinds})
        Body()->addWidget(part);
    Body()->addSpacing(Look::GroupGap - Look::RowGap);
    Body()->addWidget(extra);

    const auto add = [this, values = m_options.Lock()](CFormPage* page, int text, Setting setting) {
        m_kinds.push_back({page->AddCheck(Str(text), (*values).*setting), setting});
    };
    add(kinds, 181004, &CFileListOptions::showImageFiles);
    add(kinds, 181005, &CFileListOptions::showMediaFiles);
    add(kinds, 181006, &CFileListOptions::showDocumentFiles);
    add(kinds, 181007, &CFileListOptions::showPdfFiles);
    add(kinds, 181008, &CFileListOptions::showArchiveFiles);
    add(kinds, 181009, &CFileListOptions::showFolders);
    add(extra, 181011, &CFileListOptions::showHiddenFiles);
    add(extra, 181012, &CFileListOptions::showThmFiles);
    add(extra, 181013, &CFileListOptions::showXmpFiles);

    connect(some, &QRadioButton::toggled, kinds, &QWidget::setEnabled);
    const bool all = m_options->showAllFiles;
    m_all->setChecked(all);
    some->setChecked(!all);
    kinds->setEnabled(!all);
    SetAction(Str(181014));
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
