#include "Common/ZozuDez/Actions/Selection/CSelectionMaskActionSupport.h"

#include "Common/PImage/Convert.h"
#include "Common/ZozuDez/Actions/CRunLengthEncoding.h"

namespace orv {

CDIBPtr CSelectionMaskActionSupport::GetMask() const
{
    return m_mask ? IP_ConvertPixelFormat(m_mask, FormatGray8) : CRunLengthEncoding::Decode(m_text);
}

QString CSelectionMaskActionSupport::GetText() const
{
    return m_mask ? CRunLengthEncoding::Encode(GetMask()) : m_text;
}

bool CSelectionMaskActionSupport::IsBinary() const
{
    return m_mask ? CRunLengthEncoding::IsBinaryMask(GetMask())
                  : m_text.isEmpty() || CRunLengthEncoding::IsBinaryText(m_text);
}

} // namespace orv
