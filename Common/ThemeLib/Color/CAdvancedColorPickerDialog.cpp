#include "Common/ThemeLib/Color/CAdvancedColorPickerDialog.h"

#include "Common/Platform/RegistryStore.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Color/CColorCells.h"
#include "Common/ThemeLib/Color/CScreenColorPicker.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QClipboard>
#include <QGridLayout>
#include <QRadioButton>
#include <QRegularExpressionValidator>
#include <QTabWidget>
#include <QtEndian>

using namespace Qt::StringLiterals;
using orv::Str;
using Shape = CAdvancedColorPickerCtrl::Shape;

namespace {

constexpr int CustomColorCount = 16;

orv::CRegistryKey Settings()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\ColorPicker"_s};
}

std::optional<quint32> ReadNumber(const QString& name)
{
    const auto value = Settings().Value(name);
    if (!value || value->data.size() != sizeof(quint32))
        return {};
    return qFromLittleEndian<quint32>(value->data.constData());
}

void WriteNumber(const QString& name, quint32 number)
{
    const quint32_le stored(number);
    Settings().SetValue(name, orv::RegType::DWord, {reinterpret_cast<const char*>(&stored), sizeof stored});
}

class CSwatch : public QAbstractButton {
public:
    CSwatch(const QString& name, QSize size)
    {
        setAccessibleName(name);
        setFixedSize(size);
    }

    [[nodiscard]] QColor GetColor() const { return m_color; }
    void SetColor(const QColor& color)
    {
        m_color = color;
        setAccessibleDescription(color.name().toUpper());
        update();
    }

    std::function<void()> keep; // a right click, the menu key, Insert

protected:
    void paintEvent(QPaintEvent* /*event*/) override
    {
        QPainter painter(this);
        Look::Box(painter, rect().adjusted(2, 2, -2, -2), m_color, Look::Track(), 3);
        if (hasFocus())
            Look::Box(painter, rect(), {}, Look::Accent());
    }

    void contextMenuEvent(QContextMenuEvent* /*event*/) override
    {
        if (keep)
            keep();
    }

    void keyPressEvent(QKeyEvent* event) override
    {
        if (keep && event->key() == Qt::Key_Insert && !event->modifiers())
            keep();
        else
            QAbstractButton::keyPressEvent(event);
    }

private:
    QColor m_color;
};

} // namespace

CAdvancedColorPickerDialog::CAdvancedColorPickerDialog(QWidget* owner, const QColor& initial, const QString& title)
    : CMirellDialog(owner, title.isEmpty() ? Str(115040, "Choose a colour") : title, 600)
    , m_color(initial.isValid() ? QColor(initial.rgb()) : QColor(Qt::white))
    , m_pages(new QTabWidget(this))
{
    m_pages->addTab(MakeSwatchPage(), Str(115041, "Swatches"));
    m_pages->addTab(MakeValuePage(), Str(115042, "Values"));
    m_pages->setCurrentIndex(ReadNumber(u"ColorPickerTab"_s) == 1);

    auto* columns = new QHBoxLayout;
    Body()->addLayout(columns, 1);
    columns->setSpacing(Look::GroupGap);
    columns->addWidget(m_pages, 1);
    columns->addLayout(MakePreview());
    Body()->addWidget(Heading(Str(115052, "Custom colours")));
    Body()->addLayout(MakeCustomColors());
    SetAction(Str(115056, "Choose"));
    SetCurrentColor(m_color);
}

std::optional<QColor> CAdvancedColorPickerDialog::Pick(QWidget* owner, const QColor& initial, const QString& title)
{
    CAdvancedColorPickerDialog dialog(owner, initial, title);
    return dialog.exec() == Accepted ? std::optional(dialog.GetCurrentColor()) : std::nullopt;
}

void CAdvancedColorPickerDialog::SetCurrentColor(const QColor& color)
{
    m_hsv = m_hsv.With(color);
    m_color = QColor(color.rgb());
    Q_EMIT CurrentColorChanged(m_color);
}

void CAdvancedColorPickerDialog::SetCurrentHsv(const Hsv& hsv)
{
    m_hsv = hsv;
    SetCurrentColor(hsv.ToColor());
}

QWidget* CAdvancedColorPickerDialog::MakeSwatchPage()
{
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    for (const auto kind : {CColorCells::Kind::Colors, CColorCells::Kind::Greys}) {
        auto* cells = new CColorCells(kind);
        column->addWidget(cells, 0, Qt::AlignHCenter);
        connect(cells, &CColorCells::Picked, this, &CAdvancedColorPickerDialog::SetCurrentColor);
        connect(cells, &CColorCells::DoubleClicked, this, &QDialog::accept);
        connect(this, &CAdvancedColorPickerDialog::CurrentColorChanged, cells, &CColorCells::SetColor);
    }
    return page;
}

QWidget* CAdvancedColorPickerDialog::MakeValuePage()
{
    auto* page = new QWidget;
    auto* row = new QHBoxLayout(page);
    row->setContentsMargins(0, 8, 0, 0);
    row->setSpacing(Look::Step);
    auto *plane = new CAdvancedColorPickerCtrl(Shape::Plane), *bar = new CAdvancedColorPickerCtrl(Shape::Bar);
    for (CAdvancedColorPickerCtrl* picker : {plane, bar}) {
        row->addWidget(picker);
        connect(picker, &CAdvancedColorPickerCtrl::Picked, this, &CAdvancedColorPickerDialog::SetCurrentHsv);
        connect(this, &CAdvancedColorPickerDialog::CurrentColorChanged, picker, [=, this] { picker->SetHsv(m_hsv); });
    }
    connect(plane, &CAdvancedColorPickerCtrl::DoubleClicked, this, &QDialog::accept);
    row->addSpacing(8);
    row->addLayout(MakeFields({plane, bar}));
    return page;
}

QLayout* CAdvancedColorPickerDialog::MakeFields(std::initializer_list<CAdvancedColorPickerCtrl*> pickers)
{
    auto* grid = new QGridLayout;
    grid->setSpacing(6);
    const auto addField = [&](int row, QWidget* label, const QString& name) {
        auto* field = new CMirellNumericEdit({.greatest = 255});
        field->setAccessibleName(name);
        FixTextWidth(field, 76);
        grid->addWidget(label, row, 0);
        grid->addWidget(field, row, 1);
        return field;
    };
    const QStringList models{Str(115045, "Hue"), Str(115046, "Saturation"), Str(115047, "Brightness")},
        primaries{Str(115048, "Red"), Str(115049, "Green"), Str(115050, "Blue")};
    for (const auto channel : {Hsv::Hue, Hsv::Saturation, Hsv::Value}) {
        auto* onBar = new QRadioButton(models[channel]);
        onBar->setChecked(channel == Hsv::Hue);
        for (CAdvancedColorPickerCtrl* picker : pickers)
            connect(onBar, &QRadioButton::clicked, picker, [=] { picker->SetChannel(channel); });
        auto* field = addField(channel, onBar, models[channel]);
        connect(this, &CAdvancedColorPickerDialog::CurrentColorChanged, field,
            [=, this] { field->SetValue(m_hsv.parts[channel] * 255); });
        connect(field, &CMirellNumericEdit::ValueChanged, this, [=, this](double level) {
            Hsv hsv = m_hsv;
            hsv.parts[channel] = level / 255;
            SetCurrentHsv(hsv);
        });
    }
    for (int primary = 0; primary < 3; ++primary) {
        const int shift = 16 - 8 * primary;
        auto* field = addField(3 + primary, new QLabel(primaries[primary]), primaries[primary]);
        connect(this, &CAdvancedColorPickerDialog::CurrentColorChanged, field,
            [=](const QColor& color) { field->SetValue(color.rgb() >> shift & 0xFF); });
        connect(field, &CMirellNumericEdit::ValueChanged, this,
            [=, this](double level) { SetCurrentColor((m_color.rgb() & ~(0xFFU << shift)) | QRgb(level) << shift); });
    }

    auto* hex = new QLineEdit;
    hex->setAccessibleName(Str(115051, "Hex"));
    FixTextWidth(hex, 76);
    hex->setValidator(new QRegularExpressionValidator(QRegularExpression(u"#?[0-9A-Fa-f]{0,6}"_s), hex));
    grid->addWidget(new QLabel(Str(115051, "Hex")), 6, 0);
    grid->addWidget(hex, 6, 1);
    const auto typed = [hex] { return QColor(hex->text().remove(u'#').toUInt(nullptr, 16)); };
    const auto show = [=, this] { hex->setText(m_color.name().mid(1).toUpper()); };
    connect(hex, &QLineEdit::textEdited, this, [=, this] { SetCurrentColor(typed()); });
    connect(hex, &QLineEdit::editingFinished, this, show);
    connect(this, &CAdvancedColorPickerDialog::CurrentColorChanged, hex, [=](const QColor& color) {
        if (!hex->isModified() || typed() != color)
            show();
    });
    grid->setRowStretch(7, 1);
    return grid;
}

QLayout* CAdvancedColorPickerDialog::MakePreview()
{
    auto *now = new CSwatch(Str(115054, "New"), {64, 44}), *before = new CSwatch(Str(115055, "Before"), {64, 44});
    now->setFocusPolicy(Qt::NoFocus);
    connect(this, &CAdvancedColorPickerDialog::CurrentColorChanged, now, &CSwatch::SetColor);
    before->SetColor(m_color);
    connect(before, &CSwatch::clicked, this, [=, this] { SetCurrentColor(before->GetColor()); });

    QToolButton* pick = IconButton(u"eyedropper"_s, Str(115053, "Pick a colour from the screen"));
    pick->setToolTip(
        Str(115053, "Pick a colour from the screen") + u'\n' + Str(115060, "Click anywhere to take its colour."));
    auto* eyedropper = new CScreenColorPicker(this);
    auto kept = std::make_shared<QColor>();
    connect(pick, &QToolButton::clicked, this, [=, this] {
        *kept = m_color;
        pick->setDown(true);
        eyedropper->Start();
    });
    connect(eyedropper, &CScreenColorPicker::Hovered, this, &CAdvancedColorPickerDialog::SetCurrentColor);
    connect(eyedropper, &CScreenColorPicker::Ended, this, [=, this](bool keeps) {
        pick->setDown(false);
        if (!keeps)
            SetCurrentColor(*kept);
    });

    auto* column = new QVBoxLayout;
    column->setSpacing(0);
    column->addSpacing(Look::ControlHeight + 8);
    for (QWidget* widget :
        std::initializer_list<QWidget*>{Note(Str(115054, "New")), now, before, Note(Str(115055, "Before"))})
        column->addWidget(widget, 0, Qt::AlignHCenter);
    column->addSpacing(Look::GroupGap);
    column->addWidget(pick, 0, Qt::AlignHCenter);
    column->addStretch();
    return column;
}

// A colour that is kept stays, also when the dialog is cancelled. An empty place is white.
QLayout* CAdvancedColorPickerDialog::MakeCustomColors()
{
    auto* row = new QHBoxLayout;
    row->setSpacing(2);
    for (int slot = 0; slot < CustomColorCount; ++slot) {
        const QString name = u"ColorPickerColor%1"_s.arg(slot);
        auto* swatch = new CSwatch(Str(115059, "Custom colour %1").arg(slot + 1), {30, 26});
        swatch->setToolTip(Str(27993, "Custom colour. Click to use it; right-click"));
        swatch->SetColor(orv::ToQColor(orv::ColorRef(ReadNumber(name).value_or(0xFFFFFF) & 0xFFFFFF)));
        swatch->keep = [=, this] {
            swatch->SetColor(m_color);
            WriteNumber(name, quint32(orv::ToColorRef(m_color)));
        };
        connect(swatch, &CSwatch::clicked, this, [=, this] { SetCurrentColor(swatch->GetColor()); });
        row->addWidget(swatch);
    }
    row->addStretch();
    return row;
}

void CAdvancedColorPickerDialog::done(int result)
{
    WriteNumber(u"ColorPickerTab"_s, quint32(m_pages->currentIndex()));
    CMirellDialog::done(result);
}

void CAdvancedColorPickerDialog::keyPressEvent(QKeyEvent* event)
{
    if (event->matches(QKeySequence::Copy))
        QGuiApplication::clipboard()->setText(
            u"RGB (%1, %2, %3)"_s.arg(m_color.red()).arg(m_color.green()).arg(m_color.blue()));
    else
        CMirellDialog::keyPressEvent(event);
}
