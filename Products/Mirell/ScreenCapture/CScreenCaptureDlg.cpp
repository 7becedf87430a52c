#include "Products/Mirell/ScreenCapture/CScreenCaptureDlg.h"

#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/ScreenCapture/X11Screen.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QKeySequenceEdit>
#include <QLabel>
#include <QRadioButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;
using Options = CScreenCaptureOptions;

namespace {

constexpr int LongestDelay = 60, LargestSide = 16384;

constexpr QSize UsualSizes[] = {{320, 240}, {640, 480}, {800, 600}, {1024, 768}, {1280, 1024}, {1600, 1200}};

QStringList KeepOwnSize(const QStringList& own, QSize size)
{
    constexpr qsizetype most = 8;
    QStringList kept = own;
    if (std::ranges::find(UsualSizes, size) == std::end(UsualSizes)) {
        const QString text = u"%1x%2"_s.arg(size.width()).arg(size.height());
        kept.removeAll(text);
        kept.prepend(text);
    }
    return kept.mid(0, most);
}

CMirellIntegerEdit* Number(int least, int most, int value, const QString& name)
{
    auto* const box = new CMirellIntegerEdit(least, most, value);
    box->setAccessibleName(name);
    return box;
}

QWidget* Line(std::initializer_list<QWidget*> parts)
{
    auto* const line = new QWidget;
    auto* const layout = new QHBoxLayout(line);
    layout->setContentsMargins(0, 0, 0, 0);
    for (QWidget* const part : parts)
        layout->addWidget(part);
    layout->addStretch();
    line->setFocusProxy(*parts.begin());
    return line;
}

} // namespace

CScreenCaptureDlg::CScreenCaptureDlg(QWidget* owner, CScreenCaptureOptions& options)
    : CMirellDialog(owner, Str(4548, "Screenshot"), 460)
    , m_options(options)
    , m_source(new QComboBox)
    , m_destination(new QComboBox)
    , m_sizes(new QComboBox)
    , m_width(Number(1, LargestSide, options.width, Str(229400, "Width")))
    , m_height(Number(1, LargestSide, options.height, Str(229401, "Height")))
    , m_delay(Number(0, LongestDelay, options.delay, Str(229402, "Seconds")))
    , m_byKey(new QRadioButton(Str(229403, "When I press")))
    , m_afterDelay(new QRadioButton(Str(229404, "After")))
    , m_key(new QKeySequenceEdit(QKeySequence(options.key.Get())))
{
    auto* const page = new CFormPage(100);
    Body()->addWidget(page);
    AddSource(*page);
    AddStart(*page);
    m_destination->addItems(
        {Str(229405, "The clipboard"), Str(229406, "A file"), Str(229407, "A file, which is opened in the editor")});
    m_destination->setCurrentIndex(std::clamp<int>(options.destination, 0, Options::DestinationCount - 1));
    page->AddRow(Str(229408, "It goes to"), m_destination);
    page->AddNote(Str(229409, "The windows of MirellDesk step aside until the picture is taken."));
    SetAction(Str(229410, "Continue"));
    Update();
}

void CScreenCaptureDlg::AddSource(CFormPage& page)
{
    m_source->addItems({Str(229411, "The whole desktop"), Str(229412, "The active window"),
        Str(229413, "The active window without its frame"), Str(229414, "A part of a fixed size, around the pointer"),
        Str(229415, "A part that I draw"), Str(229416, "The window or menu under the pointer")});
    m_source->setCurrentIndex(std::clamp<int>(m_options.source, 0, Options::SourceCount - 1));
    page.AddRow(Str(229417, "Show"), m_source);
    const auto addSize
        = [this](QSize size) { m_sizes->addItem(u"%1 × %2"_s.arg(size.width()).arg(size.height()), size); };
    for (const QString& own : m_options.ownSizes.Get().split(u' ', Qt::SkipEmptyParts))
        addSize({own.section(u'x', 0, 0).toInt(), own.section(u'x', 1).toInt()});
    for (const QSize size : UsualSizes)
        addSize(size);
    m_sizes->setPlaceholderText(Str(4542, "Other size…"));
    m_sizes->setAccessibleName(Str(229418, "Size"));
    page.AddRow(Str(229418, "Size"), Line({m_width, new QLabel(QStringLiteral("×")), m_height, m_sizes}));
    connect(m_sizes, &QComboBox::activated, this, [this] {
        const QSize size = m_sizes->currentData().toSize();
        m_width->setValue(size.width());
        m_height->setValue(size.height());
    });
    for (CMirellIntegerEdit* const side : {m_width, m_height})
        connect(side, &CMirellIntegerEdit::valueChanged, this, &CScreenCaptureDlg::ShowSize);
    ShowSize();
    m_withPointer = page.AddCheck(Str(229419, "With the pointer"), m_options.withPointer);
    connect(m_source, &QComboBox::currentIndexChanged, this, &CScreenCaptureDlg::Update);
}

void CScreenCaptureDlg::AddStart(CFormPage& page)
{
    const bool hasKeys = X11Screen::IsThere();
    m_delay->setSuffix(Str(229420, " s"));
    page.AddRow(Str(229421, "Take it"), Line({m_afterDelay, m_delay}));
    auto* const byKey = Line({m_byKey, m_key});
    page.AddRow({}, byKey);
    byKey->setVisible(hasKeys); // elsewhere no program gets a key of its own
    (hasKeys && m_options.start == Options::ByKey ? m_byKey : m_afterDelay)->setChecked(true);
    auto* const either = new QButtonGroup(this); // they stand in lines of their own
    either->addButton(m_byKey);
    either->addButton(m_afterDelay);
    connect(either, &QButtonGroup::buttonToggled, this, &CScreenCaptureDlg::Update);
}

void CScreenCaptureDlg::Update()
{
    const int source = m_source->currentIndex();
    m_width->setEnabled(source == Options::FixedRegion);
    m_height->setEnabled(source == Options::FixedRegion);
    m_sizes->setEnabled(source == Options::FixedRegion);
    m_withPointer->setEnabled(X11Screen::IsThere() && source != Options::FixedRegion && source != Options::DrawnRegion);
    m_delay->setEnabled(m_afterDelay->isChecked());
    m_key->setEnabled(m_byKey->isChecked());
}

void CScreenCaptureDlg::ShowSize()
{
    m_sizes->setCurrentIndex(m_sizes->findData(QSize(m_width->value(), m_height->value())));
}

void CScreenCaptureDlg::accept()
{
    if (m_byKey->isChecked() && m_key->keySequence().isEmpty()) {
        MirellMessageBox(this, Str(4552, "Choose the key that takes the screenshot."));
        return m_key->setFocus();
    }
    m_options.source = m_source->currentIndex();
    m_options.destination = m_destination->currentIndex();
    m_options.start = m_byKey->isChecked() ? Options::ByKey : Options::AfterDelay;
    m_options.withPointer = m_withPointer->isChecked();
    m_options.delay = m_delay->value();
    m_options.key = m_key->keySequence().toString(QKeySequence::PortableText);
    m_options.width = m_width->value();
    m_options.height = m_height->value();
    if (m_options.source == Options::FixedRegion)
        m_options.ownSizes = KeepOwnSize(
            m_options.ownSizes.Get().split(u' ', Qt::SkipEmptyParts), {m_width->value(), m_height->value()})
                                 .join(u' ');
    m_options.Save();
    CMirellDialog::accept();
}
