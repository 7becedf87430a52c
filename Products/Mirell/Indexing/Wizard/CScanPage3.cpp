#include "Products/Mirell/Indexing/Wizard/CScanPage3.h"

#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLabel>
#include <QProgressBar>

using orv::Str;

namespace {

constexpr QSize PictureBox(320, 220);
constexpr int PictureEveryMs = 500;

void ShowShortened(QLabel* label, const QString& text)
{
    label->setText(label->fontMetrics().elidedText(text, Qt::ElideMiddle, label->width()));
}

} // namespace

CScanPage3::CScanPage3(std::function<CCatalogScan*()> begin)
    : CMirellPropertyPage(Str(297031, "Catalog"))
    , m_begin(std::move(begin))
    , m_folder(Fact())
    , m_file(Fact())
    , m_count(Fact())
    , m_picture(new QLabel)
    , m_bar(new QProgressBar)
{
    SetAction(Str(297032, "Go on in the background"));
    m_bar->setTextVisible(false);
    m_bar->setRange(0, 0);
    m_bar->setAccessibleName(Str(297020, "Adding to the catalog"));
    m_folder->setText(Str(3849, "Looking for files…"));
    m_folder->setWordWrap(false);
    m_file->setWordWrap(false);
    for (QLabel* const label : {m_folder, m_file}) // else a long path would widen the window
        label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    m_picture->setFixedSize(PictureBox);
    m_picture->setAlignment(Qt::AlignCenter);
    Body()->addWidget(m_bar);
    Body()->addWidget(m_count);
    Body()->addWidget(m_folder);
    Body()->addWidget(m_file);
    Body()->addWidget(m_picture, 0, Qt::AlignHCenter);
    Body()->addStretch();
}

CScanPage3::~CScanPage3()
{
    m_port.Close();
}

void CScanPage3::OnSetActive()
{
    m_sincePicture.start();
    m_scan = m_begin();
    connect(m_scan, &CCatalogScan::Advanced, this, &CScanPage3::Show);
}

void CScanPage3::Show()
{
    const CCatalogScan::State& state = m_scan->GetState();
    m_bar->setRange(0, state.total);
    m_bar->setValue(state.done);
    if (state.total > 0)
        m_count->setText(Str(297033, "%1 of %2")
                             .arg(orv::FormatNumberForLocale(state.done), orv::FormatNumberForLocale(state.total)));
    if (state.isComplete) {
        m_isComplete = true;
        m_bar->hide();
        m_file->hide();
        m_folder->setWordWrap(true);
        m_folder->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
        m_folder->setText(state.fault.isEmpty()
                ? Str(1356, "All files are in the catalog.")
                : Str(297021, "Not everything could be added to the catalog.") + u'\n' + state.fault);
        m_count->setText(Str(297034, "Files: %1").arg(orv::FormatNumberForLocale(state.total)));
        SetAction(Str(297035, "Close"));
        Q_EMIT Changed();
        return;
    }
    if (!state.latest)
        return;
    if (const DirEntryRefCountPtr folder = state.latest->GetParent())
        ShowShortened(m_folder, folder->GetDisplayPath());
    ShowShortened(m_file, state.latest->GetDisplayName());
    if (m_sincePicture.elapsed() >= PictureEveryMs) {
        m_sincePicture.restart();
        ShowPicture(state.latest);
    }
}

void CScanPage3::ShowPicture(const DirEntryRefCountPtr& entry)
{
    m_runner.Run([this, port = m_port, entry, size = PictureBox * devicePixelRatioF()](const std::stop_token& stop) {
        QImage picture = MakeThumbnail(*entry, size, stop);
        if (!picture.isNull())
            port.Post([this, picture = std::move(picture)]() mutable {
                picture.setDevicePixelRatio(devicePixelRatioF());
                m_picture->setPixmap(QPixmap::fromImage(picture));
            });
    });
}

bool CScanPage3::OnWizardNext()
{
    if (m_scan)
        m_scan->ShowInStatusBar();
    return true;
}

bool CScanPage3::OnQueryCancel()
{
    if (m_scan && !m_isComplete)
        m_scan->Cancel();
    return true;
}
