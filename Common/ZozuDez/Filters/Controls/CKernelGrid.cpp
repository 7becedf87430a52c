#include "Common/ZozuDez/Filters/Controls/CKernelGrid.h"

#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"

#include <QComboBox>
#include <QGridLayout>
#include <QSizePolicy>
#include <QVBoxLayout>

namespace orv {

CKernelGrid::CKernelGrid()
    : m_pKnown(new QComboBox)
    , m_pDivisor(new CMirellNumericEdit({.least = -99999, .greatest = 99999, .value = 1}))
    , m_pOffset(new CMirellNumericEdit({.least = -255, .greatest = 255}))
{
    m_pKnown->setPlaceholderText(Str(26914, "Custom"));
    for (int id = 0; id < ConvolutionKernel::KnownCount; ++id)
        m_pKnown->addItem(ConvolutionKernel(ConvolutionKernel::Known(id)).Name());
    connect(m_pKnown, &QComboBox::activated, this,
        [this](int id) { Q_EMIT Changed(ConvolutionKernel(ConvolutionKernel::Known(id))); });

    auto* grid = new QGridLayout;
    grid->setContentsMargins(0, 4, 0, 4);
    grid->setSpacing(2);
    for (int index = 0; CMirellNumericEdit * &cell : m_cells) {
        cell = new CMirellNumericEdit({.least = -999, .greatest = 999, .hasArrows = false});
        cell->setAccessibleName(Str(143113, "Row %1, column %2").arg(index / Side + 1).arg(index % Side + 1));
        cell->setAlignment(Qt::AlignCenter);
        cell->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        grid->addWidget(cell, index / Side, index % Side);
        ++index;
    }
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(CaptionedRow(Str(143114, "Kernel"), m_pKnown));
    column->addLayout(grid);
    column->addWidget(CaptionedRow(Str(143115, "Divisor"), m_pDivisor));
    column->addWidget(CaptionedRow(Str(143116, "Offset"), m_pOffset));
    for (CMirellNumericEdit* edit : findChildren<CMirellNumericEdit*>())
        connect(edit, &CMirellNumericEdit::ValueChanged, this, [this] { Q_EMIT Changed(Typed()); });
}

void CKernelGrid::SetKernel(const ConvolutionKernel& kernel)
{
    const auto show = [](CMirellNumericEdit* edit, int value) {
        if (edit->GetInt() != value)
            edit->SetValue(value);
    };
    const int margin = (Side - kernel.size) / 2;
    for (int index = 0; CMirellNumericEdit * cell : m_cells) {
        const int row = index / Side - margin, column = index % Side - margin;
        const bool isInside
            = kernel.HasValidSize() && std::min(row, column) >= 0 && std::max(row, column) < kernel.size;
        show(cell, isInside ? kernel.matrix[size_t(row * kernel.size + column)] : 0);
        ++index;
    }
    show(m_pDivisor, kernel.factor);
    show(m_pOffset, kernel.bias);
    m_pKnown->setCurrentIndex(m_pKnown->findText(kernel.name, Qt::MatchFixedString));
}

ConvolutionKernel CKernelGrid::Typed() const
{
    constexpr int middle = Side / 2;
    int reach = 0;
    for (int index = 0; index < Side * Side; ++index)
        if (m_cells[size_t(index)]->GetInt() != 0)
            reach = std::max({reach, std::abs(index / Side - middle), std::abs(index % Side - middle)});
    ConvolutionKernel kernel;
    kernel.name = Str(26914, "Custom");
    kernel.size = 2 * reach + 1;
    for (int index = 0; index < kernel.size * kernel.size; ++index)
        kernel.matrix[size_t(index)]
            = m_cells[size_t((middle - reach + index / kernel.size) * Side + middle - reach + index % kernel.size)]
                  ->GetInt();
    kernel.factor = m_pDivisor->GetInt();
    kernel.bias = m_pOffset->GetInt();
    return kernel;
}

} // namespace orv
