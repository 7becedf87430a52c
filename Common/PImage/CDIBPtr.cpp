#include "Common/PImage/CDIBPtr.h"

#include "Common/PImage/CDIBFactory.h"

namespace orv {

CDIBPtr::CDIBPtr(CDIB* buffer)
    : m_buffer(buffer)
{
    if (m_buffer)
        ++m_buffer->m_references;
}

CDIBPtr::CDIBPtr(const CDIBPtr& other)
    : CDIBPtr(other.m_buffer)
{
}

void CDIBPtr::Release()
{
    CDIB* buffer = std::exchange(m_buffer, nullptr);
    if (!buffer || --buffer->m_references > 0)
        return;
    // From here on the factory hands out no more handles: it takes one only while the count is above 0.
    if (buffer->m_registered)
        CDIBFactory::GetInstance()->Forget(buffer);
    delete buffer;
}

} // namespace orv
