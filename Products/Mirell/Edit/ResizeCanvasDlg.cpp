#include "Products/Mirell/Edit/ResizeCanvasDlg.h"

#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QGridLayout>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int FieldWidth = 130, Middle = 4;

constexpr std::pair<const char*, int> s_anchors[] = {{"arrow-up-left", TextId(129042, "Top left")},
    {"arrow-up", TextId(129043, "Top")}, {"arrow-up-right", TextId(129044, "Top right")},
    {"arrow-left", TextId(129045, "Left")}, {"dot", TextId(129046, "Middle")}, {"arrow-right", TextId(129047, "Right")},
    {"arrow-down-left", TextId(129048, "Bottom left")}, {"arrow-down", TextId(129049, "Bottom")},
    {"arrow-down-right", TextId(129050, "Bottom right")}};

CMirellNumericEdit* MakeSide(int pixels)
{
    return new CMirellNumericEdit(
        {.least = 1, .greatest = CResizeCanvasParams::MaxSide, .value = double(pixels), .unit = u" px"_s});
}

} // namespace

ResizeCanvasDlg::ResizeCanvasDlg(QWidget* owner, QSize canvas)
    : CMirellDialog(owner, Str(129051, "Canvas size"), 380)
    , m_before(canvas)
    , m_width(MakeSide(canvas.width()))
    , m_height(MakeSide(canvas.height()))
    , m_anchors(new QButtonGroup(this))
    , m_colour(new CMirellColorButton(Str(129052, "Colour"), Qt::white))
{
    auto* page = new CFormPage(110);
    page->AddRow(Str(129053, "Width"), m_width, FieldWidth);
    page->AddRow(Str(129054, "Height"), m_height, FieldWidth);
    page->AddRow(Str(129055, "Picture lies at"), MakeAnchors(), 3 * 30);
    page->AddRow(Str(129052, "Colour"), m_colour, FieldWidth);
    m_isTransparent = page->AddCheck(Str(129056, "Transparent"));
    connect(m_isTransparent, &QCheckBox::toggled, m_colour, &QWidget::setDisabled);
    Body()->addWidget(page);
    SetAction(Str(129057, "Resize"));
    m_width->setFocus();
    m_width->selectAll();
}

QWidget* ResizeCanvasDlg::MakeAnchors()
{
    auto* field = new QWidget;
    auto* grid = new QGridLayout(field);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(2);
    for (int place = 0; const auto& [icon, name] : s_anchors) {
        QToolButton* button = IconButton(QString::fromLatin1(icon), Str(name));
        button->setCheckable(true);
        button->setChecked(place == Middle);
        m_anchors->addButton(button, place);
        grid->addWidget(button, place / 3, place % 3);
        ++place;
    }
    return field;
}

CResizeCanvasParams ResizeCanvasDlg::GetParams() const
{
    CResizeCanvasParams params;
    params.m_imageSize = m_before;
    params.m_filteredImageSize = {m_width->GetInt(), m_height->GetInt()};
    const QSize room = params.m_filteredImageSize - m_before;
    params.m_leftMargin = room.width() * (m_anchors->checkedId() % 3) / 2;
    params.m_bottomMargin = room.height() * (2 - m_anchors->checkedId() / 3) / 2;
    const QColor colour = m_colour->GetColor();
    params.m_background.red = uint8_t(colour.red());
    params.m_background.green = uint8_t(colour.green());
    params.m_background.blue = uint8_t(colour.blue());
    params.m_alpha = m_isTransparent->isChecked() ? 0 : 0xFFFF;
    return params;
}
