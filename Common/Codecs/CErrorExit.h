// CErrorExit: the way back from libraries that leave by longjmp.
//
// Nothing with a destructor may stand on the stack between Run and the library: keep such objects in the record that
// holds this one.
#pragma once

#include "Common/Codecs/orv_plugin.h"

#include <csetjmp>

namespace orv {

class CErrorExit {
public:
    // What `body` leaves with, else ORV_OK.
    template<typename Body>
    int Run(const Body& body)
    {
        if (const int code = setjmp(m_return))
            return code;
        body();
        return ORV_OK;
    }

    [[noreturn]] void Leave(int code) { longjmp(m_return, code); }

private:
    std::jmp_buf m_return{};
};

} // namespace orv
