#include "Products/Mirell/View/CViewerCaptions.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/SlideShow/CSlideShowOptions.h"
#include "Products/Mirell/SlideShow/SlideShowPages.h"
#include "Products/Mirell/View/Commands.h"

#include <QPainter>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int RestsMs = 100; // a held key would otherwise read every file it passes

class CViewerCaptionOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    SlideTextOptions header{{this, "ViewerCaptionHeaderEnabled", false}, {this, "ViewerCaptionHeaderText"},
        {this, "ViewerCaptionHeaderHorzPos", 1}, {this, "ViewerCaptionHeaderFont"},
        {this, "ViewerCaptionHeaderColor", ColorRef{0xFFFFFF}}, {this, "ViewerCaptionHeaderShowBackground", true},
        {this, "ViewerCaptionHeaderBackColor"}};
    SlideTextOptions footer{{this, "ViewerCaptionFooterEnabled", false}, {this, "ViewerCaptionFooterText"},
        {this, "ViewerCaptionFooterHorzPos", 1}, {this, "ViewerCaptionFooterFont"},
        {this, "ViewerCaptionFooterColor", ColorRef{0xFFFFFF}}, {this, "ViewerCaptionFooterShowBackground", true},
        {this, "ViewerCaptionFooterBackColor"}};
};

class CTextOverlaysDlg : public CMirellDialog {
public:
    CTextOverlaysDlg(QWidget* owner, const LockedRefPtr<CViewerCaptionOptions>& options)
        : CMirellDialog(owner, Str(229310, "Header and footer"), 520)
        , m_options(options)
        , m_header(new CSlideShowTextPage(Str(122754, "Text at the top"), options->header.Load()))
        , m_footer(new CSlideShowTextPage(Str(122755, "Text at the bottom"), options->footer.Load()))
    {
        Body()->addWidget(m_header);
        Body()->addWidget(Divider());
        Body()->addWidget(m_footer);
        SetAction(Str(122758, "Save"));
    }

    void accept() override
    {
        m_options->header.Store(m_header->GetText());
        m_options->footer.Store(m_footer->GetText());
        m_options->Save();
        CMirellDialog::accept();
    }

private:
    const LockedRefPtr<CViewerCaptionOptions> m_options;
    CSlideShowTextPage *m_header, *m_footer;
};

// One line. One that would hide more than a tenth of the picture is left out.
void Draw(QPainter& painter, const SlideText& text, Qt::AlignmentFlag edge, const QRect& area)
{
    constexpr int UsualScreen = 1080, Margin = 32;
    QFont font = text.font;
    font.setPixelSize(std::max(int(font.pointSizeF() * 96 / 72), 8));
    const QFontMetrics metrics(font);
    const QString line = metrics.elidedText(text.text.simplified(), Qt::ElideRight, area.width() - 2 * Margin);
    if (int64_t(metrics.horizontalAdvance(line)) * metrics.height() * 10 <= int64_t(area.width()) * area.height())
        DrawSlideText(painter, text, line, edge, area, UsualScreen);
}

} // namespace

class CViewerCaptions::Overlay final : public QWidget {
public:
    Overlay() { setAttribute(Qt::WA_TransparentForMouseEvents); }

    void Show(const SlideText& header, const SlideText& footer)
    {
        if (std::exchange(m_header, header) != header || std::exchange(m_footer, footer) != footer)
            update();
    }

protected:
    void paintEvent(QPaintEvent* /*event*/) override
    {
        QPainter painter(this);
        Draw(painter, m_header, Qt::AlignTop, rect());
        Draw(painter, m_footer, Qt::AlignBottom, rect());
    }

private:
    SlideText m_header, m_footer; // with the values in them
};

CViewerCaptions::CViewerCaptions(IViewerHost& host)
    : CViewerFeature(host)
{
    const auto canShow = [this](CmdUI& ui) {
        const DirEntryRefCountPtr entry = Listing().GetCurrent();
        ui.enabled = !entry || !entry->IsMedia();
    };
    On(
        Cmd::HeaderAndFooter, [this] { ChooseTexts(); }, canShow);
    OnToggle(
        Cmd::ShowHeaderAndFooter,
        [this] {
            const auto options = m_host.GetOptions()->Get<CViewerCaptionOptions>().Lock();
            return (options->header.use && !options->header.text->isEmpty())
                || (options->footer.use && !options->footer.text->isEmpty());
        },
        [this](bool) { Toggle(); }, canShow);
    m_rests.setSingleShot(true);
    m_rests.callOnTimeout(this, &CViewerCaptions::Read);
    for (const auto signal : {&CViewerListing::CurrentChanged, &CViewerListing::CurrentGoneChanged})
        connect(&Listing(), signal, this, &CViewerCaptions::Follow);
    for (const auto signal : {&CViewerListing::FilesChanged, &CViewerListing::ValuesChanged})
        connect(&Listing(), signal, this, &CViewerCaptions::Follow);
    connect(&Listing(), &CViewerListing::Renamed, this, &CViewerCaptions::Follow);
}

CViewerCaptions::~CViewerCaptions()
{
    m_port.Close();
}

void CViewerCaptions::ChooseTexts()
{
    if (CTextOverlaysDlg(&Frame(), m_host.GetOptions()->Get<CViewerCaptionOptions>()).exec() == QDialog::Accepted)
        Read();
}

// Both at once. Without any text there is nothing to show yet.
void CViewerCaptions::Toggle()
{
    {
        const auto options = m_host.GetOptions()->Get<CViewerCaptionOptions>().Lock();
        if (!options->header.text->isEmpty() || !options->footer.text->isEmpty()) {
            const bool isOn = options->header.use || options->footer.use;
            options->header.use = !isOn;
            options->footer.use = !isOn;
            options->Save();
            m_rests.start(0);
            return;
        }
    }
    ChooseTexts();
}

void CViewerCaptions::Follow()
{
    m_rests.start(RestsMs);
}

void CViewerCaptions::Read()
{
    m_threads.QuitAll(false);
    const auto options = m_host.GetOptions()->Get<CViewerCaptionOptions>();
    SlideText header = options->header.Load(), footer = options->footer.Load();
    const DirEntryRefCountPtr entry = Listing().GetCurrentFile();
    const bool isWanted
        = entry && !entry->IsMedia() && (!header.GetShownText().isEmpty() || !footer.GetShownText().isEmpty());
    if (!isWanted) {
        if (m_overlay)
            m_overlay->Show({}, {});
        return;
    }
    if (!m_overlay) {
        m_overlay = new Overlay;
        m_host.AddOverlay(m_overlay, ViewerLayout::View);
    }
    const PlaceholderStyle style(*m_host.GetOptions()->Get<CBrowserOptions>().Lock());
    m_threads.Start(u"Header and footer"_s, [=, this, port = m_port](CThreadStore::CQuitThread& quit) mutable {
        header.text = ExpandFieldPlaceholders(header.GetShownText(), *entry, style);
        footer.text = ExpandFieldPlaceholders(footer.GetShownText(), *entry, style);
        port.Post([=, this, stop = quit.GetStopToken()] {
            if (!stop.stop_requested() && m_overlay)
                m_overlay->Show(header, footer);
        });
    });
}
