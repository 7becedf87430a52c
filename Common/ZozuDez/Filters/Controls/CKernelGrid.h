// CKernelGrid: seven by seven weights to type, with divisor and offset, and the list of the known kernels.
#pragma once

#include "Common/PImage/Filters/Edges/ConvolutionKernel.h"

#include <QWidget>

class CMirellNumericEdit;
class QComboBox;

namespace orv {

class CKernelGrid : public QWidget {
    Q_OBJECT

public:
    CKernelGrid();

    void SetKernel(const ConvolutionKernel& kernel); // without news

Q_SIGNALS:
    void Changed(const orv::ConvolutionKernel& kernel);

private:
    static constexpr int Side = 7;

    [[nodiscard]] ConvolutionKernel Typed() const; // as small as its weights allow

    QComboBox* m_pKnown;
    std::array<CMirellNumericEdit*, Side * Side> m_cells{};
    CMirellNumericEdit *m_pDivisor, *m_pOffset;
};

} // namespace orv
